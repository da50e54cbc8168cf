/*
 * Remembers where lab objects stand once they have been moved, and puts them back there. Boot
 * hands LabState the functions to capture, restore and watch these places, which capture and watch
 * only while the lab's settings say that its state is kept. Now brings `stood` up to date and
 * returns the places of the objects that are present; Restore reads the same form.
 */
#include "app/lab/core/LabPlaces.h"

#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/world/PutBack.h"
#include "app/lab/core/LabObject.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabState.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Numbers.h"
#include "base/PerRoom.h"

namespace Quelt::Interactables {

namespace {

// Things in the hand count as standing where they were taken.
PerRoom<ByName<Json>> stood;

const QueltNetworkTransform* PoseOf(const LabObject& lab) {
  // Places are filed by id, so an object without one is left out everywhere here.
  return lab.Id().empty() ? nullptr : lab.node().Get<QueltNetworkTransform>();
}

Json Written(const Node& thing) {
  const auto rounded = [](float value) { return Numbers::Round(static_cast<double>(value), 4); };
  const Vector3 at = thing.position();
  const Quaternion turn = thing.rotation();
  // Position first, then rotation: Restore reads these seven numbers by their index.
  return {rounded(at.x),   rounded(at.y),   rounded(at.z),  rounded(turn.x),
          rounded(turn.y), rounded(turn.z), rounded(turn.w)};
}

Task<> Put(Ref<Node> thing, Vector3 place, Quaternion turn) {
  const bool ours = co_await SceneTargets::TakeOwnership(thing, {});
  // The node may have gone while this waited for ownership.
  if (!ours || !thing) co_return;
  thing->Get<QueltNetworkTransform>()->MarkDisplaced();
  thing->SetPosition(place);
  thing->SetRotation(turn);
}

bool KeepsLab() { return LabScene::Settings().keepState; }

// Looked at often: a number that is another one once something stands elsewhere.
size_t VersionOfPlaces() {
  size_t version = 0;
  if (!KeepsLab()) return version;
  for (const LabObject* lab : LabObject::Present()) {
    const QueltNetworkTransform* pose = PoseOf(*lab);
    if (!pose || !pose->IsDisplaced() || pose->IsHeld()) continue;
    const Vector3 at = lab->node().position() * 100;
    // Counts in hundredths: 1.234 becomes 123, so smaller shifts may go unnoticed, and a mere turn
    // does too.
    for (const float part : {at.x, at.y, at.z}) version = version * 31 + static_cast<size_t>(Numbers::RoundToInt(part));
  }
  return version;
}

}  // namespace

Json LabPlaces::Now() {
  for (const LabObject* lab : LabObject::Present()) {
    const QueltNetworkTransform* pose = PoseOf(*lab);
    // The entry from before it was taken stays in `stood`, and that is the place reported.
    if (!pose || pose->IsHeld()) continue;
    if (pose->IsDisplaced())
      stood.Get()[lab->Id()] = Written(lab->node());
    else
      stood->erase(lab->Id());
  }
  Json places = Json::object();
  for (const auto& [id, place] : stood.Get()) {
    // Entries of absent objects are left out of the result but stay in `stood`.
    if (LabObject::Find(id)) places[id] = place;
  }
  return places;
}

void LabPlaces::Restore(const Json& places, Others others) {
  for (const LabObject* lab : LabObject::Present()) {
    const QueltNetworkTransform* pose = PoseOf(*lab);
    if (!pose || pose->IsHeld()) continue;
    const Json& place = PartOf(places, lab->Id());
    const Ref<Node> thing(lab->node());
    const auto part = [&](size_t at) { return static_cast<float>(AsNumber(place[at]).value_or(0)); };
    // An entry of another length counts as none. Rounding to four decimals leaves the rotation
    // slightly off length one, hence Unit. Nothing waits for the move, so Restore may return
    // before things stand in their places.
    if (place.is_array() && place.size() == 7)
      Put(thing, {part(0), part(1), part(2)}, Quaternion{part(3), part(4), part(5), part(6)}.Unit()).Forget();
    else if (others == Others::GoHome)
      SceneTargets::BringHome(thing).Forget();
  }
}

void LabPlaces::Boot() {
  // Objects without a kept place stay where they are, as Others::Stay asks; with GoHome they would
  // be brought home.
  LabState::Keep("places", {.capture = [] { return KeepsLab() ? Now() : Json(); },
                            .restore = [](const Json& kept) { Restore(kept, Others::Stay); },
                            .version = &VersionOfPlaces});
  PutBack::Stays->Add([](const Node& thing) { return KeepsLab() && thing.Get<LabObject>(); });
}

}  // namespace Quelt::Interactables
