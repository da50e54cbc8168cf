/*
 * Places a counter and six dice in the studio, gives each its value by code, and takes one picture
 * through a camera of its own. Things are placed asynchronously, so each is waited for before its
 * parts are used.
 */
#include "app/activity/counters/CounterVariable.h"
#include "app/activity/counters/DiceRoller.h"
#include "app/blocks/language/values/VariablesManager.h"
#include "app/lab/devices/LabDice.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

// A counter with a number, and dice that show each of theirs.
PICTURE("counters") {
  Visitor mila;
  Picture::SetSize({960, 540});
  if (!mila.EnterStudio()) return;
  const auto put = [&](const char* what, float x) {
    // Turned by 60 degrees for each unit to the side: the first die, at -0.35, by -21, the last,
    // at 0.35, by 21.
    auto made = PrefabPhotonSpawnManager::Place(what, what, {{x, 0, 0}, Quaternion::Around(Up, x * 60), One});
    mila.Until([&] { return made.Done(); });
    return made.Result();
  };
  // Added first, so that the counter has something to link to.
  SceneVariablesManager::Instance().AddVariable("score", VariableType::Int, "128");
  put("CounterVariable", 0)
      ->node()
      .Get<CounterVariable>()
      ->LinkToVariable("score", std::string(SceneVariablesManager::ReservedPageId));
  for (int face = 1; face <= 6; ++face) {
    Ref<RuntimeMadeObject> die = put("Dice", 0.14f * static_cast<float>(face) - 0.49f);
    // Brought forward, out of the row of the counter and nearer to the camera.
    die->node().SetPosition(die->node().position() - Forward * 0.25f);
    if (auto* lab = die->node().Get<Quelt::Interactables::LabDice>()) DestroyNow(*lab);  // it would turn it back
    die->node().Get<DiceRoller>()->Show(face);
  }
  mila.stage.Add("Eye").Add<Camera>([](Camera& camera) {
    camera.depth = 10;
    camera.near = 0.05f;
    camera.fieldOfView = 40;
    camera.node().SetLocalPose({0, 0.55f, -1.4f}, Quaternion::Around(Right, 16), One);
  });
  // The condition is false throughout, so this simply lets two seconds pass.
  mila.Until([] { return false; }, 2);
  Picture::Shoot("counters.png");
}
