/*
 * Tells whether a place on the bench can take a thing, and finds the nearest such place of the
 * right kind.
 */
#include "app/worlds/practical/BenchPlace.h"

#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_ObjectControl.h"

bool BenchPlace::Free(const Node& thing) const {
  constexpr float Beside = 0.02f;  // metres
  const SDK_Chimie_Protocol* bench = SDK_Chimie_Protocol::Current.Get();
  // Without a protocol there is nothing to collide with, so only the lid decides.
  if (!bench || shut) return !shut;
  // Goals count, not present positions: a thing still on its way already holds its place.
  return std::ranges::none_of(bench->node().AllBelow<SDK_ObjectControl>(false), [&](const SDK_ObjectControl* other) {
    return &other->node() != &thing && Distance(other->Goal(), node().position()) < Beside;
  });
}

BenchPlace* BenchPlace::Nearest(const Node& below, Fits fits, const Node& thing, float within) {
  BenchPlace* best = nullptr;
  for (BenchPlace* place : below.AllBelow<BenchPlace>(false)) {
    const float away = Distance(place->node().position(), thing.position());
    if (place->fits != fits || away >= within || !place->Free(thing)) continue;
    best = place;
    // The limit shrinks with each find; at equal distance the earlier place stays.
    within = away;
  }
  return best;
}
