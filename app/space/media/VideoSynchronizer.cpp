/*
 * Sends the owner's film time through the room's view and lets the others jump to it when they are
 * too far off. Write and Read must handle the same single value; Nowhere fills its place when
 * there is nothing to follow.
 */
#include "app/space/media/VideoSynchronizer.h"

#include <cmath>

#include "app/network/NetView.h"
#include "app/space/media/QueltElementTraits.h"

void VideoSynchronizer::OnCreate() {
  film_ = Ref<FilmPlayer>(node().Below<FilmPlayer>());
  auto* net = node().Get<NetView>();
  if (!net) return;
  net->view().Writing.Listen(this, &VideoSynchronizer::Write);
  net->view().Reading.Listen(this, &VideoSynchronizer::Read);
}

bool VideoSynchronizer::Shared() const {
  auto* traits = node().Get<QueltElementTraits>();
  return traits && traits->Props.audience != "me";
}

// A film that stands still, isn't loaded yet or can't keep up holds up nobody.
double VideoSynchronizer::Said() const {
  if (!film_ || !film_->playing() || !film_->IsPrepared() || !Shared()) return Nowhere;
  if (!node().Get<QueltElementTraits>()->LeadsOthers()) return Nowhere;
  // Rounded to half seconds: 12.3 is sent as 12.5.
  return std::nearbyint(film_->time() / Step) * Step;
}

void VideoSynchronizer::Write(RoomList& values) { values.push_back(Said()); }

void VideoSynchronizer::Read(StreamReader& values, const SentBy&) {
  double there = values.Next<double>(Nowhere);
  // A negative time is Nowhere. At 16.5 here, a time of 20 makes the film jump; at 17 the gap is
  // exactly 3 and it stays. Written with a negation so that a time that is not a number is ignored
  // too.
  if (!film_ || !film_->playing() || !Shared() || there < 0 || !(std::abs(there - film_->time()) > Drift)) return;
  film_->SetTime(there);
}
