/*
 * Lets a player look closely at a thing, on a screen in a view and in a headset as a copy in the
 * hand. The prompt or click and the notices of scripts lead to Begin, a hand's grip leads to Grip,
 * and both ask CanLook first, so one look is open at a time. When a look has really begun, Told
 * informs the listeners and the session's record.
 */
#include "app/activity/inspect/QueltInspect.h"

#include "app/activity/controls/QueltControl.h"
#include "app/activity/inspect/QueltInspectCopy.h"
#include "app/activity/inspect/QueltInspectView.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/panels/ObjectKind.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/pointing/QueltHandTouch.h"
#include "app/space/elements/ElementReach.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/nodes/ApiObjectGrabbable.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

// Nobody wants a close look that opens twenty seconds late: these notices don't wait for whose line is down.
void QueltInspect::Boot() {
  // The names given to ByScript are those under which the blocks are registered, so they change
  // together. An id that is not found here is passed over.
  Net::OnNotice(
      OpenNotice,
      [](RoomPlayer*, const std::string& id) {
        if (QueltInspect* thing = Find(id)) thing->Begin();
      },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"inspect_open"}); });
  Net::OnNotice(
      CloseNotice, [](RoomPlayer*, const std::string&) { CloseHere(); },
      [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"inspect_close"}); });
}

std::string QueltInspect::Title() const { return Info() ? Info()->Title() : NameOf(element()); }

// ---- whether one may

bool QueltInspect::OpensByPress() const {
  // A control or an item that uses the prompt leaves only the click for looking. With open at
  // "prompt", an item used by prompt gives true; one used by click gives false, as its prompt is
  // free.
  const bool byPrompt = element().Props().useWith != QueltInteractable::UseClick;
  return block().open == InspectBlock::Press || (byPrompt && (node().Get<QueltControl>() || node().Get<QueltItem>()));
}

bool QueltInspect::RealGrab() const {
  const auto* grab = node().Get<ApiObjectGrabbable>();
  return grab && grab->MayCarry();
}

bool QueltInspect::CanLook() const {
  return !EditMode::IsOn() && !QueltInspectView::IsOpen() && !QueltInspectCopy::Active();
}

void QueltInspect::Available(bool& may) {
  constexpr float Anywhere = 1000;
  const bool press = OpensByPress();
  // In a headset a look by click, or at a thing that is carried itself, is not offered here.
  may = CanLook() && !(DeviceManager::IsHeadset() && (press || RealGrab())) &&
        (!press || ElementReach::MayPress(element()));
  if (!may) return;
  // For a click MayPress has already judged the reach, so the distance is set too large to matter.
  use_->distance = press ? Anywhere : ElementReach::Of(element());
  // Placed anew each time, as the thing can move or change its size.
  spot_->SetPosition(ElementReach::Top(node()) + Up * 0.25f);
}

// ---- its life

void QueltInspect::OnCreate() { (*ListChanged)(); }

void QueltInspect::OnStart() {
  const Action<Bounds&> seen{this, [this](Bounds& area) { area = ElementReach::Seen(node()); }};
  // Made before use_, which takes it as its anchor.
  spot_ = node().AddChild("InspectPromptSpot");
  use_ = node().Add<QueltInteractable>([&](QueltInteractable& made) {
    made.promptKey = "inspect.prompt";
    made.icon = "zoom_in";
    made.anchor = spot_;
    made.height = 0;
    made.targetArea = seen;
    made.available = {this, &QueltInspect::Available};
    made.useWithOf = {this, [this](std::string& word) {
                        word = OpensByPress() ? QueltInteractable::UseClick : QueltInteractable::UsePrompt;
                      }};
    made.Interacted.Listen(this, &QueltInspect::Begin);
  });
  touch_ = node().Add<QueltHandTouch>([&](QueltHandTouch& touch) {
    touch.area = seen;
    touch.available = {this, [this](bool& may) {
                         // What is carried itself, or is an item, gives no copy to a gripping
                         // hand.
                         may =
                             CanLook() && !RealGrab() && !node().Get<QueltItem>() && ElementReach::MayPress(element());
                       }};
    touch.Gripped.Listen(this, &QueltInspect::Grip);
  });
}

void QueltInspect::OnDestroy() {
  if (QueltInspectView::Showing() == this) QueltInspectView::Close(true);
  QueltInspectCopy::LetGoOf(*this);
  // These were added to the node, which can outlive this feature, so they are taken away by hand.
  if (use_) Destroy(*use_);
  if (touch_) Destroy(*touch_);
  if (spot_) Destroy(*spot_);
  (*ListChanged)();
}

// ---- looking

void QueltInspect::Begin() {
  if (!CanLook()) return;
  // Told follows only if a view or a copy really came. In a headset a thing that is carried itself
  // gives none.
  if (DeviceManager::IsHeadset() ? !RealGrab() && QueltInspectCopy::Offer(*this, false)
                                 : QueltInspectView::Show(*this, false))
    Told();
}

void QueltInspect::Grip(bool leftHand) {
  if (CanLook() && QueltInspectCopy::TakeInHand(*this, leftHand)) Told();
}

void QueltInspect::Try() {
  // Not CanLook, which would refuse while the space is edited, just when a maker tries this.
  if (QueltInspectView::IsOpen() || QueltInspectCopy::Active()) return;
  if (DeviceManager::IsHeadset())
    QueltInspectCopy::Offer(*this, true);
  else
    QueltInspectView::Show(*this, true);
}

void QueltInspect::Told() {
  // A listener may remove the thing, so its id is read only if it is still there.
  const Ref<QueltInspect> here(this);
  (*Inspected)(*this);
  if (here) QueltSessions::Record({.sys = "objects", .type = "inspect.look", .ref = Id()});
}

// ---- for others

void QueltInspect::OpenFor(const std::vector<RoomPlayer*>& people) {
  if (!Net::Online()) return Begin();
  const std::string id = Id();
  Net::Notice(OpenNotice, id, people);
}

void QueltInspect::CloseFor(const std::vector<RoomPlayer*>& people) {
  if (!Net::Online()) return CloseHere();
  // No id goes along, because closing ends whichever look is open.
  Net::Notice(CloseNotice, std::string(), people);
}

void QueltInspect::CloseHere() {
  // Both are ended, so the caller need not know which kind is open.
  QueltInspectView::Close();
  QueltInspectCopy::SendBack();
}

}  // namespace Quelt::Creator
