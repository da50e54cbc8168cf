/*
 * Turns the zones now present into the rows of a list, says in a few words what each one does, and
 * makes new ones. Rows of other features come in through MoreRows, which both the list and its
 * count raise after the zones, so the two agree. A new zone starts from an untouched ZoneBlock, at
 * the place NewPlace finds or the caller gives.
 */
#include "app/activity/zones/QueltZonesPanel.h"

#include "app/making/panels/NewNumber.h"
#include "app/making/panels/NewThing.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/toolbox/RoomyFloor.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

int QueltZonesPanel::Count() {
  // Listeners build real rows here that are then thrown away, so they should only append and
  // change nothing else.
  std::vector<Entry> more;
  (*MoreRows)(more);
  return static_cast<int>(QueltZone::Present().size() + more.size());
}

void QueltZonesPanel::BuildFoot(Node& card) {
  CreatorUI::Button(card, "zones.panel.add", ButtonVariant::Ghost, "add",
                    Action<>([] { PlaceZone(NewPlace()).Forget(); }), ControlSize::Small, "zones.panel.add.tip");
  (*MoreButtons)(card);
}

std::string QueltZonesPanel::Meta(const ZoneBlock& block) {
  std::string words = Text::Lower(QueltLoc::Get("zones.shape." + block.shape.kind)), last;
  int count = 0;
  // The name of the last effect is used only if it stays the only one. With voice alone the line
  // ends in the short words for voice; with voice and ambient it ends in the plural words for 2.
  const auto add = [&](std::string_view effect, bool on) {
    if (!on) return;
    ++count;
    last = effect;
  };
  add(ZoneState::Voice, block.effects.voice.on);
  add(ZoneState::Message, block.effects.message.on);
  add(ZoneState::Ambient, block.effects.ambient.on);
  add(ZoneState::KeepOut, block.effects.keepOut.on);
  if (count == 1) words += " · " + QueltLoc::Get("zones.effect." + last + ".short");
  if (count > 1) words += " · " + QueltLoc::Plural("zones.panel.effects", count, {count});
  return words;
}

std::vector<CreatorPanel::Entry> QueltZonesPanel::Entries() {
  std::vector<Entry> entries;
  const RuntimeMadeObject* selected = QueltInspectorTabs::Selected();
  for (QueltZone* zone : QueltZone::Present()) {
    entries.push_back({.name = zone->Name(),
                       .about = Meta(zone->block()),
                       .colour = zone->Colour(),
                       .chosen = selected == &zone->element(),
                       .press = {zone, &QueltZone::SelectAndFrame}});
  }
  (*MoreRows)(entries);
  return entries;
}

// The room it looks for is that of a default box, 4 wide, 3 high and 4 deep, the same shape
// PlaceZone gives a new zone.
CreatorEdit::Spot QueltZonesPanel::NewPlace() { return RoomyFloor::NewArea(ZoneShape().BoxSize()); }

Task<Ref<RuntimeMadeObject>> QueltZonesPanel::PlaceZone(CreatorEdit::Spot spot) {
  ZoneBlock block;
  block.name = NewName("zones.defaultName", QueltZone::Present(), &QueltZone::Name);
  return NewThing::Place<QueltZone>(block, block.name, spot, {"zones.added", "zones.createFailed"});
}

}  // namespace Quelt::Creator
