/*
 * Walks through the studio in two ways. The first case builds a bare stage with a player by hand
 * and takes pictures while the W key is held and let go; the second brings in a whole visitor,
 * steers her from corner to corner by turning the camera, and prints what it measured on the way.
 * Neither compares anything with expected values: the pictures and printed lines are there for
 * people to judge.
 */
#include <cstdio>

#include "app/Start.h"
#include "app/people/arriving/PlayerTemplate.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "content/people/PersonBody.h"
#include "content/spaces/FurnishedSpace.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// What somebody sees who walks through the studio.
PICTURE("walking") {
  Stage stage(StartQuelt);
  Picture::SetSize({1280, 720});
  FurnishedSpace space;
  // Read answers with a text, and anything but an empty one ends the case.
  if (!FurnishedSpace::Read("studio", space).empty()) return;
  Node& home = stage.Add("Space");
  space.Show(home);
  for (const FurnishedSpace::Wall& wall : space.Walls()) {
    home.Add<Collider>([&](Collider& made) { made.SetBox(wall.bounds.center(), wall.bounds.size()); });
  }
  Node& player = stage.Add("Player");
  // The player stays inactive until the template is built, "mine" is set and the camera's node is
  // on, so that all this is in place when it becomes active.
  player.SetActive(false);
  FurnishedSpace::Place begin = space.Places("spawn").front();
  player.SetLocalPosition(begin.position + Up * 0.05f);
  player.SetLocalRotation(Quaternion::Euler({0, begin.heading, 0}));
  BuildPlayer(player);
  PlayerNetworkSetup& setup = *player.Get<PlayerNetworkSetup>();
  setup.mine = true;
  setup.cam->node().SetActive(true);
  player.SetActive(true);
  setup.Wear(PersonBody(PersonModel(PersonLook{})).Stand(player));
  setup.avatarUI->SetActive(false);  // nobody has a name here
  stage.Run(0.5);
  for (int i = 0; i < 6; ++i) {
    stage.Frame();
    Picture::Shoot("walking-" + std::to_string(i + 1) + ".png");
    // The key is let go only in the third round. As each picture comes before its round's
    // movement, the fourth shows the player after that pause, and the fifth the walk after the
    // turn by 60 degrees.
    stage.Hold(Key::W, i != 2);
    if (i == 3) CameraOrbit::Current()->xDeg += 60;
    stage.Run(0.8);
  }
}

// Through every corner of the studio, as a player walks: says what isn't as it should be, and shows each corner.
PICTURE("corners") {
  struct Corner {
    const char* name;
    float x, z;  // of the plan
  };
  // Round the furniture, as anybody would go.
  constexpr Corner Way[] = {
      {"door", -5.0f, 0.3f},    {"pictures", -5.0f, -3.4f}, {"cabinet", -2.8f, -3.4f}, {"stair", -2.2f, -4.0f},
      {"gallery", 3.0f, -3.8f}, {"nook", 5.1f, -3.4f},      {"shelf", 3.3f, -3.5f},    {"railing", 3.2f, -2.5f},
      {"down", 2.6f, -4.0f},    {"foot", -2.2f, -4.0f},     {"sofa", -2.3f, -2.0f},    {"rug", 0.0f, 0.4f},
      {"board", 4.4f, -0.6f},   {"shelves", 3.8f, -2.6f},   {"film", 3.9f, 1.5f},      {"window", 4.6f, 4.1f},
      {"tables", 1.05f, 3.95f}, {"between", 1.0f, 0.9f},    {"way", -2.2f, 0.8f},      {"glass", -2.4f, 2.6f},
      {"out", -2.4f, 5.6f},     {"terrace", -5.6f, 8.0f},   {"parasol", 1.9f, 6.6f},   {"deck", -2.4f, 7.7f},
      {"lawn", -2.4f, 10.5f},   {"house", 8.0f, 9.0f},      {"back", -2.4f, 10.5f},    {"in", -2.4f, 7.5f},
      {"home", -2.4f, 3.0f}};
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  // The condition never comes true, so this simply lets two seconds pass.
  mila.Until([] { return false; }, 2);
  PlayerMovement& player = *PlayerMovement::Instance();
  CameraOrbit& eye = *CameraOrbit::Current();
  Mover& body = *player.node().Get<Mover>();
  const uint32_t walls = Layers::Mask({"Default", "Grabbable"});
  const auto walk = [&](bool on) {
    mila.stage.Hold(Key::W, on);
    if (player.positionJoystick) player.positionJoystick->Vertical = on ? 1.0f : 0.0f;  // phones have no keys
  };
  walk(true);
  for (const Corner& corner : Way) {
    // The plan's x is mirrored in the world: "door" at -5 lies at 5. The printed line turns it
    // back.
    Vector3 goal{-corner.x, 0, corner.z};
    int inside = 0, flying = 0, still = 0;
    float rises = 0, turned = 0;
    // A corner is given up after 1200 frames, or after 60 still ones in a row; a single frame of
    // progress starts that count again.
    for (int frame = 0; frame < 1200 && still < 60; ++frame) {
      Vector3 before = player.node().position(), way = goal - before;
      way.y = 0;
      // Height is left out, so a corner counts as reached within 25 cm on the plan, on whichever
      // floor.
      if (way.Length() < 0.25f) break;
      float heading = std::atan2(way.x, way.z) * ToDegrees, by = WrapDegrees(heading - eye.xDeg);
      // W walks where the camera looks, so steering means turning the camera. At 3 degrees a frame
      // at most, a right-angled turn takes about 30 frames.
      eye.xDeg += std::clamp(by, -3.0f, 3.0f);
      turned = std::abs(by);
      mila.stage.Frame();
      Vector3 now = player.node().position(), step = now - before;
      rises = std::max(rises, std::abs(step.y));
      flying += !body.onGround();
      inside += Physics::Touches(eye.node().position(), 0.04f, {walls, Physics::Filter::Pass});
      step.y = 0;
      // Standing still counts only once the player nearly faces the goal and moves less than 4 mm
      // in a frame, as slow progress during a sharp turn is no obstacle.
      still = turned < 5 && step.Length() < 0.004f ? still + 1 : 0;
    }
    Vector3 at = player.node().position();
    // The joined strings live until the end of this whole statement, so their c_str() may be
    // passed here, but not kept in a variable beforehand.
    std::printf("  %-9s at %5.2f %5.2f %5.2f%s%s%s, steps of up to %.1f cm\n", corner.name, -at.x, at.y, at.z,
                still >= 60 ? " STUCK" : "",
                inside ? (" camera in a wall for " + std::to_string(inside) + " frames").c_str() : "",
                flying ? (" in the air for " + std::to_string(flying) + " frames").c_str() : "", rises * 100);
    Picture::Shoot(std::string("corner-") + corner.name + ".png");
  }
  walk(false);
  mila.stage.Run(0.5);
  // Both start beyond any real height, so the first frame sets them. After the key is let go and
  // half a second has passed, the spread over 120 frames is what the body moves up and down at
  // rest.
  float low = 1e9f, high = -1e9f;
  for (int i = 0; i < 120; ++i) {
    mila.stage.Frame();
    low = std::min(low, player.node().position().y);
    high = std::max(high, player.node().position().y);
  }
  std::printf("  trembles by %.2f mm\n", (high - low) * 1000);
  mila.GoHome();
}
