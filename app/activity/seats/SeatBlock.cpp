/*
 * Keeps the keys of a seat's places steady while places are added and removed, so that people are
 * still found on the right one.
 */
#include "app/activity/seats/SeatBlock.h"

#include "base/Numbers.h"

namespace Quelt::Creator {

float SeatPlace::Round(float value) { return Numbers::Round(value * 1000) / 1000; }

void SeatBlock::KeepKeys() {
  for (size_t i = 0; i < places.size(); ++i) places[i].key = KeyOf(i);
}

void SeatBlock::Add(SeatPlace place) {
  // Above all keys in use: with 0 and 2 the new one gets 3. While no place has a written key, it
  // gets none either.
  int next = static_cast<int>(places.size());
  bool plain = true;
  for (size_t i = 0; i < places.size(); ++i) {
    next = std::max(next, KeyOf(i) + 1);
    plain = plain && !places[i].key;
  }
  place.key = plain ? std::nullopt : std::optional(next);
  places.push_back(std::move(place));
}

void SeatBlock::Remove(size_t place) {
  if (place >= places.size()) return;
  // Later places are about to move down, so their keys are written first. Removing the last one
  // shifts nothing.
  if (place + 1 < places.size()) KeepKeys();
  places.erase(places.begin() + static_cast<ptrdiff_t>(place));
}

}  // namespace Quelt::Creator
