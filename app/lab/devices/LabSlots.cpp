/*
 * Seats tubes, beakers and stoppers at their places, and finds the place for a thing that is let
 * go. CheckSlots runs on slow ticks and seats what has rested long enough, on the device that
 * moves it. PutIn and IsAimedAt answer at once, from where the person points or what lies below
 * the thing. Both ways share the collected places, which are searched anew only after the lab has
 * changed, and the table of resting things, in which Seat notes the new position.
 */
#include "app/lab/devices/LabSlots.h"

#include <unordered_map>

#include "app/lab/core/LabEdit.h"
#include "app/lab/core/LabParts.h"
#include "app/lab/core/LabRunner.h"
#include "app/lab/devices/LabAim.h"
#include "app/lab/glass/LabContainer.h"
#include "app/lab/glass/LabStopper.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"

namespace Quelt::Interactables {

namespace {

struct Resting {
  Ref<LabObject> thing;
  Vector3 last;
  double since = 0;
  bool offered = false;  // since it last moved
};
// The key is only an address, which a later object may get again; the Ref inside tells whether the
// entry still means the same thing.
PerRun<std::unordered_map<const LabObject*, Resting>> resting;
PerRun<std::vector<Ref<Node>>> slots, spots;  // for tubes, and for beakers
PerRun<bool> stale{true};

void CollectPlaces() {
  // Clears the flag as it reads it, so that one change of the lab costs one search, however many
  // calls follow.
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

// Held by this person, or by anybody according to the network pose.
bool IsHeld(const LabObject& thing) {
  const auto* pose = thing.node().Get<QueltNetworkTransform>();
  return QueltFlatGrab::Held() == &thing.node() || (pose && pose->IsHeld());
}

// A thing without a network pose counts as moved here.
bool IsMovedHere(const LabObject& thing) {
  const auto* pose = thing.node().Get<QueltNetworkTransform>();
  return !pose || pose->HasAuthority();
}

// True once after it has come to rest, where this device moves it. What somebody holds still doesn't rest.
bool HasSettled(LabObject& thing) {
  constexpr float Moved = 0.001f;
  Resting& known = resting.Get()[&thing];
  const Vector3 place = thing.node().position();
  const double now = Clock::RealTime();
  // A new entry has an empty Ref and ends up here, so the first call only starts the clock. Slow
  // creeping below 1 mm a check doesn't pass unseen: `last` stays, and the distance adds up until
  // it counts as a move.
  if (known.thing != &thing || IsHeld(thing) || Distance(place, known.last) > Moved) {
    known = {Ref<LabObject>(thing), place, now};
    return false;
  }
  if (known.offered || now - known.since < LabSlots::Settle) return false;
  // Spent even where another device moves the thing; it comes back only after the next move.
  known.offered = true;
  return IsMovedHere(thing);
}

void Seat(LabObject& thing, Vector3 place) {
  Node& node = thing.node();
  node.SetPosition(place);
  node.SetRotation(LabParts::Upright(node));
  // Without this the next check would take the jump for a move and offer the thing again after
  // another rest.
  resting.Get()[&thing].last = place;
}

// The height counts too, so that a glass on a shelf above doesn't block the place. The glass
// itself is left out, or it could never settle where it already stands.
bool IsTaken(const Node& place, const LabContainer& except) {
  constexpr float Beside = 0.01f, Above = 0.05f;  // metres
  return std::ranges::any_of(LabContainer::Present(), [&](const LabContainer* other) {
    const Vector3 at = other->node().position(), there = place.position();
    return other != &except && FlatDistance(at, there) < Beside && std::abs(at.y - there.y) < Above;
  });
}

// How far away something may be from its place; in metres.
struct Around {
  // `level` is measured along the ground. `above` is how far the thing may be over its place,
  // `below` how far under it.
  float level, above, below;
  bool Has(Vector3 place, Vector3 from) const {
    return FlatDistance(place, from) <= level && from.y - place.y <= above && place.y - from.y <= below;
  }
};
// A hand may be well over the place but hardly under it: a tube held 0.5 m above a slot still
// finds it, one 0.2 m below doesn't.
constexpr Around AtRest{LabSlots::Reach, 0.08f, 0.08f}, FromTheHand{LabSlots::Aim, 0.8f, 0.1f};

// Null for kinds that have no marked places, such as bottles.
const std::vector<Ref<Node>>* PlacesFor(const LabContainer& glass) {
  const std::string& kind = glass.Lab().kind;
  return kind == "tube" ? &slots.Get() : kind == "beaker" ? &spots.Get() : nullptr;
}

const Node* Nearest(const LabContainer& glass, const std::vector<Ref<Node>>& places, const Around& around) {
  const Node* best = nullptr;
  // Starts at the largest distance allowed and shrinks with each better place.
  float nearest = around.level;
  const Vector3 from = glass.node().position();
  for (const Ref<Node>& place : places) {
    if (!place || !place->shown() || !around.Has(place->position(), from)) continue;
    const float distance = FlatDistance(place->position(), from);
    if (distance > nearest || IsTaken(*place, glass)) continue;
    best = place.Get();
    nearest = distance;
  }
  return best;
}

void SeatGlass(LabContainer& glass) {
  constexpr float Same = 0.001f, Tilted = 0.99985f;  // metres; the cosine of a degree
  const auto* places = PlacesFor(glass);
  // HasSettled has to come last: it says yes only once for each rest, and that would be wasted
  // while there are no places.
  if (!places || places->empty() || !HasSettled(glass.Lab())) return;
  const Node* place = Nearest(glass, *places, AtRest);
  if (!place) return;
  const bool upright = (glass.node().rotation() * Up).y > Tilted;
  // A glass that already stands straight in its place is left alone, so no pose is set for
  // nothing.
  if (!upright || Distance(place->position(), glass.node().position()) > Same) Seat(glass.Lab(), place->position());
}

void SeatStopper(LabObject& stopper) {
  constexpr float Above = 0.05f, Same = 0.001f;  // metres
  if (!HasSettled(stopper)) return;
  const Vector3 from = stopper.node().position();
  std::optional<Vector3> best;
  for (const LabContainer* glass : LabContainer::Present()) {
    const Vector3 mouth = glass->Mouth();
    if (glass->Lab().kind == "bottle" || std::abs(mouth.y - from.y) > Above) continue;
    // The first mouth has to be within Reach, each further one nearer than the best so far: with
    // mouths at 3 cm and 2 cm, the second wins.
    if (Distance(mouth, from) < (best ? Distance(*best, from) : LabSlots::Reach)) best = mouth;
  }
  if (best && Distance(*best, from) > Same) Seat(stopper, *best);
}

// Whichever comes last: the stopper onto its tube, or the other glass beside it.
void TurnHose(const LabStopper& stopper) {
  const LabObject* lab = stopper.node().Get<LabObject>();
  if (!lab || IsHeld(*lab) || !IsMovedHere(*lab)) return;
  // Only the rotation changes here, so HasSettled, which looks at the position, doesn't start
  // anew.
  if (const std::optional<Quaternion> turn = stopper.TurnToGlass()) stopper.node().SetRotation(*turn);
}

// The glass at which the person points, or else the nearest one below what they hold.
struct GlassAhead {
  const LabContainer *meant = nullptr, *below = nullptr;
  GlassAhead(const LabObject& thing, const LabAim& aim, bool (*fits)(const LabContainer& glass)) {
    const Vector3 from = thing.node().position();
    const auto away = [&](const LabContainer& glass) {
      // Aims at the middle between the glass's origin and its mouth, not at its foot.
      return aim.AwayFrom((glass.node().position() + glass.Mouth()) / 2);
    };
    for (const LabContainer* glass : LabContainer::Present()) {
      if (!glass->node().shown() || !fits(*glass)) continue;
      if (away(*glass) < (meant ? away(*meant) : LabAim::Near)) meant = glass;
      const Vector3 mouth = glass->Mouth();
      // Measured from the mouth, since that is where a stopper or thermometer goes in. Heights
      // only decide whether a glass qualifies; among those that do, the distance along the ground
      // counts.
      if (FromTheHand.Has(mouth, from) && (!below || FlatDistance(mouth, from) < FlatDistance(below->Mouth(), from)))
        below = glass;
    }
  }
};

// A glass takes one stopper, and bottles take none.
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
  // After the seating, so that hoses turn towards where the glasses and stoppers stand now.
  for (const LabStopper* stopper : LabStopper::Present()) TurnHose(*stopper);
  // Drops entries whose thing is gone, which would otherwise pile up during a run.
  std::erase_if(resting.Get(), [](const auto& one) { return !one.second.thing; });
}

}  // namespace

namespace {

bool CanBeMeasured(const LabContainer& glass) { return glass.Lab().kind != "bottle" && glass.Volume() > 0.01; }

// Where a thing would stand: at which the person points, and which only lies below their hand.
struct Places {
  std::optional<Vector3> meant, below;
};

// Both answers are looked for separately, because the caller weighs them differently: `meant` goes
// by the aim, `below` by the position of the glass.
Places PlacesOfGlass(const LabContainer& glass, const LabAim& aim) {
  Places found;
  const auto* places = PlacesFor(glass);
  if (!places) return found;
  float nearest = LabAim::Near;
  for (const Ref<Node>& one : *places) {
    if (!one || !one->shown() || IsTaken(*one, glass) || aim.AwayFrom(one->position()) >= nearest) continue;
    nearest = aim.AwayFrom(one->position());
    found.meant = one->position();
  }
  if (const Node* below = Nearest(glass, *places, FromTheHand)) found.below = below->position();
  return found;
}

Places PlacesOf(const LabObject& thing, const LabAim& aim) {
  // This may be called between two slow ticks, when the places are still those from before a
  // change.
  CollectPlaces();
  if (const auto* glass = thing.node().Get<LabContainer>()) return PlacesOfGlass(*glass, aim);
  const bool closes = thing.kind == "stopper";
  if (!closes && thing.kind != "thermometer") return {};
  const GlassAhead ahead(thing, aim, closes ? &CanBeClosed : &CanBeMeasured);
  const auto place = [closes](const LabContainer* glass) -> std::optional<Vector3> {
    if (!glass) return {};
    // A stopper sits at the mouth. A thermometer goes to the bottom of the vessel, turned into
    // world coordinates by the glass's own pose.
    return closes ? glass->Mouth() : glass->node().world().Point(Up * glass->vessel().bottom);
  };
  return {place(ahead.meant), place(ahead.below)};
}

}  // namespace

bool LabSlots::PutIn(LabObject& thing) {
  constexpr float WellBeside = 0.25f;  // metres: who points there means the bench, whatever lies below their hand
  const LabAim aim;
  Places places = PlacesOf(thing, aim);
  // A place below the hand counts if the person points at no bench or close to that place: with
  // the bench point 0.1 m away the tube goes into the rack, with 0.3 m it doesn't and PutIn
  // returns false.
  if (!places.meant && places.below) {
    const std::optional<Vector3> bench = aim.OnBench(thing.node());
    if (!bench || FlatDistance(*bench, *places.below) < WellBeside) places.meant = places.below;
  }
  if (places.meant) Seat(thing, *places.meant);
  return places.meant.has_value();
}

// What only lies below the hand isn't enough here.
bool LabSlots::IsAimedAt(const LabObject& thing) { return PlacesOf(thing, LabAim()).meant.has_value(); }

void LabSlots::Boot() {
  LabRunner::SlowTicks->Listen(&CheckSlots);
  // Only marks the places as old; the search waits until somebody needs them.
  LabObject::Changed->Listen([] { stale = true; });
}

}  // namespace Quelt::Interactables
