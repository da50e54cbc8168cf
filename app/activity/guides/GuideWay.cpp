/*
 * Finds the corners of a walk and spaces places along them; what Find returns has at least two
 * points, which NextBend relies on.
 */
#include "app/activity/guides/GuideWay.h"

#include <algorithm>

#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/paths/QueltRouter.h"

namespace Quelt::Creator {

std::vector<Vector3> GuideWay::Find(Vector3 from, Vector3 to) {
  std::vector<Vector3> way = QueltNavMesh::Route(from, to);
  // The router is asked only when the walking mesh yields nothing. If both come back empty, the
  // way is just from and to.
  if (way.empty()) way = QueltRouter::Route(from, to);
  if (way.empty() || Distance(way.back(), to) > 0.01f) way.push_back(to);
  way.insert(way.begin(), from);
  return way;
}

std::vector<Vector3> GuideWay::Steps(const std::vector<Vector3>& way, float apart, float notWithin, size_t most) {
  float length = 0;
  for (size_t i = 1; i < way.size(); ++i) length += Distance(way[i - 1], way[i]);
  std::vector<Vector3> steps;
  // With length 4, notWithin 0.8 and apart 0.6, the first step is at 3.2 mod 0.6 + 0.8 = 1.0 and
  // the last at 3.4, one gap before the end.
  float next = std::fmod(std::max(length - notWithin, 0.0f), apart) + notWithin, walked = 0;
  for (size_t i = 1; i < way.size(); ++i) {
    // Two equal corners make a leg of 0, by which the line below would divide.
    const float leg = std::max(Distance(way[i - 1], way[i]), 0.001f);
    for (; next < walked + leg && steps.size() < most; next += apart)
      steps.push_back(Lerp(way[i - 1], way[i], (next - walked) / leg));
    walked += leg;
  }
  return steps;
}

Vector3 GuideWay::NextBend(const std::vector<Vector3>& way) {
  constexpr float Past = 1.5f;  // metres; who stands at a bend is shown the one after it
  // The goal is left out of the search: if no bend is far enough away, the result is end - 1, the
  // goal itself.
  const auto next =
      std::find_if(way.begin() + 1, way.end() - 1, [&](Vector3 bend) { return Distance(bend, way.front()) > Past; });
  return *next;
}

void GuideWay::Boot() {
  QueltNavMesh::AskedFor->Add(
      [] { return std::ranges::any_of(QueltGuide::Active(), [](const Ref<GuideHandle>& guide) { return !!guide; }); });
}

}  // namespace Quelt::Creator
