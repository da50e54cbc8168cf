#pragma once
#include "base/Event.h"
#include "engine/film/FilmPlayer.h"

// A film of a ready-made space: the service keeps its file.
struct QueltVideo {
  std::string file;
  int64_t bytes = 0;
  std::string contentHash;
  Own<Texture> still;  // shown until somebody plays it
  float stillSeconds = 1;
  std::string sourceGuid;
};

class QueltVideoServer {
 public:
  static std::string Root();  // the folder of these films, with its last slash; empty while there is no service
  static std::string UrlFor(const QueltVideo* film);
};

// Aims the player of its node at such a film.
class QueltSpaceVideo final : public Component {
 public:
  QueltVideo Video;
  bool HasStill() const { return Video.still && !Video.still->Ended(); }
  bool ShowStill();  // false: there is none, or the film runs
  void Play();       // also where its address wasn't known before

  void OnCreate() override;
  void OnStart() override { ShowStill(); }

 private:
  bool Aim();
  FilmPlayer* Player() const { return node().Get<FilmPlayer>(); }
};
