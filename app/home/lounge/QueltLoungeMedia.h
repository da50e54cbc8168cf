#pragma once
#include "engine/film/FilmPlayer.h"
#include "engine/render/Renderer.h"

// The pictures and films that a screen of the hall shows in turn.
struct QueltLoungePlaylist {
  struct Item {
    Own<Texture> image;
    std::string film;  // a file or an address, where there is no picture
    float seconds = 8;
  };
  std::vector<Item> items;
};

// Shows pictures and silent films one after the other, and fades through black between them. While it rests, it is dark
// and nothing goes on.
class QueltLoungeMedia final : public Component {
 public:
  static constexpr float FadeSeconds = 0.35f;
  QueltLoungePlaylist playlist;
  float aspect = 16.0f / 9;
  int index() const { return index_; }
  float brightness() const { return fade_; }
  void Rest(bool rest);

  void OnStart() override;
  void OnFrame() override;

 private:
  void Advance();
  void Show();
  void Fit(float pictured);
  void Prepared();
  void Failed(std::string why);
  Own<Material> material_;
  Ref<FilmPlayer> player_;
  int index_ = -1;
  double showUntil_ = 0;
  float fade_ = 1;
  bool switching_ = false, waiting_ = false, resting_ = false;
};
