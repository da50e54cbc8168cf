/*
 * Adds up the seconds for which a film from below its own node plays in the large window, and at
 * the film's end reports the card if they suffice.
 */
#include "app/activity/cards/CardFilm.h"

#include "app/activity/cards/QueltInfo.h"
#include "app/space/media/FilmWindow.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

void CardFilm::OnFrame() {
  const QueltVideoGrow* shown = FilmWindow::IsOpen() ? FilmWindow::Instance->owner() : nullptr;
  FilmPlayer* film = shown && shown->node().IsBelow(node()) ? shown->Film() : nullptr;
  if (!film) return;
  if (film_ != film) {
    film_ = film;
    watched_ = 0;
    film->finished.Listen(this, &CardFilm::HearEnd);
  }
  if (film->playing()) watched_ += Clock::RealDelta();
}

void CardFilm::HearEnd() {
  // Emptied for the next showing. A film of 100 s asks for 60 s, one whose length reads 1 or less
  // for 10 s.
  const double length = film_ ? film_->length() : 0, watched = std::exchange(watched_, 0);
  QueltInfo* card = node().Get<QueltInfo>();
  if (card && watched >= (length > 1 ? length * Share : Unknown)) (*QueltInfo::FilmWatched)(*card);
}

}  // namespace Quelt::Creator
