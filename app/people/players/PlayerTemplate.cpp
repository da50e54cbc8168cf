/*
 * Puts together a person on one node: shape, animation, camera, name board, network identity and
 * control, each with its settings. Parts that others need are built first, so the camera and the
 * board exist before the network setup and the movement take them by reference. The sizes at the
 * top feed both the shape that moves and the height at which the camera aims.
 */
#include "app/people/players/PlayerTemplate.h"

#include "app/people/players/NameBoard.h"
#include "app/people/players/PlayerPose.h"
#include "app/space/room/CameraOrbit.h"
#include "app/space/room/InteractionsManager.h"
#include "app/space/room/PCPlayerUiManager.h"
#include "app/space/room/PlayerMovement.h"
#include "engine/animation/Animator.h"
#include "engine/animation/BodyPlans.h"
#include "engine/scene/Layers.h"

namespace {

constexpr float Height = 1.75f, Radius = 0.28f, EyeHeight = 1.55f;

Camera& AddCamera(Node& player) {
  Node& node = player.AddHiddenChild("Camera");
  node.tag = "MainCamera";
  Camera& camera = node.Add<Camera>([](Camera& made) {
    made.fieldOfView = 55;
    made.near = 0.08f;
    made.far = 400;
  });
  node.Add<CameraOrbit>([&](CameraOrbit& orbit) {
    orbit.target = player;
    orbit.targetHeight = EyeHeight;
    orbit.overHead = 0.4f;
    orbit.distance = 2.6f;
    orbit.maxDistance = 5;
    orbit.minDistance = 0.1f;
    orbit.yMinLimit = -60;
    orbit.initRotX = 0.0f;
    orbit.initRotY = 12.0f;
    // The ground mask in BuildPlayer also holds Grabbable; here it is left out.
    orbit.collisionLayers = Layers::Mask({"Default"});
  });
  return camera;
}

}  // namespace

void BuildPlayer(Node& player) {
  player.name = "Player";
  player.layer = static_cast<uint8_t>(Layers::Number("Player"));
  // The middle of the shape lies at 1.75 / 2 + 0.02 = 0.895 m, so its lower end stays 2 cm above
  // the node's origin at the feet.
  player.Add<Mover>([](Mover& mover) { mover.SetShape(Up * (Height / 2 + 0.02f), Radius, Height); });
  player.Add<Animator>([](Animator& animator) { animator.SetPlan(BodyPlans::Player()); });
  Camera& camera = AddCamera(player);
  Node& board = player.AddChild("Name");
  Label& name = NameBoard::Build(board);
  player.Add<NetView>();
  player.Add<PlayerNetworkSetup>([&](PlayerNetworkSetup& setup) {
    setup.cam = camera;
    setup.avatarUI = board;
    setup.PlayerName_Text = name;
  });
  player.Add<PlayerPose>();
  player.Add<PlayerMovement>([&](PlayerMovement& movement) {
    movement.mainCamera = camera;
    movement.walkSpeed = 1.6f;
    movement.runSpeed = 4;
    movement.jumpHeight = 0.6f;
    movement.groundedOffset = 0.1f;
    movement.groundRadius = 0.25f;
    movement.groundMask = Layers::Mask({"Default", "Grabbable"});
  });
  player.Add<InteractionsManager>();
  player.AddChild("Controls").Add<PCPlayerUiManager>([](PCPlayerUiManager& controls) { controls.zoomValueIncreament = 0.3f; });
}
