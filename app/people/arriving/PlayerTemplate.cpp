/*
 * Puts together the node of a person in a room, the same for who plays here and for the others.
 * BuildPlayer adds the body first, then camera and voice through the two helpers, and then the
 * components that are handed references to these parts. So the order matters: the name board needs
 * the voice, and PlayerNetworkSetup needs camera, board and voice.
 */
#include "app/people/arriving/PlayerTemplate.h"

#include "app/interface/sound/QueltAudio.h"
#include "app/network/VoiceView.h"
#include "app/people/arriving/QueltFallRescue.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PCPlayerUiManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/SqueezePast.h"
#include "app/people/players/NameBoard.h"
#include "app/people/players/PlayerPose.h"
#include "app/people/voice/PlayerAudioRangeChanger.h"
#include "content/motions/BodyPlans.h"
#include "engine/animation/Animator.h"
#include "engine/scene/Layers.h"

namespace {

constexpr float Height = 1.75f, Radius = 0.28f;  // metres
constexpr float LookHeight = 0.38f;              // metres; of what the camera circles, until an avatar says better

// Gives one camera two orbits, one from behind the person and one from their own eyes. The first
// circles the "PlayerLook" node.
Camera& AddCamera(Node& player) {
  Node& look = player.AddChild("PlayerLook");
  look.SetLocalPosition(Up * LookHeight);
  Node& node = player.AddHiddenChild("Camera");
  node.tag = "MainCamera";
  Camera& camera = node.Add<Camera>([](Camera& made) {
    made.fieldOfView = 55;
    made.near = 0.08f;
    made.far = 400;
  });
  node.Add<SoundListener>();
  node.Add<CameraOrbit>([&](CameraOrbit& orbit) {
    orbit.target = look;
    orbit.targetHeight = 1.17f;
    // The whole person stands in the lower half of the picture: what they walk towards is seen over their head.
    orbit.overHead = 0.45f;
    orbit.aside = 1.4f;
    orbit.distance = 5;
    orbit.maxDistance = 6.8f;
    orbit.lens = 42;
    orbit.minDistance = 0.1f;
    orbit.yMinLimit = -60;
    orbit.initRotX = 0.0f;
    orbit.initRotY = 10.0f;
    // The "Player" layer is not in the mask, so a person's own body doesn't count as an obstacle
    // for the camera.
    orbit.collisionLayers = Layers::Mask({"Default"});
  });
  // With one's own eyes, which are below the top of the head and before its middle.
  CameraOrbit& eyes = node.Add<CameraOrbit>([](CameraOrbit& orbit) {
    orbit.targetHeight = -0.2f;
    // All three distances are the same, which leaves no room to zoom.
    orbit.distance = orbit.minDistance = orbit.maxDistance = -0.1f;
    orbit.collisionLayers = Layers::Mask({"Default"});
  });
  // Starts switched off, else both orbits would move the same camera.
  eyes.SetEnabled(false);
  return camera;
}

VoiceView& AddVoice(Node& player) {
  Node& mouth = player.AddChild("Voice");
  // At nine tenths of the height: 1.75 * 0.9 puts the voice 1.575 metres above the player's node.
  mouth.SetLocalPosition(Up * Height * 0.9f);
  SoundSource& source = mouth.Add<SoundSource>([](SoundSource& made) {
    made.spatial = 1;
    made.rollOff = SoundSource::RollOff::Linear;
    made.minDistance = 2;
    // Starts with the reach for people nearby, taken from PlayerAudioRangeChanger so that the two
    // agree.
    made.maxDistance = PlayerAudioRangeChanger::Nearby;
    made.priority = 0;
    made.playOnStart = true;
  });
  mouth.Add<Quelt::UI::QueltAudioSourceBus>([](auto& bus) { bus.bus = Quelt::UI::QueltAudioBus::Voice; });
  // The VoiceView sits on the player itself, while the sound comes from the child at mouth height.
  return player.Add<VoiceView>([&](VoiceView& voice) { voice.source = source; });
}

}  // namespace

void BuildPlayer(Node& player) {
  player.name = "Player";
  player.layer = static_cast<uint8_t>(Layers::Number("Player"));
  // The middle lies at 1.75 / 2 + 0.02 = 0.895 metres, which leaves the lower end 2 centimetres
  // above the node's origin.
  player.Add<Mover>([](Mover& mover) { mover.SetShape(Up * (Height / 2 + 0.02f), Radius, Height); });
  player.Add<Animator>([](Animator& animator) { animator.SetPlan(BodyPlans::Player()); });
  // Off from the start, as the camera brings a listener of its own that is on.
  player.Add<SoundListener>().SetEnabled(false);
  Camera& camera = AddCamera(player);
  VoiceView& voice = AddVoice(player);
  Node& board = player.AddHiddenChild("AvatarUI");
  NameBoard plate = NameBoard::Build(board, voice);
  player.Add<NetView>();
  // The references stay good because camera, board and voice belong to this same player.
  player.Add<PlayerNetworkSetup>([&](PlayerNetworkSetup& setup) {
    setup.cam = camera;
    setup.avatarUI = board;
    setup.PlayerName_Text = plate.name;
    setup.LoggedInTick = plate.administrator;
    setup.avatarAudioSource = voice.source;
  });
  player.Add<CameraManager>();
  player.Add<PlayerPose>();
  player.Add<PlayerMovement>([&](PlayerMovement& movement) {
    movement.mainCamera = camera;
    movement.walkSpeed = 1.6f;
    movement.runSpeed = 4;
    movement.jumpHeight = 0.6f;
    movement.groundedOffset = 0.1f;
    movement.groundRadius = 0.25f;
    // What one can stand on. "Player" is missing here too, so the body does not take itself for
    // ground.
    movement.groundMask = Layers::Mask({"Default", "Grabbable"});
  });
  player.Add<SqueezePast>();
  player.Add<QueltFallRescue>();
  player.AddChild("Controls").Add<PCPlayerUiManager>([](PCPlayerUiManager& controls) {
    controls.zoomValueIncreament = 0.3f;
  });
}
