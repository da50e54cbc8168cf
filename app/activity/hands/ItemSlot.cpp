/*
 * Draws one square of the bag or the hand and handles clicks and drags on it. A slot holds only an
 * index and looks up its item in QueltBag when needed, so it follows the bag. A drag makes a ghost
 * picture, which also serves as the sign that a drag is under way. Dropped on another slot, the
 * item is handled by that slot's OnDrop; let go over the room, it is put down by OnDragEnd.
 */
#include "app/activity/hands/ItemSlot.h"

#include "app/activity/hands/QueltItemInput.h"
#include "app/activity/items/ItemFrame.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/interface/canvas/Group.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace Quelt::Creator {

using UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

namespace {

void BagIsFull() { PlayNotice::ShowKey("items.bag.full", ToastKind::Warning); }
void Click() { QueltUISound::Play(QueltUICue::Click); }

// The label takes no pointer hits, so clicks and drags on the words still reach the slot.
Label& Corner(Node& slot, std::string_view words, Align align, ColorRole colour, const Label::Margins& inset) {
  Label& label = CreatorUI::Words(slot, words, TextRole::Caption, colour);
  CreatorUI::Loose(label);
  label.SetAlign(UI::Across(align), UI::Down(align));
  label.pointerTarget = false;
  label.box().Fill(inset.left, inset.bottom, inset.right, inset.top);
  return label;
}

}  // namespace

// Returns the slot so that the caller can set what a press does.
ItemSlot& ItemSlot::Make(Node& parent, std::string name, int index, const Look& look) {
  Box& card = CreatorUI::Card(parent, std::move(name), ColorRole::SurfaceSunken, 12, 0, 0);
  UI::QueltUIFactory::Size(card, look.size, look.size, 0, 0);
  auto& slot = card.node().Add<ItemSlot>();
  slot.index = index;
  if (look.marked) ShowChosen(card);
  if (look.unit) {
    constexpr float Inset = 6, KeyInset = 14;
    const float beside = look.key.empty() ? Inset : KeyInset;  // the key stands in the upper left corner
    Box& art = UI::QueltUIFactory::Rect(card, "Art");
    CreatorUI::Loose(art);
    art.Fill(beside, Inset, Inset, beside);
    // The icon takes 55 % of the slot: 55 in one of 100.
    ItemFrame::Fill(art, look.unit->Def(), look.size * 0.55f);
    if (look.count > 1)
      Corner(card, std::to_string(look.count), Align::LowerRight, ColorRole::TextPrimary, {4, 3, 6, 3});
    card.node().Add<UI::QueltTooltipTarget>().SetText(look.unit->Name());
  }
  if (!look.key.empty()) Corner(card, look.key, Align::UpperLeft, ColorRole::TextMuted, {6, 4, 4, 3});
  return slot;
}

// The pointer leads into the bag itself, so use it at once and don't keep it over a change. An
// index outside the bag gives null.
const ItemUnit* ItemSlot::Unit() const {
  if (index == Hand) return QueltBag::Hand();
  const auto& slots = QueltBag::Contents();
  return index >= 0 && index < static_cast<int>(slots.size()) ? &slots[static_cast<size_t>(index)].back() : nullptr;
}

// Checks both items first so that the player hears the real reason. A unit whose kind isn't known
// is not held back by these checks.
bool ItemSlot::TakeOut(int slot) {
  const auto& slots = QueltBag::Contents();
  if (slot < 0 || slot >= static_cast<int>(slots.size())) return false;
  const auto def = slots[static_cast<size_t>(slot)].back().Def();
  if (def && !def->carry.hand) {
    PlayNotice::ShowKey("items.bag.staysInBag");
    return false;
  }
  const ItemUnit* held = QueltBag::Hand();  // it would go into the bag
  const auto heldDef = held ? held->Def() : nullptr;
  // The two change places, so an item that may not go into a bag blocks the exchange.
  if (heldDef && !heldDef->carry.bag) {
    PlayNotice::ShowKey("items.bag.notThis");
    return false;
  }
  // What still fails here is told as a full bag, since the held item needs a place there.
  const bool out = QueltBag::TakeOut(slot, true).has_value();
  if (out)
    Click();
  else
    BagIsFull();
  return out;
}

void ItemSlot::OnPointerClick(PointerEvent&) { pressed(); }

// ---- dragging

void ItemSlot::OnDragBegin(PointerEvent& event) {
  // Only the left button drags. An empty slot leaves ghost_ unset, and the other drag handlers
  // then do nothing.
  constexpr float Size = 64, IconSize = 40;
  const ItemUnit* unit = event.button == PointerEvent::Left ? Unit() : nullptr;
  Canvas* canvas = node().Above<Canvas>();
  if (!unit || !canvas) return;
  Image& ghost = UI::QueltUIFactory::Panel(canvas->Root(), "ItemDragGhost", ColorRole::SurfaceRaised, 14);
  CreatorUI::Loose(ghost);
  ghost.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetSize({Size, Size});
  auto& group = ghost.node().Add<Group>();
  group.SetAlpha(0.9f);
  // Otherwise the ghost would lie under the pointer itself and hide the slot it is dropped on.
  group.SetBlocksHits(false);
  ItemFrame::Fill(ghost, unit->Def(), IconSize);
  ghost_ = ghost.node();
  // Places the ghost at the pointer at once; it would otherwise start in the middle of the canvas.
  OnDrag(event);
  Click();
}

void ItemSlot::OnDrag(PointerEvent& event) {
  if (!ghost_) return;
  auto& box = *ghost_->Get<Box>();
  if (const auto at = event.PointOn(*ghost_->parent()->Get<Box>())) ghost_->SetLocalPosition({at->x, at->y, 0});
  // Keeps the ghost last among its siblings, also when something was added during the drag.
  box.node().SetIndex(static_cast<int>(ghost_->parent()->children().size()) - 1);
}

void ItemSlot::OnDragEnd(PointerEvent& event) {
  if (!ghost_) return;
  Destroy(*std::exchange(ghost_, nullptr));
  if (!event.dragged) return;  // nobody has let go: the bag has closed
  // A slot that it was dropped on has it by now. Beside the interface, or on the veil of a window, lies the room.
  const Node* over = event.over();
  // Over any other part of the interface nothing happens and the item stays where it was. A canvas
  // of the World kind counts as part of the room.
  if (!over || over->name == "Scrim" || !over->Above<Canvas>() ||
      over->Above<Canvas>()->Root().kind() == Canvas::Kind::World)
    PutDown(event.position);
}

// The ghost hangs on the canvas, not on this slot, so it would stay behind if the slot went away
// in the middle of a drag.
void ItemSlot::OnDisable() {
  if (ghost_) Destroy(*std::exchange(ghost_, nullptr));
}

void ItemSlot::OnDrop(PointerEvent& event) {
  const ItemSlot* from = event.dragged ? event.dragged->Get<ItemSlot>() : nullptr;
  // Without a ghost there was no real drag, and a slot dropped on itself changes nothing.
  if (!from || !from->ghost_ || from->index == index) return;
  // From the hand, the item goes into the bag wherever it is dropped, not into this very slot.
  // Between bag slots it is moved, except onto the bag as a whole, which has no place of its own.
  if (from->index == Hand) {
    if (QueltBag::Hand()) QueltItemInput::PutInBag();
  } else if (index == Hand) {
    TakeOut(from->index);
  } else if (index != WholeBag && QueltBag::Move(from->index, index)) {
    Click();
  }
}

void ItemSlot::PutDown(Vector2 pixel) const {
  // The calls below work on what is in the hand, so an item from the bag is taken out first. If
  // that is refused, nothing is put down.
  if (index != Hand && !TakeOut(index)) return;
  const Node* under = QueltInteractable::Under(pixel);
  QueltDropSpot* spot = under ? QueltDropSpot::InReach(under) : nullptr;
  // A spot in reach isn't enough: the pointer must be on the spot or on something belonging to it.
  if (spot && under->IsBelow(spot->node())) return spot->PutHand();
  if (const auto floor = Floor(pixel))
    QueltItemRoom::PutDownHandAt(*floor);
  else
    QueltItemRoom::PutDownHand();
}

// A point on the floor where the item can lie: level enough, and within reach.
std::optional<Vector3> ItemSlot::Floor(Vector2 pixel) {
  constexpr float Farthest = 30, Level = 0.6f, HighestAside = 2;  // metres, but Level is a cosine
  const Camera* camera = QueltViewer::Camera();
  const std::optional<Vector3> feet = MyFeet();
  Physics::Hit hit;
  // The ray passes through triggers. A slope is level enough up to about 53 degrees, whose cosine
  // is 0.6, and a point on a player's avatar is refused.
  if (!camera || !feet || !Physics::Cast(camera->Through(pixel), hit, Farthest, {.triggers = Physics::Filter::Pass}) ||
      hit.normal.y < Level || hit.collider->node().Above<PlayerNetworkSetup>())
    return std::nullopt;
  const Vector3 way = hit.point - *feet;
  // Distance along the ground and height are judged apart: a ledge 1.5 metres up can do, one 2.5
  // metres up can't.
  if (std::hypot(way.x, way.z) > Reach || std::abs(way.y) > HighestAside) return std::nullopt;
  return hit.point;
}

}  // namespace Quelt::Creator
