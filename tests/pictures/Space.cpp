#include <cstdio>

#include "engine/interface/Screen.h"
#include "engine/render/Camera.h"
#include "engine/spaces/FurnishedSpace.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/engine/Stage.h"

PICTURE("space") {
  Stage stage;
  Screen::Set({1920, 1080});
  FurnishedSpace space;
  std::string wrong = FurnishedSpace::Read("studio", space);
  if (!wrong.empty()) {
    std::printf("%s\n", wrong.c_str());
    return;
  }
  Node& home = stage.Add("Space");
  space.Show(home);
  Camera& camera = stage.Add("Camera").Add<Camera>();
  for (const char* name : {"title", "sofa", "terrace", "above", "table", "back", "gallery", "garden"}) {
    FurnishedSpace::View view = space.GetView(name);
    camera.node().SetLocalPosition(view.eye);
    camera.node().SetLocalRotation(Quaternion::Looking(view.target - view.eye));
    camera.fieldOfView = view.angle;
    for (Node* group : home.children()) {
      group->SetActive(std::find(view.without.begin(), view.without.end(), group->name) == view.without.end());
    }
    stage.Frame();
    Frames::Picture().SavePng(Picture::Path(std::string("space-") + name + ".png"));
  }
}
