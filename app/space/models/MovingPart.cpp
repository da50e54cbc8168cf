/*
 * Looks up by a node's name how that node moves, and poses it between the two ends of its way. The
 * table is read from the catalogue on first use and kept; while it is empty, each lookup reads the
 * catalogue again.
 */
#include "app/space/models/MovingPart.h"

#include <map>
#include <string>

#include "base/PerRun.h"
#include "base/data/Assets.h"
#include "base/data/Json.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

namespace {

using All = std::map<std::string, MovingPart, std::less<>>;

// The catalogue is drawn in right-handed axes.
MovingPart Read(const Json& move) {
  const std::string axis = TextOf(move, "axis");
  // Changing handedness flips x, which reverses slides along x and turns about the other two axes.
  // A slide on x from 0 to 0.02 becomes 0 to -0.02, and a turn about y from 0 to 90 becomes 0 to
  // -90, while a turn about x stays.
  const bool slides = move.contains("slides"), mirrored = slides == (axis == "x");
  const Json& way = move[slides ? "slides" : "turns"];
  const float sign = mirrored ? -1 : 1;
  return {.axis = axis == "x"   ? Right
                  : axis == "y" ? Up
                                : Forward,
          .from = way[0].get<float>() * sign,
          .to = way[1].get<float>() * sign,
          .slides = slides,
          .springs = move.value("spring", false)};
}

const All& Known() {
  static PerRun<All> all;
  if (!all->empty()) return all;
  const Json catalogue = ReadJson(Assets::Read("catalogue/controls.json").value_or("")).OrDefault();
  for (const Json& category : PartOf(catalogue, "models")) {
    for (const Json& item : PartOf(category, "items")) {
      for (const Json& move : PartOf(item, "moves")) (*all)[TextOf(move, "name")] = Read(move);
    }
  }
  return all;
}

}  // namespace

const MovingPart* MovingPart::Named(std::string_view node) {
  const All& all = Known();
  const auto found = all.find(node);
  return found == all.end() ? nullptr : &found->second;
}

bool MovingPart::AnyBelow(const Node& thing) {
  return std::ranges::any_of(thing.children(),
                             [](const Node* child) { return Named(child->name) || AnyBelow(*child); });
}

void MovingPart::Place(Node& node, Vector3 rest, Quaternion turned, float share) const {
  // Share 0 is one end and 1 the other: from 0 to -90, a share of 0.5 gives -45.
  const float way = Lerp(from, to, share);
  if (slides)
    node.SetLocalPose(rest + turned * axis * way, turned, node.localScale());
  else
    node.SetLocalPose(rest, turned * Quaternion::Around(axis, way), node.localScale());
}

}  // namespace Quelt::Creator
