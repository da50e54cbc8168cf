/*
 * Works out whether a placed thing can be seen and taken, from three layers: its block, the room's
 * values, and what this player alone took or was shown. Changes in any of them lead to Refresh,
 * which puts an Absence on the node or lifts it and then places the makers' label. Personal things
 * are booked in the state held here, while the holder and stock of shared ones are read from the
 * room. The definition may arrive later than the block, so it is looked up again when its type is
 * announced.
 */
#include "app/activity/items/QueltItem.h"

#include <set>

#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/NameWithMore.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/CreatorBillboard.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/nodes/QueltTraitsExempt.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

namespace {

constexpr float LabelSize = 0.6f, LabelAbove = 0.15f;  // metres

// What the player here has taken of things that everybody takes for themselves, and what a script shows them alone.
struct Personal {
  std::set<std::string, std::less<>> taken;
  std::map<std::string, int, std::less<>> stock;
  std::map<std::string, bool, std::less<>> shown;
};
PerRun<Personal> mine;

std::string_view RoomValueOf(std::string_view prefix, const std::string& id) {
  std::string key(prefix);
  return Net::RoomInfo(key += id);
}

}  // namespace

std::string QueltItem::Name() const { return def_ ? def_->Name() : ElementName::Of(element()); }

ItemUnit QueltItem::Unit() const {
  return {.type = block().type,
          .src = Id(),
          .copy = block().IsSingle() ? ItemUnit::One : ItemUnit::Copy,
          .personal = block().IsPersonal(),
          .overrides = block().overrides.is_object() ? block().overrides : Json::object()};
}

// ---- its kind

void QueltItem::OnBlock() {
  FindDef();
  // Nobody waits for this task. HearType picks the definition up once TypeChanged names this kind,
  // and until then def_ stays null.
  if (!def_ && !block().type.empty()) Learn(block().type).Forget();
  Refresh();
  // Both kinds are looked at again: this item may have lent its look to the old one and may now
  // lend it to the new one.
  if (const std::string before = std::exchange(looksAs_, block().type); before != block().type) {
    ItemVisuals::LookAgain(before);
    ItemVisuals::LookAgain(block().type);
  }
  (*Changed)();
}

// The type is taken by value because the coroutine can outlive the block it was read from.
Task<> QueltItem::Learn(std::string type) { co_await QueltItems::Resolve(type); }

void QueltItem::FindDef() { def_ = QueltItems::Known(block().type); }

void QueltItem::HearType(const std::string& type) {
  if (type != block().type) return;
  FindDef();
  (*Changed)();
}

// New parts have to be hidden too, and other items of this kind copy their looks.
void QueltItem::HearBuilt() {
  Refresh();
  ItemVisuals::LookAgain(block().type);
}

// ---- whether it is there

std::string_view QueltItem::Holder() const { return RoomValueOf(TakenKey, Id()); }

int QueltItem::StockLeft() const {
  if (block().supply != ItemBlock::Stock) return NoLimit;
  // Nothing is noted until the first one is taken: a stock of 5 reads 5 from the block, then 4
  // from the player's own entry.
  if (block().IsPersonal()) {
    const auto own = mine->stock.find(Id());
    return own == mine->stock.end() ? block().stock : own->second;
  }
  // A room value that is missing or isn't a number means the stock the block starts with.
  return Numbers::ParseInt(RoomValueOf(StockKey, Id())).value_or(block().stock);
}

bool QueltItem::TakeableNow() const { return block().take != ItemBlock::TakeWhenAsked || (*Asked)(Unit()); }

bool QueltItem::Shown(bool forMe) const {
  return SetOut(forMe) && (forMe ? element().IsSeen() : ElementCalls::SeenInRoom(element()));
}

// The first layer that has a say wins: the player's own entry, then the room's "1" or "0", then
// the hidden setting. So a hidden thing that the room says "1" for is out, unless this player's
// entry is false.
bool QueltItem::SetOut(bool forMe) const {
  if (forMe) {
    if (const auto own = mine->shown.find(Id()); own != mine->shown.end()) return own->second;
  }
  const std::string_view said = RoomValueOf(ShownKey, Id());
  return said == "1" || (said != "0" && !block().hidden);
}

bool QueltItem::Left(bool forMe) const {
  if (!block().IsSingle()) return StockLeft() > 0;
  // What this player took of a personal thing counts only for themselves; asked for others, a
  // single one is still there.
  return block().IsPersonal() ? !forMe || !mine->taken.contains(Id()) : Holder().empty();
}

void QueltItem::SetShown(bool shown, bool onlyForMe) {
  if (!onlyForMe) return ItemDesk::Show(Id(), shown);
  // This entry outranks the room's value for this player until ForgetPersonal clears it.
  mine->shown[Id()] = shown;
  Refresh();
}

void QueltItem::TakePersonal() {
  // An endless thing matches neither branch, so taking it changes no numbers. The stock stops at
  // 0.
  if (block().IsSingle())
    mine->taken.insert(Id());
  else if (block().supply == ItemBlock::Stock)
    mine->stock[Id()] = std::max(0, StockLeft() - 1);
  Refresh();
}

void QueltItem::ReturnPersonal() {
  if (block().IsSingle())
    mine->taken.erase(Id());
  else if (block().supply == ItemBlock::Stock)
    mine->stock[Id()] = std::min(block().stock, StockLeft() + 1);
  Refresh();
}

void QueltItem::ForgetPersonal() {
  *mine = {};
  RefreshAll();
}

// ---- how it is taken

bool QueltItem::TakenByTouch() const {
  // An explicit prompt rules touch out even if the definition allows it. The other settings that
  // don't name touch leave it to the definition's carry.touch, which counts as no while the kind
  // isn't known.
  const std::string& how = block().pickup;
  if (how == ItemBlock::PickupPrompt) return false;
  return how == ItemBlock::PickupTouch || how == ItemBlock::PickupBoth || (def_ && def_->carry.touch);
}
bool QueltItem::TakenByPrompt() const {
  // The prompt is what remains unless touch or click is the sole way, so an empty setting gives a
  // prompt as well.
  return block().pickup != ItemBlock::PickupTouch && block().pickup != ItemBlock::PickupClick;
}
bool QueltItem::TakenByClick() const {
  return block().pickup == ItemBlock::PickupClick || block().pickup == ItemBlock::PickupPromptClick;
}
std::string_view QueltItem::UseWith() const {
  if (block().pickup == ItemBlock::PickupClick) return "click";
  return block().pickup == ItemBlock::PickupPromptClick ? "both" : "";
}

// ---- what is seen of it

void QueltItem::Refresh() {
  const auto here = [this](bool forMe) { return Left(forMe) && SetOut(forMe); };
  // While editing, things stay visible even if they are taken or hidden, so that makers can work
  // on them.
  if (EditMode::IsOn() || here(true))
    away_->reset();
  else  // the new one begins before the old one ends, so that nothing shows between them
    *away_ = std::make_unique<Absence>(node(), here(false));
  PlaceLabel();
}

void QueltItem::RefreshAll() {
  for (QueltItem* item : Present()) item->Refresh();
}

void QueltItem::HearRoom(const RoomTable& changed) {
  for (const auto& [key, value] : changed) {
    const std::string_view name = key.text() ? *key.text() : std::string_view();
    if (!name.starts_with(TakenKey) && !name.starts_with(StockKey) && !name.starts_with(ShownKey)) continue;
    // All three prefixes are three characters long, so the size of one cuts the id out of each:
    // "st.abc" gives "abc". A key that isn't text became an empty name and was skipped above.
    if (QueltItem* item = Find(name.substr(TakenKey.size()))) item->Refresh();
  }
}

void QueltItem::PlaceLabel() {
  const bool editing = CreatorMarkers::Shown();
  // The label is made when it is first needed and afterwards only switched on and off, so players
  // who never edit don't get one.
  if (!editing && !label_) return;
  if (!label_) {
    label_ = node().AddChild("ItemTag");
    // The label hangs under the node that is measured below. Counted in the bounds, it would raise
    // its own place with every call.
    label_->Add<EditExcludeFromBounds>();
    label_->Add<QueltTraitsExempt>();
    words_ = CreatorMarkers::Name(*label_, "", {}, LabelSize);
  }
  label_->SetActive(editing);
  if (!editing) return;
  std::string more = " · " + QueltLoc::Get("items.mode." + block().mode + ".short");
  if (!block().IsSingle()) more += " · " + QueltLoc::Get("items.supply." + block().supply + ".short", {block().stock});
  NameWithMore::Say(*words_, Name(), more);
  if (const auto bounds = EditBounds::TryMeasureWorld(node())) {
    const Vector3 middle = bounds->center();
    // Centred over the thing, measured in the world: a top at 1 m puts the label at 1.15 m.
    label_->SetPosition({middle.x, bounds->max.y + LabelAbove, middle.z});
  }
}

void QueltItem::OnShown() {
  QueltItems::TypeChanged->Listen(this, &QueltItem::HearType);
  element().ContentBuilt.Listen(this, &QueltItem::HearBuilt);
  element().onVisibilityChanged.Listen(this, [this](bool) { Refresh(); });
}

void QueltItem::OnHidden() { QueltItems::TypeChanged->Stop(this); }

void QueltItem::OnDestroy() {
  away_->reset();
  if (label_) Destroy(*label_);
  // Others of this kind may have copied their look from this item, so they have to look for
  // another.
  ItemVisuals::LookAgain(block().type);
  (*Changed)();
}

}  // namespace Quelt::Creator
