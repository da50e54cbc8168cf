/*
 * Thins out a walked way in two passes: the first drops places too close to the last one kept, the
 * second drops those between two neighbours that lie nearly in line.
 */
#include "app/activity/paths/RecordedWay.h"

#include "base/AlongGround.h"

namespace {

bool GoesStraight(Vector3 a, Vector3 middle, Vector3 b) {
  constexpr float SameWay = 0.985f, SameHeight = 0.2f;
  // A cosine of 0.985 allows a bend of about 10 degrees.
  return Dot(AlongGround(middle - a).Unit(), AlongGround(b - middle).Unit()) > SameWay &&
         std::abs(middle.y - (a.y + b.y) / 2) < SameHeight;
}

}  // namespace

std::vector<Vector3> RecordedWay::Tidied(const std::vector<Vector3>& places, float apart) {
  std::vector<Vector3> kept;
  for (Vector3 place : places) {
    if (kept.empty() || Distance(place, kept.back()) >= apart) kept.push_back(place);
  }
  // Going backwards, an erase shifts only places already visited.
  for (size_t i = kept.size(); i-- > 2;) {
    if (GoesStraight(kept[i - 2], kept[i - 1], kept[i])) kept.erase(kept.begin() + static_cast<ptrdiff_t>(i) - 1);
  }
  return kept;
}
