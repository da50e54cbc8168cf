// The window in which people sort what they carry, hand it on and look closer.
#include "app/activity/hands/ItemBagHud.h"
#include "app/activity/hands/ItemGiving.h"
#include "app/activity/hands/ItemLookCloser.h"
#include "app/activity/hands/ItemSlot.h"
#include "app/activity/hands/QueltItemInput.h"
#include "app/activity/items/QueltBag.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/LitStage.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// The button keeps its own copy of the unit, so it still opens the right item after the bag has
// changed.
void AddLookCloser(Node& row, const ItemUnit& unit) {
  CreatorUI::Button(row, "items.bag.closer", ButtonVariant::Secondary, "search",
                    Action<>([unit] { ItemLookCloser::Show(unit); }), ControlSize::Small);
}

}  // namespace

// Does nothing while there is no Instance. The window is made at the first opening, then only
// hidden and refilled, so its width is settled once.
void ItemBagHud::OpenSheet() {
  if (!Instance) return;
  ItemBagHud& hud = *Instance;
  if (!hud.sheet_) {
    const float width = UI::QueltPhoneSize::IsPhone() ? 940 : 760;  // its buttons have larger letters there
    hud.sheet_ = CreatorUI::MakeModal("QueltItemBagSheet", "items.bag.title", width);
    PlayPaper::Under(*hud.sheet_);
    hud.sheet_->InPlay();
    hud.sheet_->Closing.Listen(&hud, [&hud] { hud.sheet_->Show(false); });
  }
  // Each opening starts with nothing chosen. This must come before FillSheet, which reads chosen_
  // to mark a slot and add its details.
  hud.chosen_ = -1;
  hud.FillSheet();
  hud.sheet_->Show(true);
}

// Pressing the chosen slot again lets go of it: with chosen_ at 2, slot 2 gives -1 and slot 4
// gives 4. The grid passes indexes from 0 up, so only the upper end is checked.
void ItemBagHud::ChooseSlot(int slot) {
  if (slot >= static_cast<int>(QueltBag::Contents().size())) return;
  chosen_ = chosen_ == slot ? -1 : slot;
  // The unit is remembered beside its index because indexes shift when the bag changes. It must be
  // set before FillSheet, which would otherwise take the new choice for one that has moved.
  picked_ = QueltBag::Contents()[static_cast<size_t>(slot)].back();
  FillSheet();
}

// Rebuilds body and footer from the bag as it is now, so it can be called again after a change.
// The sheet must have been made before.
void ItemBagHud::FillSheet() {
  constexpr int Columns = 6;
  constexpr float Cell = 100, Gap = 10;
  Node& page = *sheet_->body;
  CreatorUI::Clear(page);
  CreatorUI::Clear(*sheet_->footer);
  const auto& slots = QueltBag::Contents();
  const int used = static_cast<int>(slots.size()), carried = static_cast<int>(QueltBag::All().size());
  const auto isPicked = [&](const BagSlot& slot) { return slot.back().SameAs(picked_); };
  // Follows the chosen unit to its new place. If slot 1 empties while slot 3 is chosen, the unit
  // is found in slot 2 and chosen_ becomes 2; if no slot has it as its last unit, chosen_ becomes
  // -1.
  if (chosen_ >= 0 && (chosen_ >= used || !isPicked(slots[static_cast<size_t>(chosen_)]))) {
    const auto now = std::ranges::find_if(slots, isPicked);  // it has moved, or is gone
    chosen_ = now == slots.end() ? -1 : static_cast<int>(now - slots.begin());
  }
  // With a limit the line tells the slots in use out of that limit; without one it counts single
  // units, so a stack of three adds three.
  sheet_->Kicker(*QueltBag::Slots >= 1 ? QueltLoc::Plural("items.bag.used", used, {used, *QueltBag::Slots})
                                       : QueltLoc::Plural("items.bag.count", carried, {carried}));

  if (const ItemUnit* held = QueltBag::Hand()) {
    Box& card = CreatorUI::Card(page, "Hand", ColorRole::SurfaceSunken, 12, 10, 0);
    // Makes the whole card a slot for the hand, not just the picture, so a bag item dropped beside
    // the picture is taken out too.
    card.node().Add<ItemSlot>().index = ItemSlot::Hand;
    Box& row = CreatorUI::Row(card, "Row", 12, 52);
    ItemSlot::Make(row, "Picture", ItemSlot::Hand, {.size = 52, .unit = held});
    Label& words = CreatorUI::Words(row, QueltLoc::Get("items.bag.inHand", {held->Name()}));
    Factory::FillWidth(words);
    if (const auto def = held->Def(); def && def->lookCloser) AddLookCloser(row, *held);
    CreatorUI::Button(row, "items.bag.stow", ButtonVariant::Secondary, "inventory_2",
                      Action<>(&QueltItemInput::PutInBag), ControlSize::Small, "items.bag.stow.tip");
  }
  if (used) {
    Box& grid = CreatorUI::Grid(page, "Slots", {Cell, Cell}, Gap);
    // Rounds up to whole rows: 7 slots give (7 + 5) / 6 = 2 rows, which is 2 * 110 = 220 high.
    Factory::Size(grid, -1, static_cast<float>((used + Columns - 1) / Columns) * (Cell + Gap));
    // Gives the gaps between the cells a slot as well, with its default index, so a drop there
    // also reaches ItemSlot::OnDrop.
    grid.node().Add<ItemSlot>();
    for (int i = 0; i < used; ++i) {
      const BagSlot& slot = slots[static_cast<size_t>(i)];
      ItemSlot::Make(
          grid, "Slot_" + std::to_string(i), i,
          {.size = Cell, .unit = &slot.back(), .count = static_cast<int>(slot.size()), .marked = i == chosen_})
          .pressed = {this, [this, i] { ChooseSlot(i); }};
    }
    // AddDetails looks up chosen_ in the bag without checking it, so it may only be called with a
    // valid one.
    if (chosen_ >= 0 && chosen_ < used) AddDetails(page);
  } else {
    Box& none = CreatorUI::Card(page, "Empty", ColorRole::SurfaceSunken, 14, 28, 8);
    none.node().Need<ColumnLayout>().SetAlign(Align::MiddleCenter).SetExpand(false, false);
    LitStage::Sign(none, "inventory_2");
    CreatorUI::Label(none, "items.bag.empty", TextRole::Body, ColorRole::TextSecondary)
        .SetWrap(true)
        .SetAlign(AlignX::Center, AlignY::Middle);
  }
  CreatorUI::Spring(*sheet_->footer);
  CloseButton(*sheet_->footer, {this, [this] { sheet_->Show(false); }});
}

// When the kind isn't known there is no card, though the slot in the grid stays marked.
void ItemBagHud::AddDetails(Node& page) {
  const BagSlot& slot = QueltBag::Contents()[static_cast<size_t>(chosen_)];
  const ItemUnit unit = slot.back();
  const auto def = unit.Def();
  if (!def) return;
  Box& card = CreatorUI::Card(page, "Chosen", ColorRole::SurfaceRaised);
  const std::string many = slot.size() > 1 ? "  ×" + std::to_string(slot.size()) : "";
  CreatorUI::Words(card, def->Name() + many, TextRole::Subheading).SetWrap(false).SetOverflow(Overflow::Ellipsis);
  if (const std::string about = def->description.Get(); !about.empty())
    CreatorUI::Words(card, about, TextRole::BodySmall, ColorRole::TextSecondary).SetWrap(true);
  AddActions(card, *def, unit);
}

// The buttons read chosen_ when pressed. That fits the card because ChooseSlot rebuilds the sheet
// whenever the choice changes.
void ItemBagHud::AddActions(Node& card, const ItemDef& def, const ItemUnit& unit) {
  Box& row = CreatorUI::Row(card, "Actions", 8, 40);
  CreatorUI::Button(row, "items.bag.takeOut", ButtonVariant::Primary, "front_hand",
                    {this,
                     [this] {
                       // When the item can't be taken out the sheet stays open; ItemSlot::TakeOut
                       // has then told why.
                       if (ItemSlot::TakeOut(chosen_)) sheet_->Show(false);
                     }},
                    ControlSize::Small, "items.bag.takeOut.tip")
      .SetInteractable(def.carry.hand);
  if (def.lookCloser) AddLookCloser(row, unit);
  // Personal items can't be given, and without a connection there is nobody to give to. The tip
  // explains only the first case.
  CreatorUI::Button(row, "items.bag.give", ButtonVariant::Secondary, "person_add",
                    {this, [this] { ItemGiving::Choose(chosen_); }}, ControlSize::Small,
                    unit.personal ? "items.give.personal.tip" : "items.bag.give.tip")
      .SetInteractable(!unit.personal && QueltCreatorNet::Online());
}

}  // namespace Quelt::Creator
