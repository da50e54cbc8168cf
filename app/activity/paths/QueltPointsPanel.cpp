/*
 * Fills the panel that lists points and paths together and starts new ones from the two buttons at
 * its foot. Entries turns each thing into a row that selects its element when pressed. A new point
 * goes through NewThing in one step, while a new path is created, selected and then handed to the
 * drawer, because it starts without stops.
 */
#include "app/activity/paths/QueltPointsPanel.h"

#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/AddsMore.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/NewThing.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::QueltToasts;
using UI::ToastKind;

int QueltPointsPanel::Count() { return static_cast<int>(QueltPoints::All().size() + QueltPaths::All().size()); }

void QueltPointsPanel::BuildFoot(Node& card) {
  // A point goes to a free spot that RoomyFloor picks when the button is pressed; a path starts at
  // the place from CreatorEdit::Here.
  Box& row = AddsMore::Row(card, "Add");
  AddsMore::Way(row, "paths.panel.addPoint", Action<>([] { PlacePoint(RoomyFloor::NewSpot()).Forget(); }));
  AddsMore::Way(row, "paths.panel.addPath", {this, [this] { AddPath().Forget(); }});
}

std::vector<CreatorPanel::Entry> QueltPointsPanel::Entries() {
  std::vector<Entry> entries;
  const RuntimeMadeObject* selected = QueltInspectorTabs::Selected();
  // Generic, because points and paths share no type here but both offer element, Name and a block
  // with a group.
  const auto add = [&](auto& thing, std::string about, ColorRole colour) {
    RuntimeMadeObject& element = thing.element();
    entries.push_back({.name = thing.Name(),
                       .about = std::move(about),
                       .colour = CreatorUI::C(colour),
                       .chosen = selected == &element,
                       .press = {&element, [&element] { (*CreatorEdit::choose)(element, true); }},
                       .group = thing.block().group});
  };
  for (QueltPoint* point : QueltPoints::All()) {
    const bool spawn = point->block().spawn;
    add(*point, QueltLoc::Get(spawn ? "paths.panel.meta.spawn" : "paths.panel.meta.point"),
        spawn ? ColorRole::Success : ColorRole::TextSecondary);
  }
  for (QueltPath* path : QueltPaths::All()) {
    // The count is passed twice: once to choose the plural form and once to be put into the text.
    const int stops = static_cast<int>(path->block().stops.size());
    add(*path, QueltLoc::Plural("paths.panel.meta.path", stops, {stops}), ColorRole::Warning);
  }
  return entries;
}

Task<Ref<RuntimeMadeObject>> QueltPointsPanel::PlacePoint(CreatorEdit::Spot spot) {
  PointBlock block;
  // The name is made from those of the existing points, and serves both the block and the element.
  block.name = NewName("paths.point.defaultName", QueltPoints::All(), &QueltPoint::Name);
  return NewThing::Place<QueltPoint>(block, block.name, spot, {"paths.point.added", "paths.createFailed"});
}

Task<> QueltPointsPanel::AddPath() {
  PathBlock block;
  block.name = NewName("paths.path.defaultName", QueltPaths::All(), &QueltPath::Name);
  Ref<RuntimeMadeObject> made = co_await QueltRecords::Create(QueltPath::Kind, Record::ToTree(block, Record::Blocks),
                                                              block.name, CreatorEdit::Here().place);
  // Nothing has been selected or drawn yet, so a failure only needs the message.
  if (!made) co_return QueltToasts::ShowKey("paths.createFailed", ToastKind::Error);
  co_await CreatorEdit::SelectNew(made, QueltPath::Kind);
  // The element may be gone after the wait for the selection, so the reference is checked a second
  // time before drawing begins.
  auto* path = made ? made->node().Get<QueltPath>() : nullptr;
  if (path) QueltPathDrawer::Begin(*path, QueltPathDrawer::Mode::Click);
}

}  // namespace Quelt::Creator
