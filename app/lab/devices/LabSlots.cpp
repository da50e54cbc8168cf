#include "app/lab/devices/LabSlots.h"

#include <unordered_map>

#include "app/interface/kit/DeviceManager.h"
#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/glass/LabStopper.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/MyFeet.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"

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
  node.SetPosition(place);
  node.SetRotation(LabParts::Upright(node));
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

// How far away something may be from its place; in metres.
struct Around {
  float level, above, below;
  bool Has(Vector3 place, Vector3 from) const {
    return Level(place, from) <= level && from.y - place.y <= above && place.y - from.y <= below;
  }
};
constexpr Around AtRest{LabSlots::Reach, 0.08f, 0.08f}, FromTheHand{LabSlots::Aim, 0.8f, 0.1f};

const std::vector<Ref<Node>>* PlacesFor(const LabContainer& glass) {
  const std::string& kind = glass.Lab().kind;
  return kind == "tube" ? &slots.Get() : kind == "beaker" ? &spots.Get() : nullptr;
}

const Node* Nearest(const LabContainer& glass, const std::vector<Ref<Node>>& places, const Around& around) {
  const Node* best = nullptr;
  float nearest = around.level;
  const Vector3 from = glass.node().position();
  for (const Ref<Node>& place : places) {
    if (!place || !place->shown() || !around.Has(place->position(), from)) continue;
    const float distance = Level(place->position(), from);
    if (distance > nearest || IsTaken(*place, glass)) continue;
    best = place.Get();
    nearest = distance;
  }
  return best;
}

void SeatGlass(LabContainer& glass) {
  constexpr float Same = 0.001f, Tilted = 0.99985f;  // metres; the cosine of a degree
  const auto* places = PlacesFor(glass);
  if (!places || places->empty() || !HasSettled(glass.Lab())) return;
  const Node* place = Nearest(glass, *places, AtRest);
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

// How far the mouse is from something on the screen, in pixels; out of reach, where the arm doesn't go. Glass is thin,
// and racks stand before it: nobody hits it exactly.
class Pointing {
 public:
  static constexpr float Near = 45;  // pixels, on a screen 720 high

  Pointing() : camera_(QueltViewer::Camera()), feet_(MyFeet()) {}
  bool MeansOne(float away) const { return away < Near * Screen::Size().y / 720; }
  float AwayFrom(Vector3 place) const {
    constexpr float Arm = 1.7f, Never = 1e9f;  // metres
    if (!DeviceManager::IsDesktop() || !Mouse::Current() || !camera_ || !feet_ || Level(place, *feet_) > Arm)
      return Never;
    const Vector2 pointer = Mouse::Pointer();
    const Vector3 seen = camera_->ToScreen(place);
    return seen.z > 0 ? (Vector2{seen.x, seen.y} - pointer).Length() : Never;
  }

 private:
  const Camera* camera_;
  std::optional<Vector3> feet_;
};

// The glass at which the person points, or else the nearest one below what they hold.
const LabContainer* GlassUnder(const LabObject& thing, bool (*fits)(const LabContainer& glass)) {
  const Pointing pointing;
  const Vector3 from = thing.node().position();
  const LabContainer *meant = nullptr, *best = nullptr;
  const auto away = [&](const LabContainer& glass) {
    return pointing.AwayFrom((glass.node().position() + glass.Mouth()) / 2);
  };
  for (const LabContainer* glass : LabContainer::Present()) {
    if (!glass->node().shown() || !fits(*glass)) continue;
    if (pointing.MeansOne(away(*glass)) && (!meant || away(*glass) < away(*meant))) meant = glass;
    const Vector3 mouth = glass->Mouth();
    if (FromTheHand.Has(mouth, from) && (!best || Level(mouth, from) < Level(best->Mouth(), from))) best = glass;
  }
  return meant ? meant : best;
}

bool CanBeClosed(const LabContainer& glass) {
  return glass.Lab().kind != "bottle" && std::ranges::none_of(LabStopper::Present(), [&](const LabStopper* stopper) {
           return stopper->Closes() == &glass;
         });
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

bool LabSlots::PutIn(LabObject& thing) {
  CollectPlaces();
  if (thing.kind == "stopper") {
    const LabContainer* glass = GlassUnder(thing, &CanBeClosed);
    if (glass) Seat(thing, glass->Mouth());
    return glass;
  }
  if (thing.kind == "thermometer") {
    const LabContainer* glass =
        GlassUnder(thing, [](const LabContainer& one) { return one.Lab().kind != "bottle" && one.Volume() > 0.01; });
    if (glass) Seat(thing, glass->node().world().Point(Up * glass->vessel().bottom));
    return glass;
  }
  const auto* glass = thing.node().Get<LabContainer>();
  const auto* places = glass ? PlacesFor(*glass) : nullptr;
  if (!places) return false;
  const Pointing pointing;
  const Node* place = nullptr;
  for (const Ref<Node>& one : *places) {
    if (!one || !one->shown() || IsTaken(*one, *glass) || !pointing.MeansOne(pointing.AwayFrom(one->position())))
      continue;
    if (!place || pointing.AwayFrom(one->position()) < pointing.AwayFrom(place->position())) place = one.Get();
  }
  if (!place) place = Nearest(*glass, *places, FromTheHand);
  if (place) Seat(thing, place->position());
  return place;
}

void LabSlots::Boot() {
  LabRunner::SlowTicks->Listen(&CheckSlots);
  LabObject::Changed->Listen([] { stale = true; });
}

}  // namespace Quelt::Interactables
