#include "app/activity/items/ItemLooks.h"

#include "app/activity/items/ItemVisuals.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/moving/QueltInput.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/carrying/OnPalm.h"
#include "base/AlongGround.h"
#include "engine/animation/Animator.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr float WidestOnFloor = 1.2f, WidestHeld = 0.45f;  // metres

struct Held {
  std::string type;
  Ref<Node> look;
};
PerRun<std::map<int, Held>> held;  // by actor

Vector3 Facing(const Node* of) { return of ? HeadingOf(of->rotation()) : Forward; }

void Show(int actor, RoomPlayer* player, std::string_view type) {
  Held& now = (*held)[actor];
  // The same type is left alone as long as its node lives. If the node was destroyed elsewhere,
  // the Ref is empty and a new one is made.
  if (now.type == type && (now.look || type.empty())) return;
  if (now.look) Destroy(*now.look);
  now = {std::string(type), nullptr};
  // Erasing ends the life of the entry that now refers to, so nothing may follow it.
  if (type.empty()) return void(held->erase(actor));
  Node& look = ItemVisuals::Make(type, WidestHeld);
  look.name = "HeldItem_" + std::to_string(actor);
  auto& hold = look.Add<QueltItemHold>();
  hold.player = player;
  hold.type = type;
  now.look = look;
}

void ShowMine() {
  const ItemUnit* mine = QueltBag::Hand();
  Show(QueltItemRoom::MyActor(), Net::Me(), mine ? std::string_view(mine->type) : "");
}

void HearPlayer(RoomPlayer* player, const RoomTable& changed) {
  // My own changes are skipped, as they reach Show through the bag.
  if (player && player != Net::Me() && changed.Find(QueltBag::HoldKey))
    Show(player->actor, player, Net::Info(player, QueltBag::HoldKey));
}

void HearArrived(RoomPlayer& player) {
  if (&player != Net::Me()) Show(player.actor, &player, Net::Info(&player, QueltBag::HoldKey));
}

void HearInRoom(bool in) {
  // Entering and leaving both begin with an empty map, so no look from before stays behind. On
  // entering, the looks are built again from what each player's info says, and mine from the bag.
  for (const auto& [actor, one] : std::exchange(held.Get(), {})) {
    if (one.look) Destroy(*one.look);
  }
  if (!in) return;
  for (RoomPlayer* player : Net::Everyone()) HearArrived(*player);
  ShowMine();
}

}  // namespace

void ItemLooks::Lay(WorldItem& lying) {
  Node& look = ItemVisuals::Make(lying.unit.type, WidestOnFloor, nullptr, true);
  look.name = "LyingItem_" + lying.uid;
  look.SetPosition(lying.at);
  look.SetRotation(Quaternion::Around(Up, lying.yaw));
  // The node and the WorldItem know each other: the node for whoever points at it, the item so
  // that its look can be found.
  look.Add<QueltLyingItem>().item = lying;
  lying.look = look;
}

Node* ItemLooks::HeldBy(int actor) {
  const auto known = held->find(actor);
  // Null both for somebody with empty hands and for a look that has been destroyed.
  return known == held->end() ? nullptr : known->second.look.Get();
}

void ItemLooks::Boot() {
  QueltBag::Changed->Listen(Action<>(&ShowMine));
  Net::PlayerChanged->Listen(Action<RoomPlayer*, const RoomTable&>(&HearPlayer));
  Net::PlayerArrived->Listen(Action<RoomPlayer&>(&HearArrived));
  Net::PlayerLeft->Listen(Action<RoomPlayer&>([](RoomPlayer& player) { Show(player.actor, nullptr, ""); }));
  Net::InRoomChanged->Listen(Action<bool>(&HearInRoom));
}

void QueltItemHold::OnLateFrame() {
  constexpr float HandAhead = 0.08f, HandBelow = 0.05f;  // metres; of a controller
  constexpr float WidestHands = 0.15f;                   // each from the middle
  const bool mine = !player || player == Net::Me();
  const QueltItems::Typed def = QueltItems::Known(type);
  const bool both = def && def->hands == 2;
  // Without a tracked hand, and for everybody else, the avatar's place decides instead.
  if (const Node* hand = mine ? QueltHandGrips::Hand(leftHand) : nullptr) {
    const Node* other = both ? QueltHandGrips::Hand(!leftHand) : nullptr;
    // A thing for two hands hangs midway between them. If the other hand isn't tracked, it stays
    // with the first.
    const Vector3 palm = other ? Lerp(hand->position(), other->position(), 0.5f) : hand->position();
    node().SetPosition(palm + hand->forward() * HandAhead - Up * HandBelow);
    // Only the turn around the vertical is taken over, so the thing stays upright when the hand
    // tilts.
    node().SetRotation(Quaternion::Around(Up, hand->rotation().ToEuler().y));
    return FillHands(both);
  }
  const PlayerNetworkSetup* avatar = AvatarOf(mine ? Net::Me() : player.Get());
  if (!avatar) return;
  HideWith(*avatar);
  const Vector3 facing = Facing(avatar->model() ? avatar->model() : &avatar->node());
  const Vector3 right = Cross(Up, facing);
  // One hand carries at the side, two carry in front of the middle.
  const Vector3 place =
      avatar->node().position() + Up * OnPalm::Height + facing * OnPalm::Ahead + right * (both ? 0 : OnPalm::Aside);
  node().SetPosition(place);
  node().SetRotation(Quaternion::Looking(facing));
  const auto* body = avatar->node().Get<Animator>();
  if (!body || !body->IsHuman()) return;
  // The hands go to the edges of the thing, but no further than 0.15 from its middle: a half width
  // of 0.2 gives 0.15, so they are 0.3 apart.
  const float apart = both ? std::min(ItemVisuals::HalfWidth(type, WidestHeld), WidestHands) : 0;
  OnPalm::Carry(*body, false, place + right * apart, facing);
  if (both) OnPalm::Carry(*body, true, place - right * apart, facing);
}

// Somebody who stands before the view isn't seen, and what they carry would float there alone. Through one's own eyes,
// one sees what one holds.
void QueltItemHold::HideWith(const PlayerNetworkSetup& holder) {
  const bool mine = !player || player == Net::Me();
  if (mine) OwnBodyFade::Carry(holder.node(), node());
  const auto* body = holder.model() ? holder.model()->Below<Renderer>() : nullptr;
  const bool unseen = mine ? OwnBodyFade::Fades(holder.node()) : body && body->hiddenByOthers();
  // Whether hidden_ is empty tells the present state, so this goes on only when it changes.
  // Clearing the list lets the parts be seen again; filling it hides them.
  if (unseen != hidden_->empty()) return;
  hidden_->clear();
  if (!unseen) return;
  for (Renderer* part : node().AllBelow<Renderer>()) hidden_->emplace_back(*part);
}

// A full hand takes nothing else, and no menu opens on it when they turn the item over.
void QueltItemHold::FillHands(bool both) {
  QueltXRRig* rig = QueltXRRig::Current.Get();
  if (!rig) return;
  const Hand full = leftHand ? Hand::Left : Hand::Right, other = leftHand ? Hand::Right : Hand::Left;
  rig->SetHolds(full, &node());
  // The other hand is freed only if it held this same thing, as after a change from two hands to
  // one. What else it holds stays marked.
  if (both || rig->Holds(other) == &node()) rig->SetHolds(other, both ? &node() : nullptr);
}

std::optional<QueltItemHold::Spot> QueltItemHold::PlaceAhead(float distance) {
  constexpr float Above = 1.5f, Deepest = 2.5f;  // metres
  const std::optional<Vector3> feet = MyFeet();
  if (!feet) return std::nullopt;
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  // The look in the hand counts only while that hand is tracked. Otherwise the place is measured
  // from the feet, distance ahead, and sought downwards from 1.5 above them.
  const Node* inHand = QueltHandGrips::Hand(leftHand) ? ItemLooks::HeldBy(QueltItemRoom::MyActor()) : nullptr;
  const Vector3 facing = Facing(inHand ? inHand : me && me->model() ? me->model() : QueltViewer::Eye());
  const Vector3 from = inHand ? inHand->position() : *feet + facing * distance + Up * Above;
  const Vector3 ground = CreatorEdit::Floor(from, 0);
  // A result equal to the start counts as no ground found. Then, or where the ground is more than
  // 2.5 below the feet, the height of the feet is used: with feet at 10, ground at 7 gives 10, and
  // ground at 8 stays 8. So nothing is put down where its owner can't reach it.
  const bool isDeep = ground == from || ground.y < feet->y - Deepest;
  return Spot{isDeep ? Vector3{from.x, feet->y, from.z} : ground, Quaternion::Looking(facing).ToEuler().y};
}

}  // namespace Quelt::Creator
