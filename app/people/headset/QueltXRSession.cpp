/*
 * Sets up what the wearer of a headset needs once and adapts it to scenes as they load. Boot leads
 * through Ensure to OnCreate, which makes the rig first, because the view, the rays, the virtual
 * screen and the keyboard take its head and hands. OnSceneLoaded then turns off foreign cameras
 * and ears, and OnFrame keeps the plain floor in step with whether the rig is in a room.
 */
#include "app/people/headset/QueltXRSession.h"

#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltEventSystem.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/people/headset/BetweenRooms.h"
#include "app/people/headset/KeysOfHands.h"
#include "app/people/headset/QueltVirtualKeyboard.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "app/people/headset/Viewing.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/device/Device.h"
#include "engine/headset/Headset.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Renderer.h"
#include "engine/sound/SoundSource.h"

namespace {

// The model of a hand between rooms.
void AddControllerModel(Node& hand) {
  Node& model = hand.AddChild("Model");
  const Own<Material> dark = Material::Of("Standard/Lit");
  const auto part = [&](const Own<Mesh>& mesh, Vector3 place, Vector3 size, Color color) {
    Node& piece = model.AddChild("Part");
    piece.SetLocalPose(place, Quaternion::Euler({60, 0, 0}), size);
    auto& look = piece.Add<MeshRenderer>();
    look.SetMesh(mesh);
    look.SetMaterial(dark);
    // The colour lies over the shared material, so the two pieces can differ without a second one.
    Overrides tint;
    tint.Set("_BaseColor", color);
    look.SetOverrides(tint);
  };
  part(Mesh::Capsule(), {0, -0.03f, -0.05f}, {0.035f, 0.05f, 0.035f}, Color::Hex(0x2A323C));
  part(Mesh::Sphere(), {0, 0.005f, -0.01f}, {0.055f, 0.03f, 0.055f}, Color::Hex(0x3B4653));
}

Node& MakeFloor() {
  Node& floor = Scenes::Kept().Add("PlainFloor");
  auto& look = floor.Add<MeshRenderer>();
  look.SetMesh(Mesh::Ground());
  look.SetMaterial(Material::Of("Standard/Lit"));
  Overrides tint;
  tint.Set("_BaseColor", Quelt::UI::QueltTheme::Hex("#1B2530"));
  look.SetOverrides(tint);
  return floor;
}

}  // namespace

void QueltXRSession::Boot() {
  if (DeviceManager::IsHeadset()) Ensure();
}

QueltXRSession* QueltXRSession::Ensure() {
  // OnCreate fills Instance while the component is being added, so it is read again below.
  if (!Instance.Get()) Scenes::Kept().Add("QueltXRSession").Add<QueltXRSession>();
  return Instance.Get();
}

void QueltXRSession::OnCreate() {
  // A second session takes its whole node with it, which was made for nothing else.
  if (Instance.Get()) return Destroy(node());
  Instance = this;
  QueltGraphicsTier::Refresh();
  Headset::SetFoveation(0.5f, true);
  Node* rig = Templates::Make(RigResource);
  // Instance is set by now, so a later Ensure doesn't try again. Rig() and Screen() then stay
  // null, and no scene is listened to.
  if (!rig) return Log::Error("[QueltXRSession] The headset rig (Resources/QUELT/VR/QueltXRRig) is missing.");
  Scenes::Keep(*rig);
  rig->name = "QueltXRRig";
  rig->SetActive(true);
  rig_ = rig->Add<QueltXRRig>();
  // The template must bring a head and both hands: they are used without a check from here on.
  for (Hand hand : {Hand::Left, Hand::Right}) AddControllerModel(*rig_->HandOf(hand));
  Camera& head = *rig_->Head();
  head.background = Quelt::UI::QueltTheme::Hex("#10171F");
  head.fieldOfView = 72;  // in a window; eyes have their own
  head.node().Add<SoundListener>();
  ViewThrough(&head);
  RayModule& rays = Quelt::UI::QueltEventSystem::UseModule<RayModule>();
  rays.hands[0] = Ref<Node>(rig_->LeftHand());
  rays.hands[1] = Ref<Node>(rig_->RightHand());
  WorldPointer::SetActive(false);
  screen_ = QueltVirtualScreen::Create(head.node());
  QueltVirtualKeyboard::Create(*screen_, head.node());
  QueltXRPointerBridge::Attach(*rig_);
  PersistentLoadingCamera::SuppressCamera = true;
  if (auto* cover = PersistentLoadingCamera::Instance.Get(); cover && cover->loadingCamera)
    cover->loadingCamera->SetEnabled(false);
  floor_ = MakeFloor();
  if (DeviceManager::Instance.Get() && DeviceManager::Instance->IsSimulatedHeadset && Device::Window())
    KeysOfHands::Show();
  // Whoever listens finds the head, the hands, the screen and the floor in place.
  Made.Get()(*rig_);
  Scenes::loaded().Listen(this, &QueltXRSession::OnSceneLoaded);
  // The scene that is active now was loaded before anybody listened, so it gets the same treatment
  // by hand.
  OnSceneLoaded(Scenes::Active(), SceneMode::Alone);
}

void QueltXRSession::OnSceneLoaded(Scene& scene, SceneMode) {
  if (!rig_) return;
  SeeAndHearAlone(scene);
  // The rig lives among what is kept, next to cameras and ears that outlast a scene. Hence both
  // are searched, and what is below the rig is spared.
  SeeAndHearAlone(Scenes::Kept());
  ViewThrough(rig_->Head());
  // With a player there, or between rooms, the rig stays where it is. Otherwise it goes back to
  // the origin, looking along 0 degrees.
  if (!PlayerNetworkSetup::Instance.Get() && !BetweenRooms::AreThere()) {
    rig_->SetInRoom(false);
    rig_->PutAt({}, 0);
  }
  // This comes after PutAt, which may have moved the head that the screen was made for.
  if (screen_) screen_->Recenter();
}

void QueltXRSession::SeeAndHearAlone(Scene& scene) {
  for (Camera* camera : scene.top().AllBelow<Camera>()) {
    // A camera that draws into a target of its own doesn't compete for the view and stays on.
    if (!camera->target() && !camera->node().IsBelow(rig_->node())) camera->SetEnabled(false);
  }
  for (SoundListener* ears : scene.top().AllBelow<SoundListener>(false)) {
    if (!ears->node().IsBelow(rig_->node())) ears->SetEnabled(false);
  }
}

void QueltXRSession::OnFrame() {
  // Without a rig there is no floor either, so this check also guards rig_.
  if (floor_) floor_->SetActive(!rig_->InRoom());
}

void QueltXRSession::Recentre() {
  Headset::Recentre();
  if (Instance.Get() && Instance->Screen()) Instance->Screen()->Recenter();
}
