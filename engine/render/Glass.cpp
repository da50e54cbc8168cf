/*
 * Finds out, for one camera, which glass it sees through and which triangles of a renderer belong
 * to it. Each glass enters a shared list when made and leaves it when destroyed, and the static
 * questions walk that list.
 */
#include "engine/render/Glass.h"

#include <algorithm>

#include "base/PerRun.h"

namespace {
PerRun<std::vector<const Glass*>> all;
}

Glass::Glass() { all->push_back(this); }
Glass::~Glass() { std::erase(*all, this); }

void Glass::Add(Renderer& renderer, Mesh::Part triangles) {
  // A new part goes behind those of the same renderer, so the parts stay sorted by address, which
  // the search in CutsOf needs.
  parts_.insert(std::ranges::upper_bound(parts_, &renderer, std::less<const Renderer*>(), &Part::at),
                {&renderer, renderer, triangles});
}

bool Glass::IsSeenBy(const Camera* camera) {
  return camera && std::ranges::any_of(*all, [&](const Glass* one) { return one->view == camera && one->seen < 1; });
}

bool Glass::HasFaded(const Node& part, const Camera* camera) {
  return std::ranges::any_of(*all, [&](const Glass* one) {
    return one->view == camera && one->seen < 0.5f && one->thing && part.IsBelow(*one->thing);
  });
}

const std::vector<Glass::Cut>& Glass::CutsOf(const Renderer& renderer, const Camera* camera) {
  static std::vector<Cut> cuts;  // its room serves the next question
  cuts.clear();
  for (const Glass* one : *all) {
    if (one->view != camera || one->seen == 1) continue;
    for (const Part& part : std::ranges::equal_range(one->parts_, &renderer, std::less<const Renderer*>(), &Part::at)) {
      if (part.renderer == &renderer) cuts.push_back({one, part.triangles});
    }
  }
  std::ranges::sort(cuts, {}, [](const Cut& cut) { return cut.triangles.first; });
  return cuts;
}
