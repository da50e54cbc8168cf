#include "app/Start.h"
#include "app/people/players/PlayerTemplate.h"
#include "app/space/room/CameraOrbit.h"
#include "app/space/room/PlayerMovement.h"
#include "engine/interface/Screen.h"
#include "engine/people/PersonBody.h"
#include "engine/physics/Collider.h"
#include "engine/spaces/FurnishedSpace.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

// What somebody sees who walks through the studio.
PICTURE("walking") {
  Stage stage(StartQuelt);
  Screen::Set({1280, 720});
  FurnishedSpace space;
  if (!FurnishedSpace::Read("studio", space).empty()) return;
  Node& home = stage.Add("Space");
  space.Show(home);
  for (const FurnishedSpace::Wall& wall : space.Walls()) {
    home.Add<Collider>([&](Collider& made) { made.SetBox(wall.bounds.center(), wall.bounds.size()); });
  }
  Node& player = stage.Add("Player");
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
  stage.Run(0.5);
  for (int i = 0; i < 6; ++i) {
    stage.Frame();
    Frames::Picture().SavePng(Picture::Path("walking-" + std::to_string(i + 1) + ".png"));
    stage.Hold(Key::W, i != 2);
    if (i == 3) CameraOrbit::Current()->xDeg += 60;
    stage.Run(0.8);
  }
}
