/*
 * Hands out copies of a piece while the piece itself stays in place. On a flat screen the prompt
 * leads through TakeOne to Carry; a headset's hand comes through GivesInstead to HandOver. Both
 * set making_ before they start and share MakeOne, so only one copy is under way at a time. They
 * clear it after the wait, unless the component has ended by then.
 */
#include "app/classroom/props/QueltPropDispenser.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/SittingBtn.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/space/carrying/HeadsetGrab.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "engine/scene/Waits.h"

void QueltPropDispenser::Adopt(ObjectGrabCopy& piece) {
  if (!piece.node().Get<QueltPropDispenser>())
    piece.node().Add<QueltPropDispenser>([&](QueltPropDispenser& made) { made.kit_ = piece; });
}

void QueltPropDispenser::OnStart() {
  if (DeviceManager::IsHeadset()) return;
  Node& spot = node().AddChild("KitPromptSpot");
  Bounds area;
  // The prompt floats 0.2 above the top of what is drawn; without bounds the spot isn't moved.
  if (Quelt::UI::QueltParts::DrawnBounds(&node(), area))
    spot.SetPosition(area.center() + Up * (area.size().y / 2 + 0.2f));
  node().Add<QueltInteractable>([&](QueltInteractable& use) {
    use.SetPrompt("interact.take", "add");
    use.distance = PressReach;
    use.anchor = spot;
    use.height = 0;
    use.available = {this, [this](bool& may) { may = Offered(); }};
    use.Interacted.Listen(this, &QueltPropDispenser::TakeOne);
  });
}

bool QueltPropDispenser::Offered() const {
  return !making_ && kit_ && QueltFlatGrab::Instance && !QueltFlatGrab::Held() && !QueltSceneProp::Carried &&
         Multiplayer::InRoom() && !EditMode::IsOn() && !(SittingBtn::Instance && SittingBtn::Instance->isSitting());
}

void QueltPropDispenser::TakeOne() {
  // Tests and sets in one step, so a second press during the wait starts nothing. The other
  // conditions are checked in Offered, not here.
  if (!std::exchange(making_, true)) Carry().Forget();
}

Task<Ref<RuntimeMadeObject>> QueltPropDispenser::MakeOne(Vector3 at) {
  Ref<RuntimeMadeObject> copy;
  try {
    // A failure is caught here so that the callers go on and clear making_; otherwise no further
    // copy could be taken.
    copy = co_await kit_->SpawnCopy(at, node().rotation());
  } catch (const std::exception& error) {
    Log::Warning(std::string("[QueltPropDispenser] No copy: ") + error.what());
  }
  if (!copy && !Ended()) Quelt::UI::QueltToasts::ShowKey("assets.actionFailed", Quelt::UI::ToastKind::Warning);
  co_return copy;
}

Task<> QueltPropDispenser::Carry() {
  const Ref<RuntimeMadeObject> copy = co_await MakeOne(node().position() + Up * 0.05f);
  co_await NextFrame();
  // After a wait the component may be gone, so its members are touched only after this check.
  if (Ended()) co_return;
  making_ = false;
  if (copy && QueltFlatGrab::Instance) QueltFlatGrab::Instance->Carry(*copy);
}

bool QueltPropDispenser::GivesInstead(Hand hand) {
  if (!std::exchange(making_, true)) HandOver(hand).Forget();
  return true;
}

Task<> QueltPropDispenser::HandOver(Hand hand) {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const Node* from = rig ? rig->HandOf(hand) : nullptr;
  // The hand's place is read before the wait. The rig is looked up anew afterwards, as it may have
  // changed meanwhile.
  const Ref<RuntimeMadeObject> copy = co_await MakeOne(from ? from->position() : node().position());
  if (Ended()) co_return;
  making_ = false;
  auto* hands = copy && QueltXRRig::Current ? QueltXRRig::Current->node().Get<HeadsetGrab>() : nullptr;
  if (hands) hands->Give(hand, *copy);
}
