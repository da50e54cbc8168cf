/*
 * Lowers an element frame by frame after it is let go, without a physics body. Apply adds the
 * component or switches it to suit the properties. OnFrame notices the release, gathers speed and
 * moves the element no further than the height that Ground finds. Only the side with authority
 * moves it.
 */
#include "app/space/physics/DropsWhenFree.h"

#include <set>

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/ClickPlate.h"
#include "app/space/nodes/DrawnSurface.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"

void DropsWhenFree::Apply(Node& element, const QueltElementProps& props) {
  auto* drops = element.Get<DropsWhenFree>();
  if (!drops && props.drops) drops = &element.Add<DropsWhenFree>();
  if (drops && drops->enabled() != props.drops) drops->SetEnabled(props.drops);
}

// Otherwise a fall or a release from before would go on when the component is enabled again.
void DropsWhenFree::OnDisable() { wasHeld_ = falls_ = false; }

namespace {

// People walk away. Zones, points and paths are no things, whatever shows them.
bool Carries(const Collider& body) {
  const auto* thing = body.node().Above<RuntimeMadeObject>();
  return !body.node().Above<PlayerNetworkSetup>() && !body.node().Get<ClickPlate>() &&
         (thing ? thing->features.empty() || thing->mytype != "mytext" : !body.trigger());
}

}  // namespace

std::optional<float> DropsWhenFree::Ground() const {
  constexpr float Deepest = 60, Sunk = 0.05f;  // metres
  const Bounds box = ElementReach::Seen(node());
  // The rays start 5 cm above the lowest point, so ground into which the thing has sunk a little
  // is still below them. They stand at the middle and 0.3 of the size to each side: for a width of
  // 1 metre, 0.3 metres off the middle.
  const Vector3 foot{box.center().x, box.min.y + Sunk, box.center().z}, rim = box.size() * 0.3f;
  std::optional<float> ground;
  // The highest surface under any of the rays wins, as the thing would touch that first.
  const auto take = [&](float height) { ground = std::max(ground.value_or(height), height); };
  for (const Vector3 aside : {Vector3{}, Right * rim.x, -Right * rim.x, Forward * rim.z, -Forward * rim.z}) {
    const Ray down{foot + aside, -Up};
    // The body of a thing may be a box around all of it. What one sees of it counts: also the shelf above which the
    // ray begins.
    std::set<const Node*> things;
    for (const Physics::Hit& hit : Physics::CastAll(down, Deepest)) {
      const auto* thing = hit.collider->node().Above<RuntimeMadeObject>();
      if (hit.collider->node().IsBelow(node()) || !Carries(*hit.collider)) continue;
      // A thing with triangles is only noted here and asked for its drawn surface later, once for
      // each ray, however many of its colliders were hit. Others count where their collider is
      // hit.
      if (thing && DrawnSurface::Any(thing->node()))
        things.insert(&thing->node());
      else
        take(hit.point.y);
    }
    std::array<Collider*, 32> around;
    for (const Collider* body : std::span(around).first(Physics::TouchBall(down.origin, 0.001f, around))) {
      const auto* thing = body->node().Above<RuntimeMadeObject>();
      if (thing && !body->node().IsBelow(node()) && Carries(*body)) things.insert(&thing->node());
    }
    for (const Node* thing : things) {
      if (const auto seen = DrawnSurface::Meet(*thing, down, Deepest)) take(seen->point.y);
    }
  }
  return ground;
}

void DropsWhenFree::OnFrame() {
  constexpr float Gravity = 9.81f;
  auto* pose = node().Get<QueltNetworkTransform>();
  if (!pose) return;
  if (pose->IsHeld()) {
    wasHeld_ = true;
    falls_ = false;
    return;
  }
  if (std::exchange(wasHeld_, false)) {
    // Where the pose already says that it falls when free, this component leaves it alone.
    falls_ = !pose->FallsWhenFree();
    speed_ = 0;
  }
  // Without authority the fall only pauses: its state and speed stay as they are.
  if (!falls_ || !pose->HasAuthority()) return;
  const std::optional<float> ground = Ground();
  // Without any ground nothing is left to fall, so the thing stays where it is instead of dropping
  // out of the world.
  const float left = ground ? ElementReach::Seen(node()).min.y - *ground : 0;
  speed_ += Gravity * Clock::Delta();
  // At 2 metres a second a frame of 0.02 seconds allows 0.04 metres. With 0.03 left it moves 0.03
  // and the fall ends. If it has sunk in, what is left is negative and lifts it onto the surface.
  const float way = std::min(left, speed_ * Clock::Delta());
  falls_ = way < left;
  node().SetPosition(node().position() - Up * way);
}
