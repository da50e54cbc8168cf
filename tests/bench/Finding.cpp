/*
 * Times two tools in a hall of a thousand things: opening the list of objects, and aiming a ghost
 * that is dragged over them. Hall sets up the camera, the floor and the things, and each measure
 * builds a new one. Both check that the tool really shows or hits something, so an idle one can't
 * pass as quick.
 */
#include "app/Start.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/toolbox/ObjectsLister.h"
#include "app/making/toolbox/QueltSpawnGhost.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/device/Texture.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Screen.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

namespace {

// A thousand things on the floor before the camera.
struct Hall {
  Stage stage{StartQuelt};
  Hall() {
    EditMode::editors->Add([] { return true; });
    Node& eye = stage.Add("Eye");
    eye.tag = "MainCamera";
    eye.SetLocalPose({0, 3, -4}, Quaternion::Euler({20, 0, 0}), One);
    eye.Add<Camera>();
    stage.Add("Floor").Add<Collider>().SetBox(Up * -0.5f, {100, 1, 100});
    for (int i = 0; i < 1000; ++i) {
      // 7919 and 1000 share no factor, so each number from 0 to 999 comes up once but out of
      // order: 0, 919, 838 and so on.
      Node& node = stage.Add("Thing " + std::to_string(i * 7919 % 1000));
      node.SetLocalPosition({static_cast<float>(i % 40) - 20, 0.3f, static_cast<float>(i / 40)});
      node.Add<NetView>();
      node.Add<RuntimeMadeObject>();
      node.Add<Collider>().SetBox({}, One * 0.6f);
      node.Add<MeshRenderer>([](MeshRenderer& shown) {
        shown.SetMesh(Mesh::Box());
        shown.SetMaterial(Make<Material>(Shader::Lit()));
      });
    }
    stage.Run(0.5);
  }
};

}  // namespace

// From the click on its button until the list of a thousand things is drawn.
MEASURE("objects.list", "ms") {
  Hall hall;
  // Opened once outside the clock, so the cost of the very first opening isn't measured. In each
  // run the first toggle then closes the list and the timed one opens it.
  ObjectsLister::Toggle();
  hall.stage.Run(0.5);
  double best = 1e9;
  for (int run = 0; run < 5; ++run) {
    ObjectsLister::Toggle();
    hall.stage.Run(0.3);
    best = std::min(best, Quickest(1, [&] {
                      ObjectsLister::Toggle();
                      hall.stage.Frame();
                    }));
    const Node& rows = hall.stage.Find("ObjectsLister/Card/List/Viewport/Content");
    Expect(!rows.children().empty() && rows.children()[0]->name == "Thing 0", "The list is empty");
  }
  return best * 1000;
}

// What a ghost adds to a frame in which it is dragged over them.
MEASURE("ghost.frame", "ms") {
  Hall hall;
  QueltSpawnGhost& ghost = QueltSpawnGhost::Make({.name = "Cube", .builtinIndex = 0}, nullptr);
  const Vector2 middle = Screen::Size() / 2;
  ghost.Aim(middle);
  // Over the floor the ghost has a spot to find. Without one, the timed aims would measure
  // something else.
  Expect(ghost.Spot().onFloor.has_value(), "The ghost stands on nothing");
  return Quickest(5,
                  [&] {
                    // The aim wanders from 150 left of the middle to 147 right of it. Only Aim is
                    // timed here, without a stage frame.
                    for (int i = 0; i < 100; ++i) ghost.Aim(middle + Vector2{static_cast<float>(i * 3 - 150), -50});
                  }) /
         100 * 1000;
}
