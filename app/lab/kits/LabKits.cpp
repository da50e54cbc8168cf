/*
 * Finds kits and sets them up in the scene. Place looks a kit up and passes it to PlaceAhead,
 * which picks a spot before the person and lets PlaceKit create the items through the SceneMaker,
 * one record for each. The flag placing stays set as long as PlaceAhead runs, waits included, so a
 * further call to Place does nothing meanwhile. PlaceKit itself doesn't look at that flag.
 */
#include "app/lab/kits/LabKits.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/lab/core/LabObject.h"
#include "app/making/editing/QueltEditRecorder.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/elements/scene/SceneMaker.h"

using namespace Quelt::Creator;
using Quelt::UI::QueltLoc;
using Quelt::UI::QueltToasts;

namespace Quelt::Interactables {

std::string KitDef::Name() const {
  if (builtIn) return QueltLoc::Get("lab.kit." + id);
  const std::string said = name.Get();
  return said.empty() ? id : said;
}

// The built-in kits come first, so Find gives one of them if an own kit has the same id.
std::vector<LabKits::Kit> LabKits::All() {
  std::vector<Kit> all = BuiltIn();
  (*AddOwn)(all);
  return all;
}

LabKits::Kit LabKits::Find(std::string_view id) {
  const std::vector<Kit> all = All();
  const auto found = std::ranges::find(all, id, [](const Kit& kit) { return std::string_view(kit->id); });
  return found == all.end() ? nullptr : *found;
}

// ---- placing

namespace {

// One kit at a time: a second click is meant for the first.
PerRun<bool> placing{false};
// Clears the flag however PlaceAhead ends; otherwise no further kit could be placed through Place.
struct Placing {
  Placing() { placing = true; }
  ~Placing() { placing = false; }
  Placing(const Placing&) = delete;
};

// Item and pose are taken by value, as they must outlast the waiting. Gives nothing if there is no
// SceneMaker or the kind is unknown; PlaceKit then leaves the item out of its count.
Task<Ref<RuntimeMadeObject>> PlaceItem(KitItem item, Vector3 at, Quaternion facing) {
  SceneMaker* maker = SceneMaker::Instance.Get();
  const KindDef* kind = LabKinds::Get(item.kind);
  if (!maker || !kind) co_return nullptr;
  auto record = std::make_shared<TPDocument>();
  if (maker->myTP) record->idScene = maker->myTP->Id;
  record->Id = "0";
  record->randomNumber = QueltObjectRecord::FreshNumber();
  record->Type = "UnityObject";
  record->Added = "1";
  record->Titre = QueltLoc::Get(kind->NameKey());
  record->Description = kind->prefab;
  record->gravity = false;
  record->isActive = true;
  // It comes with its set-up, so nobody ever sees it without.
  Json block = item.block.value_or(Json::object());
  block["kind"] = item.kind;
  record->properties = QueltBlob::WithBlock("", LabBlock::Kind, std::move(block));
  // The item's place is turned with the kit, and its own yaw applies before the kit's facing.
  QueltObjectRecord::SetPose(
      *record, {at + facing * Vector3{item.x, item.y, item.z}, facing * Quaternion::Around(Up, item.yaw), One});
  co_return co_await maker->PlaceNew(record);
}

// How far a kit reaches from its middle.
float Reach(const KitDef& kit) {
  constexpr float OfAThing = 0.15f;
  float reach = 0;
  for (const KitItem& item : kit.items) {
    const Json setup = PartOf(item.block.value_or(Json::object()), "p");
    // The larger one counts: in the acid and base kit the farthest item gives about 0.59 m, but
    // half the station's width gives 0.8.
    reach = std::max({reach, std::hypot(item.x, item.z) + OfAThing, NumberOf(setup, "width") / 2});
  }
  return reach;
}

// Beside the spot if something stands there: a second kit must not end up in the first one.
Vector3 FreeSpot(const KitDef& kit, Vector3 spot, Quaternion facing) {
  constexpr float High = 2;
  const float reach = Reach(kit);
  const auto taken = [&](Vector3 place) {
    return std::ranges::any_of(LabObject::Present(), [&](const LabObject* other) {
      const Vector3 way = other->node().position() - place;
      const float width = other->Number("width") / 2;
      return std::abs(way.y) < High && std::hypot(way.x, way.z) < reach + width;
    });
  };
  // With a reach of 0.8 m the tries lie 1.1 m apart: the spot itself, then right, left and so on,
  // up to 4.4 m to either side.
  const float step = reach + 0.3f;
  for (const int aside : {0, 1, -1, 2, -2, 3, -3, 4, -4}) {
    const Vector3 place =
        aside == 0 ? spot : CreatorEdit::Floor(spot + facing * Right * (step * static_cast<float>(aside)));
    if (!taken(place)) return place;
  }
  // With all nine places taken, the kit goes to the first spot after all.
  return spot;
}

}  // namespace

Task<int> LabKits::PlaceKit(Kit kit, Vector3 at, Quaternion facing) {
  if (!kit) co_return 0;
  // Must live until the last item has come, as it makes them one step for undo.
  const QueltEditRecorder::Together together;
  std::vector<Task<Ref<RuntimeMadeObject>>> coming;
  for (const KitItem& item : kit->items) coming.push_back(PlaceItem(item, at, facing));
  int made = 0;
  for (Task<Ref<RuntimeMadeObject>>& one : coming) made += (co_await one) ? 1 : 0;
  co_return made;
}

void LabKits::Place(std::string name) {
  const Kit kit = Find(IsKit(name) ? std::string_view(name).substr(Prefix.size()) : std::string_view(name));
  if (kit && SceneMaker::Instance && !*placing) PlaceAhead(kit).Forget();
}

Task<> LabKits::PlaceAhead(Kit kit) {
  constexpr float Ahead = 2.2f;  // metres
  const Placing underway;
  UI::QueltModelBrowser::Close();
  QueltToasts::ShowKey("lab.kit.placing", UI::ToastKind::Info, 3);
  const CreatorEdit::Spot spot = CreatorEdit::NewSpot(Ahead, 0);
  const Quaternion facing = Quaternion::Around(Up, spot.heading);
  const int made = co_await PlaceKit(kit, FreeSpot(*kit, spot.place, facing), facing);
  // A kit placed in part still counts as a success, with the number that came; so does one without
  // items.
  if (made == 0 && !kit->items.empty())
    QueltToasts::ShowKey("lab.kit.notPlaced", UI::ToastKind::Warning);
  else
    QueltToasts::Show(QueltLoc::Get("lab.kit.placed", {made}), UI::ToastKind::Success, 3.5f);
}

}  // namespace Quelt::Interactables
