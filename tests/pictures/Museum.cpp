/*
 * Goes through the museum in the order in which things happen there: the bowling lane, the cut of
 * the ribbon, the laser, the garden. Later shots depend on what earlier steps have set off, so the
 * order matters. The exhibits are shot apart from this, on a bare stage with just the furnished
 * space and a camera. Both mirror the x of their places before they use them.
 */
#include "app/worlds/museum/Museum.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/worlds/museum/BowlingBall.h"
#include "app/worlds/museum/CutManager.h"
#include "app/worlds/museum/LaserActivator.h"
#include "app/worlds/museum/PinsManager.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/render/Camera.h"
#include "engine/render/Quality.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/engine/HiddenDisplay.h"

// The museum, as somebody sees it who tries everything.
PICTURE("museum") {
  // Declared before the visitor, so it is destroyed after her.
  const HiddenDisplay display;
  Visitor mila;
  Picture::OnDevice(false);
  if (!mila.EnterReadyMade("Museum") || !mila.Appear() || !mila.Until([] { return Museum::Instance.Get(); })) return;
  const auto wait = [&](double seconds) { mila.Run(seconds); };
  // From a place of the plan, towards another.
  const auto save = [&](const std::string& name, Vector3 from, Vector3 to, double seconds, float down = 6,
                        float behind = 2) {
    // For the hall, (-7.4, 0, 1) towards (0, 0, -0.5), she stands at x 7.4 and z 1 and looks along
    // (-7.4, 0, -1.5): x is mirrored, z is kept.
    const Vector3 way{from.x - to.x, 0, to.z - from.z};  // the plan's axes are the other way round
    PlayerMovement::Stand({-from.x, 0.05f, from.z}, Quaternion::Looking(way).ToEuler().y);
    wait(0.2);
    CameraManager::Instance->show3rdCamera();  // whoever was close to a thing has looked through their own eyes
    if (CameraOrbit* camera = CameraOrbit::Current()) {
      camera->yDeg = down;
      camera->SetDesiredDistance(behind);
    }
    // Gives the camera time to take the angle and the distance just asked for; the shot follows at
    // once.
    wait(seconds);
    Picture::Shoot("museum-" + name + ".png");
  };
  save("hall", {-7.4f, 0, 1}, {0, 0, -0.5f}, 3, 4, 0);
  save("score", {-5.2f, 0, -2.4f}, {-6.4f, 0, -5.2f}, 1, -4);
  auto& lane = *Museum::Instance->node().Below<PinsManager>();
  save("ball", {-6.4f, 0, -4.1f}, {6, 0, -4.25f}, 1, 14, 3.3f);
  lane.Ball().Prop().TakeInFront();
  wait(1);
  Picture::Shoot("museum-held.png");
  lane.Ball().Prop().Pressed();
  // Comes right after the press and waits only 0.2 and 0.1 seconds, to catch the ball on its way.
  save("roll", {4.9f, 0, -2.9f}, {6.9f, 0, -4.25f}, 0.1, 20, 0);
  // Ends as soon as two pins are down, or after 6 seconds; the shot is taken either way.
  mila.Until([&] { return lane.Fallen() > 1; }, 6);
  Picture::Shoot("museum-strike.png");
  save("pins", {4.9f, 0, -2.9f}, {6.9f, 0, -4.25f}, 2, 20, 0);
  save("marks", {-5.2f, 0, -2.4f}, {-6.4f, 0, -5.2f}, 4, -4, 0);
  save("ribbon", {0.6f, 0, 1.2f}, {0, 0, 5}, 1, 10, 0);
  CutManager::Instance->OnCut();
  // Taken about 0.35, 0.7 and 1.05 seconds after the cut.
  for (const char* name : {"cut-1", "cut-2", "cut-3"}) {
    wait(0.35);
    Picture::Shoot("museum-" + std::string(name) + ".png");
  }
  wait(6);
  Picture::Shoot("museum-open.png");
  for (Node* root : Scenes::Active().roots()) {
    if (auto* laser = root->Below<LaserActivator>()) laser->Toggle();
  }
  save("laser", {6.6f, 0, 1.5f}, {7.9f, 0, 1.5f}, 1, 32, 0);
  save("block", {7.1f, 0, 2.2f}, {7.9f, 0, 1.9f}, 1, 42, 0);
  save("garden", {0.4f, -0.36f, 9.5f}, {-2, 0, 14}, 1);
  save("arch", {-3.4f, -0.36f, 12.3f}, {-5.6f, 0, 12}, 1);
}

// What the labels of the museum show, as assets/pictures/museum.
PICTURE("exhibits") {
  const struct {
    const char* name;
    Vector3 eye, target;
    float angle;
  } exhibits[] = {{"rocket", {-0.75f, 1.5f, 0.95f}, {-1.24f, 1.3f, -0.95f}, 48},
                  {"globe", {2.1f, 1.6f, 0.6f}, {1.5f, 1.12f, -1}, 44},
                  {"crystals", {-2.5f, 1.4f, 2}, {-2.9f, 1.16f, 1.15f}, 40},
                  {"jar", {2.5f, 1.4f, 1.9f}, {2.9f, 1.2f, 1.05f}, 52},
                  {"hills", {0.1f, 2.55f, -3.1f}, {0.1f, 2.55f, -5.28f}, 45},
                  {"town", {3.1f, 2.55f, -3.1f}, {3.1f, 2.55f, -5.28f}, 45}};
  Stage stage;
  Quality::Set("Desktop High");
  Screen::Set({960, 720});
  FurnishedSpace space;
  // An answer that is not empty ends the picture before anything is shown or shot.
  if (!FurnishedSpace::Read("museum", space).empty()) return;
  space.Show(stage.Add("Space"));
  Camera& camera = stage.Add("Camera").Add<Camera>();
  for (const auto& exhibit : exhibits) {
    // Eye and direction are mirrored alike: the rocket's eye at x -0.75 becomes 0.75, and its
    // target moves with it.
    const Vector3 turned{-1, 1, 1};
    camera.fieldOfView = exhibit.angle;
    camera.node().SetLocalPose(exhibit.eye * turned, Quaternion::Looking((exhibit.target - exhibit.eye) * turned), One);
    stage.Frame();
    Picture::Shoot(std::string("exhibit-") + exhibit.name + ".png");
  }
}
