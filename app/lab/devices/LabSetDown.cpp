#include "app/lab/devices/LabSetDown.h"

#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/devices/LabSlots.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/carrying/CarryRules.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace Quelt::Interactables {

namespace {

constexpr float Gap = 0.002f;  // metres between a thing and what it stands on

// Other glasses are no table.
bool IsLoose(const Node& node) {
  const auto* lab = node.Above<LabObject>();
  return lab && lab->PickUp();
}

bool Carries(const Collider& collider, const Node& thing) {
  const Node& node = collider.node();
  return !node.IsBelow(thing) && !node.Above<PlayerNetworkSetup>() && !IsLoose(node);
}

// How high that is on which something as wide as `box` would stand there. `from`: it lies below that.
std::optional<float> GroundBelow(const Node& thing, const Bounds& box, Vector3 at, float from) {
  constexpr float Deepest = 3, Thin = 0.01f;
  const Vector3 size = box.size();
  std::array<Physics::Hit, 32> hits;
  std::optional<float> ground;
  // Its middle has to stand on something, and its rim may look over the edge.
  for (const Vector3 aside :
       {Vector3{}, Right * size.x * 0.3f, -Right * size.x * 0.3f, Forward * size.z * 0.3f, -Forward * size.z * 0.3f}) {
    const Vector3 begin{at.x + aside.x, from + Thin, at.z + aside.z};
    const size_t count = Physics::CastAll({begin, -Up}, hits, Deepest, {Physics::Filter::Usual, Physics::Filter::Pass});
    for (const Physics::Hit& hit : std::span(hits).first(count)) {
      if (Carries(*hit.collider, thing)) ground = std::max(ground.value_or(hit.point.y), hit.point.y);
    }
  }
  return ground;
}

bool IsFree(const Node& thing, Vector3 middle, Vector3 size) {
  std::array<Collider*, 32> touched;
  const size_t count = Physics::TouchBox(middle, size, {}, touched, {Physics::Filter::Usual, Physics::Filter::Pass});
  return std::ranges::none_of(std::span(touched).first(count), [&](const Collider* one) {
    return !one->node().IsBelow(thing) && !one->node().Above<PlayerNetworkSetup>();
  });
}

// Who stands before a bench, a little too far away, means the bench, and neither the floor nor the stool before it.
Vector3 TowardsBench(const Node& thing, const Bounds& box) {
  constexpr float Step = 0.15f, Farthest = 0.91f, Higher = 0.3f;
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  if (!me) return {};
  float highest = me->node().position().y + Higher;
  Vector3 best;
  const Vector3 ahead = Quaternion::Around(Up, me->node().rotation().ToEuler().y) * Forward;
  for (float away = 0; away <= Farthest; away += Step) {
    const Vector3 aside = ahead * away;
    const std::optional<float> ground = GroundBelow(thing, box, box.center() + aside, box.max.y);
    if (!ground || *ground < highest) continue;
    highest = *ground + 0.05f;  // of those that are about as high, the nearest
    const float whole = away > 0 ? std::max(box.size().x, box.size().z) / 2 : 0;  // not just at its edge
    best = aside + ahead * whole;
  }
  return best;
}

// As near as possible to where it was held, but not inside another glass.
void StandBelow(Node& thing) {
  constexpr float Step = 0.05f, SameHeight = 0.01f;
  constexpr int Rings = 5, Ways = 8;
  Bounds box = LabParts::BoundsOf(thing);
  const Vector3 over = TowardsBench(thing, box);
  thing.SetPosition(thing.position() + over);
  box = {box.min + over, box.max + over};
  const std::optional<float> ground = GroundBelow(thing, box, box.center(), box.max.y);
  if (!ground) return;
  const Vector3 size = box.size(), down = Up * (*ground + Gap - box.min.y);
  const Vector3 inside = Max(size - One * 0.004f, One * 0.002f);
  for (int i = 0; i <= Rings * Ways; ++i) {
    const float away = Step * static_cast<float>((i + Ways - 1) / Ways);
    const Vector3 aside = Quaternion::Around(Up, 360.0f / Ways * static_cast<float>(i % Ways)) * Forward * away;
    const Vector3 middle = box.center() + down + aside;
    const std::optional<float> there = i ? GroundBelow(thing, box, middle, box.max.y) : ground;
    if (!there || std::abs(*there - *ground) > SameHeight || !IsFree(thing, middle, inside)) continue;
    return thing.SetPosition(thing.position() + down + aside);
  }
  thing.SetPosition(thing.position() + down);
}

bool PutAway(Node& thing) {
  auto* lab = thing.Get<LabObject>();
  if (!lab || LabEdit::Owner()) return false;
  if (LabSlots::PutIn(*lab)) return true;
  thing.SetRotation(LabParts::Upright(thing));
  StandBelow(thing);
  return true;
}

}  // namespace

void LabSetDown::Boot() { CarryRules::PutAway->Add(&PutAway); }

}  // namespace Quelt::Interactables
