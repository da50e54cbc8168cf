#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Workers.h"
#include "engine/interface/Screen.h"
#include "engine/render/Camera.h"
#include "engine/render/Device.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// Everything that the first run's space holds beside its building, one after the other.
PICTURE("elements") {
  Visitor mila;
  Screen::Set({960, 640});
  Device::SetScreenSize(960, 640);
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  Camera& eye = mila.stage.Add("Eye").Add<Camera>([](Camera& camera) {
    camera.depth = 10;
    camera.near = 0.05f;
  });
  for (RuntimeMadeObject* element : std::vector(RuntimeMadeObject::All.Get())) {
    Vector3 there = element->node().position(), from = there + (Vector3{0, 1.6f, 0} - there).Unit() * 1.8f;
    from.y = std::max(there.y, 0.3f) + 0.4f;
    eye.node().SetLocalPose(from, Quaternion::Looking(there - from), One);
    for (int i = 0; i < 40; ++i) Workers::Finish(), mila.stage.Frame();
    Frames::Picture().SavePng(Picture::Path("elements-" + element->objectApiID + ".png"));
  }
}
