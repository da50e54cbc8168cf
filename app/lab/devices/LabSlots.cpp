#include "app/lab/devices/LabSlots.h"

#include <unordered_map>

#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/glass/LabContainer.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {

struct Resting {
  Ref<LabObject> thing;
  Vector3 last;
  double since = 0;
  bool offered = false;  // since it last moved
};
PerRun<std::unordered_map<const LabObject*, Resting>> resting;
PerRun<std::vector<Ref<Node>>> slots, spots;  // for tubes, and for beakers
PerRun<bool> stale{true};

void CollectPlaces() {
  if (!std::exchange(stale.Get(), false)) return;
  slots->clear();
  spots->clear();
  std::vector<Node*> named;
  for (const LabObject* lab : LabObject::Present()) {
    if (lab->kind != "rack" && lab->kind != "heater") continue;
    named.clear();
    LabParts::FindAll(lab->node(), "_Slot_", named);
    for (Node* one : named) slots->emplace_back(*one);
    named.clear();
    LabParts::FindAll(lab->node(), "_BeakerSpot", named);
    for (Node* one : named) spots->emplace_back(*one);
  }
}

// True once after it has come to rest, where this device moves it. What somebody holds still doesn't rest.
bool HasSettled(LabObject& thing) {
  constexpr float Moved = 0.001f;
  Resting& known = resting.Get()[&thing];
  const Vector3 place = thing.node().position();
  const double now = Clock::RealTime();
  const auto* pose = thing.node().Get<QueltNetworkTransform>();
  const bool held = QueltFlatGrab::Held() == &thing.node() || (pose && pose->IsHeld());
  if (known.thing != &thing || held || Distance(place, known.last) > Moved) {
    known = {Ref<LabObject>(thing), place, now};
    return false;
  }
  if (known.offered || now - known.since < LabSlots::Settle) return false;
  known.offered = true;
  return !pose || pose->HasAuthority();
}

void Seat(LabObject& thing, Vector3 place) {
  Node& node = thing.node();
  Vector3 ahead = node.forward();
  ahead.y = 0;
  node.SetPosition(place);
  node.SetRotation(ahead.LengthSquared() > 1e-6f ? Quaternion::Looking(ahead, Up) : Quaternion());
  resting.Get()[&thing].last = place;
}

float Level(Vector3 from, Vector3 to) { return std::hypot(from.x - to.x, from.z - to.z); }

bool IsTaken(const Node& place, const LabContainer& except) {
  constexpr float Beside = 0.01f, Above = 0.05f;
  return std::ranges::any_of(LabContainer::Present(), [&](const LabContainer* other) {
    const Vector3 at = other->node().position(), there = place.position();
    return other != &except && Level(at, there) < Beside && std::abs(at.y - there.y) < Above;
  });
}

const Node* Nearest(const LabContainer& glass, const std::vector<Ref<Node>>& places) {
  constexpr float Above = 0.08f;
  const Node* best = nullptr;
  float nearest = LabSlots::Reach;
  const Vector3 from = glass.node().position();
  for (const Ref<Node>& place : places) {
    if (!place || !place->shown() || std::abs(place->position().y - from.y) > Above) continue;
    const float distance = Level(place->position(), from);
    if (distance > nearest || IsTaken(*place, glass)) continue;
    best = place.Get();
    nearest = distance;
  }
  return best;
}

void SeatGlass(LabContainer& glass) {
  constexpr float Same = 0.001f, Tilted = 0.99985f;  // metres; the cosine of a degree
  const std::string& kind = glass.Lab().kind;
  const auto& places = kind == "tube" ? slots.Get() : spots.Get();
  if ((kind != "tube" && kind != "beaker") || places.empty() || !HasSettled(glass.Lab())) return;
  const Node* place = Nearest(glass, places);
  if (!place) return;
  const bool upright = (glass.node().rotation() * Up).y > Tilted;
  if (!upright || Distance(place->position(), glass.node().position()) > Same) Seat(glass.Lab(), place->position());
}

void SeatStopper(LabObject& stopper) {
  constexpr float Above = 0.05f, Same = 0.001f;
  if (!HasSettled(stopper)) return;
  const Vector3 from = stopper.node().position();
  std::optional<Vector3> best;
  for (const LabContainer* glass : LabContainer::Present()) {
    const Vector3 mouth = glass->Mouth();
    if (glass->Lab().kind == "bottle" || std::abs(mouth.y - from.y) > Above) continue;
    if (Distance(mouth, from) < (best ? Distance(*best, from) : LabSlots::Reach)) best = mouth;
  }
  if (best && Distance(*best, from) > Same) Seat(stopper, *best);
}

void CheckSlots() {
  if (LabEdit::Owner()) return;  // makers put things where they want them
  CollectPlaces();
  for (LabObject* lab : LabObject::Present()) {
    if (lab->kind == "stopper") SeatStopper(*lab);
  }
  for (LabContainer* glass : LabContainer::Present()) SeatGlass(*glass);
  std::erase_if(resting.Get(), [](const auto& one) { return !one.second.thing; });
}

}  // namespace

void LabSlots::Boot() {
  LabRunner::SlowTicks->Listen(&CheckSlots);
  LabObject::Changed->Listen([] { stale = true; });
}

}  // namespace Quelt::Interactables
