#pragma once
#include "engine/film/FilmPlayer.h"
#include "engine/interface/canvas/Box.h"

class AspectFitter;
class TextureImage;

namespace Quelt::Creator {

// A film that runs on a screen again and again, with its sound around it. It rests while nobody here sees or hears it.
class ScreenFilm final : public Component {
 public:
  static constexpr float Near = 2, Far = 18, SeenFrom = 60;   // metres: loud within the first, silent beyond the second
  static constexpr double LookSeconds = 0.25, TryAgain = 20;  // the latter after a film that didn't come
  static ScreenFilm& Play(Box& frame, const std::string& link);
  bool Running() const { return film_ && film_->playing(); }

  void OnLateFrame() override;

 private:
  void Ready();
  bool Noticed() const;
  Ref<FilmPlayer> film_;
  Ref<TextureImage> picture_;
  Ref<AspectFitter> shape_;
  double nextLook_ = 0, tryAgainAt_ = 0;
};

}  // namespace Quelt::Creator
