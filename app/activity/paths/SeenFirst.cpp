/*
 * Gives the direction in which somebody who arrives should look: towards the newest marked
 * element, if it is near enough and no wall hides it. BlockOfNext numbers a new mark one above the
 * highest so far, and HeadingFrom considers only the one with the highest number, without falling
 * back to older ones.
 */
#include "app/activity/paths/SeenFirst.h"

#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/AlongGround.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace Quelt::Creator {

namespace {

const SeenFirst* Newest() {
  const std::vector<SeenFirst*> all = QueltRecords::All<SeenFirst>(SeenFirst::Kind);
  const auto newest = std::ranges::max_element(all, {}, [](const SeenFirst* one) { return one->block().order; });
  return newest == all.end() ? nullptr : *newest;
}

// Part of the building. One sees past other things.
bool IsWallBetween(Vector3 feet, Vector3 way) {
  constexpr float Eyes = 1.5f;  // metres
  std::array<Physics::Hit, 32> hits;
  const size_t count = Physics::CastAll({feet + Up * Eyes, way.Unit()}, hits, way.Length(),
                                        {.layers = Physics::Filter::Usual, .triggers = Physics::Filter::Pass});
  return std::ranges::any_of(std::span(hits).first(count), [](const Physics::Hit& hit) {
    const auto* element = hit.collider->node().Above<RuntimeMadeObject>();
    // Things placed in the space don't hide the view, and neither do players; a collider that
    // belongs to neither counts as building.
    return element ? element->isSceneEnvironment : !hit.collider->node().Above<PlayerNetworkSetup>();
  });
}

}  // namespace

Json SeenFirst::BlockOfNext() {
  const SeenFirst* newest = Newest();
  // Numbers start at 1 when nothing is marked yet.
  return Record::ToTree(SeenFirstBlock{.order = newest ? newest->block().order + 1 : 1}, Record::Blocks);
}

std::optional<float> SeenFirst::HeadingFrom(Vector3 feet) {
  constexpr float Far = 20, Near = 0.5f;  // metres
  const SeenFirst* newest = Newest();
  if (!newest) return std::nullopt;
  const Vector3 way = AlongGround(newest->node().position() - feet);
  // The length is checked first, so that the ray has a usable direction.
  if (way.Length() < Near || way.Length() > Far || IsWallBetween(feet, way)) return std::nullopt;
  // Measured from the z axis towards x: 3 m along each gives 45 degrees.
  return std::atan2(way.x, way.z) * ToDegrees;
}

}  // namespace Quelt::Creator
