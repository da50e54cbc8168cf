/*
 * Stages an object whose download is still under way, with its placeholder and a notice at 4.3 of
 * 11 million, and shoots it in the studio through a camera added for this picture.
 */
#include "app/interface/notices/QueltFetchNotice.h"
#include "app/space/elements/QueltSpawnPlaceholder.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// Something that is on its way stands beside the table.
PICTURE("placeholder") {
  Visitor mila;
  Picture::SetSize({960, 640});
  if (!mila.EnterStudio()) return;
  Node& thing = mila.stage.Add("Thing");
  // The tag moves from the room's camera to Eye, so that the two never carry it together.
  if (Camera* own = Camera::Main()) own->node().tag = "";
  Camera& eye = mila.stage.Add("Eye").Add<Camera>([](Camera& camera) { camera.depth = 10; });
  eye.node().tag = "MainCamera";
  eye.node().SetLocalPose({0, 1.5f, -1.5f}, Quaternion::Euler({12, 0, 0}), One);
  // Hangs 0.9 below the eye's height of 1.5, so at 0.6.
  thing.SetLocalPosition(eye.node().position() + Forward * 2.2f - Up * 0.9f);
  QueltSpawnPlaceholder::Show(thing);
  Quelt::UI::QueltFetchNotice::Begin(thing.id(), "Telescope");
  Quelt::UI::QueltFetchNotice::Report(thing.id(), 4'300'000, 11'000'000);
  mila.stage.Run(0.5);
  Picture::Shoot("placeholder.png");
}
