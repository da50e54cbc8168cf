/*
 * Ties the local player's body in the room to the headset's rig. Bind switches the flat controls
 * off at once, but the rig is taken over only in Take, either right away or when the hall between
 * rooms calls back. From then on each late frame copies the rig's place and yaw onto the body,
 * unless something else has moved the body: then the rig goes there first. OnDestroy hands the rig
 * back for use outside a room.
 */
#include "app/people/headset/QueltLocalRig.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/headset/BetweenRooms.h"
#include "app/people/headset/QueltRigSync.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/headset/Viewing.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "engine/physics/Mover.h"
#include "engine/scene/Layers.h"
#include "engine/sound/SoundSource.h"

QueltLocalRig* QueltLocalRig::AttachIfHeadset(PlayerNetworkSetup& player) {
  if (!player.mine || !DeviceManager::IsHeadset()) return nullptr;
  QueltXRSession* session = QueltXRSession::Instance.Get();
  if (!session || !session->Rig()) {
    Log::Warning("[QueltLocalRig] Headset device but no XR session rig; the player stays on flat controls.");
    return nullptr;
  }
  auto& made = player.node().Need<QueltLocalRig>();
  made.Bind(player, *session->Rig());
  return &made;
}

void QueltLocalRig::Bind(PlayerNetworkSetup& player, QueltXRRig& rig) {
  SwitchOffScreenControls(player);
  ViewThrough(rig.Head());
  // The hall may call back later, when the player or the rig has ended, so the callbacks hold Refs
  // and check them.
  const Ref<QueltLocalRig> self(this);
  const Ref<QueltXRRig> wearer(rig);
  const auto enter = [self, wearer] {
    if (self && wearer) self->Take(*wearer);
  };
  BetweenRooms* hall = BetweenRooms::Here.Get();
  // Without a hall, or if it does not take the wearer in, they enter here and now.
  if (!hall || !hall->Enter([self] { return static_cast<bool>(self); }, enter)) enter();
}

void QueltLocalRig::Take(QueltXRRig& rig) {
  rig_ = rig;
  if (Mover* body = rig.Body()) {
    // The rig's body stands in the same place as the player's, so it has to ignore the player's
    // colliders, by layer and one by one, or the two would push each other.
    body->SetExcludedLayers(Layers::Mask({"Player", "LocalAvatarBody"}));
    for (Collider* own : node().AllBelow<Collider>()) body->Ignore(*own);
  }
  if (auto* sync = node().Get<QueltRigSync>()) sync->SetSource(rig);
  rig.ShowControllerModels(false);
  rig.SetInRoom(true);
  rig.PutAt(node().position(), node().rotation().ToEuler().y);
  // This is the first mark to compare with, or OnLateFrame could take the starting place for a
  // move by somebody else.
  written_ = node().position();
}

void QueltLocalRig::SwitchOffScreenControls(PlayerNetworkSetup& player) {
  if (auto* legs = node().Get<PlayerMovement>()) legs->SetEnabled(false);
  if (player.cam) player.cam->node().SetActive(false);
  for (SoundListener* ears : node().AllBelow<SoundListener>()) ears->SetEnabled(false);
  if (Node* stick = node().Find("JoystickCanvas")) stick->SetActive(false);
  if (auto* mode = node().Get<QueltZoomCameraMode>()) mode->SetEnabled(false);
  // One's own name hangs before one's own eyes.
  if (player.avatarUI) player.avatarUI->SetLayers(static_cast<uint8_t>(Layers::Number("LocalAvatarHead")));
  if (auto* body = node().Get<Mover>()) body->SetEnabled(false);
}

void QueltLocalRig::OnLateFrame() {
  if (!rig_) return;
  if (auto* body = node().Get<Mover>(); body && body->enabled()) body->SetEnabled(false);
  // A body found 5 cm from where it was last written was moved by other code, and the rig follows;
  // 1 cm is simply overwritten. This must come before Stands is read, or the move would be undone.
  if (Distance(node().position(), written_) > ExternalMoveMetres)
    rig_->PutAt(node().position(), node().rotation().ToEuler().y);
  node().SetPosition(rig_->Stands());
  node().SetRotation(Quaternion::Euler({0, rig_->Yaw(), 0}));
  written_ = node().position();
}

void QueltLocalRig::OnDestroy() {
  // Only Take sets rig_, so a player who never got past the hall has nothing to undo.
  if (!rig_) return;
  if (Mover* body = rig_->Body()) body->SetExcludedLayers(0);
  rig_->ShowControllerModels(true);
  rig_->SetInRoom(false);
}
