#pragma once
#include "engine/film/FilmPlayer.h"

namespace Quelt::Creator {

// Notices when the player here has watched the film of a thing with a card: most of it, in the large window.
class CardFilm final : public Component {
 public:
  static constexpr double Share = 0.6, Unknown = 10;  // of the film; seconds, where nobody knows how long it is
  void OnFrame() override;

 private:
  void HearEnd();
  Ref<FilmPlayer> film_;
  double watched_ = 0;
};

}  // namespace Quelt::Creator
