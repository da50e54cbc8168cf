/*
 * Turns a station and what stands on it into a kit and keeps that in the user's library. Of
 * measures the objects from the station's place and heading, Save passes the kit to Keep, which
 * waits for the store and tells the user how it went, and Boot adds the stored kits to the list of
 * LabKits. They share the one store that Library makes when it is first asked for.
 */
#include "app/lab/kits/OwnKits.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/lab/kits/LabKits.h"
#include "app/lab/stations/LabStation.h"
#include "base/Text.h"

namespace Quelt::Interactables {

using UI::QueltLoc, UI::QueltToasts, UI::ToastKind;

namespace {

Creator::LibraryHeader Header(const KitDef& kit) { return {.title = kit.name, .sub = kit.category}; }
void NameAsCopy(KitDef&) {}  // nobody changes a kit, so there never are two of one

// Three decimals are kept: 0.12345 becomes 0.123.
float Rounded(float value) { return Numbers::Round(value * 1000) / 1000; }

// As whoever stands before the station sees it: only its heading counts.
KitItem Item(const LabObject& lab, Vector3 from, Quaternion back) {
  const Vector3 at = back * (lab.node().position() - from);
  float yaw = (back * lab.node().rotation()).ToEuler().y;
  yaw = PositiveDegrees(yaw);
  // Keeps the heading between -180 and 180, so 350 becomes -10.
  if (yaw > 180) yaw -= 360;
  return {.kind = lab.kind,
          .x = Rounded(at.x),
          .y = Rounded(at.y),
          .z = Rounded(at.z),
          .yaw = Rounded(yaw),
          .block = Record::ToTree(lab.Block(), Record::Blocks)};
}

Task<> Keep(KitDef kit) {
  const OwnKits::Store::Made made = co_await OwnKits::Library().Create(std::move(kit));
  if (made.document)
    QueltToasts::ShowKey("lab.kit.saved", ToastKind::Success);
  else
    QueltToasts::ShowKey("lab.studio.saveFailed", ToastKind::Warning);
}

}  // namespace

OwnKits::Store& OwnKits::Library() {
  static PerRun<Own<Store>> store;
  if (!store.Get()) store = Make<Store>(KitDef::Kind, &Header, &NameAsCopy);
  return **store;
}

KitDef OwnKits::Of(const LabStation& station, const std::string& title) {
  const Node& middle = station.node();
  const Vector3 from = middle.position();
  const Quaternion back = Quaternion::Around(Up, -middle.rotation().ToEuler().y);
  KitDef kit;
  const std::string name = Text::IsBlank(title) ? QueltLoc::Get("lab.k.station") : Text::Trim(title);
  // The user gives one name, so it stands for all languages.
  for (const UI::QueltLoc::LanguageOption& language : QueltLoc::Available) kit.name.Set(language.code, name);
  kit.items.push_back(Item(station.Lab(), from, back));
  for (const Ref<LabObject>& member : station.Members()) {
    // A member that is gone leaves an empty reference.
    if (member) kit.items.push_back(Item(*member, from, back));
  }
  return kit;
}

// The kit is built before the wait begins, so later changes to the station don't reach it.
void OwnKits::Save(const LabStation& station, const std::string& title) { Keep(Of(station, title)).Forget(); }

void OwnKits::Boot() {
  LabKits::AddOwn->Listen(Action<std::vector<LabKits::Kit>&>([](std::vector<LabKits::Kit>& all) {
    // Copies, so the list doesn't point into the store.
    for (const KitDef& kit : Library().Mine()) all.push_back(std::make_shared<KitDef>(kit));
  }));
}

}  // namespace Quelt::Interactables
