/*
 * Three pictures put lab objects before a camera or a visitor and shoot them once they have
 * settled. Each brings its own visitor, sets the picture's size before entering, and returns
 * without a picture if the way in fails. The first two place objects themselves and wait for them,
 * then change settings or build a page from their ids. The third goes into a scene that exists
 * already and only needs its objects to be present.
 */
#include "app/blocks/pages/PageManager.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/classroom/boards/WhiteboardWriter.h"
#include "app/lab/devices/LabDice.h"
#include "app/lab/devices/LabWhiteboard.h"
#include "app/lab/studio/LabSceneWindow.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;

// A bench with dice of all kinds and a score, a chair, and a board with squares.
PICTURE("lab-devices") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  // Waits until the placed thing is made, then a moment more, so that callers can change it at
  // once. If its node has no LabObject, the first one present is returned instead: only use the
  // result for things that have one.
  const auto put = [&](const char* what, Vector3 at, float heading = 0) -> LabObject& {
    auto made = PrefabPhotonSpawnManager::Place(what, what, {at, Quaternion::Around(Up, heading), One});
    mila.Until([&] { return made.Done(); });
    mila.Run(0.2);
    auto* lab = made.Result()->node().Get<LabObject>();
    return lab ? *lab : *LabObject::Present()[0];
  };
  constexpr float Top = 0.9f;
  put("Interactables/General/Stations/LabBench", {0, 0, 0});
  int place = 0;
  // The dice stand 0.17 apart: the first at x = -0.55, the sixth at -0.55 + 5 * 0.17 = 0.30, which
  // leaves room for the score at 0.42.
  for (const char* sides : {"4", "6", "8", "10", "12", "20"}) {
    LabObject& die = put("Dice", {-0.55f + 0.17f * static_cast<float>(place++), Top, -0.12f}, 20);
    die.SetSetup("sides", sides);
    // The new number of sides gets time to take effect before the throw.
    mila.Run(0.3);
    die.node().Get<LabDice>()->RollByHand();
  }
  LabObject& score = put("CounterVariable", {0.42f, Top, 0.12f}, 8);
  score.SetSetup("display", "score");
  score.SetSetup("start", 42);
  put("SittingChair", {-1.3f, 0, -0.3f}, 130);
  LabObject& board = put("Object 2", {0.3f, 0, 1.1f});
  board.SetSetup("background", "grid");
  mila.Run(0.3);
  Quelt::Whiteboard::WhiteboardWriter pen;
  pen.Begin(*board.node().Get<LabWhiteboard>()->board(), {44, 122, 110, 255}, 420, false);
  // One full wave of 41 points, from x = 0.15 to 0.85 around y = 0.5. At i = 10, for example, at
  // is 0.25 and the point is (0.325, 0.8).
  for (int i = 0; i <= 40; ++i) {
    const float at = static_cast<float>(i) / 40;
    pen.Add({0.15f + 0.7f * at, 0.5f + 0.3f * std::sin(at * 2 * Pi)});
  }
  pen.Lift();
  // Each view gets a camera of its own, which becomes the main one and is switched off after its
  // picture, so that it doesn't draw over the next view.
  const auto look = [&](const char* file, Vector3 from, float down, float turn) {
    Node& eye = mila.stage.Add("Eye");
    PlayerMovement::Instance()->mainCamera = eye.Add<Camera>([&](Camera& camera) {
      camera.depth = 10;
      camera.near = 0.05f;
      camera.fieldOfView = 50;
      camera.node().SetLocalPose(from, Quaternion::Euler({down, turn, 0}), One);
    });
    mila.Run(2);
    Picture::Shoot(file);
    eye.SetActive(false);
  };
  Stand(mila, {4, -0.36f, 25}, 0);  // out of reach: prompts stand where the player's own eyes look for them
  look("lab-devices.png", {-0.3f, 1.75f, -2.5f}, 14, 6);
  look("lab-dice.png", {-0.1f, 1.35f, -0.75f}, 32, 0);
}

// What makers of a lab see: its rules, and its blocks.
PICTURE("lab-making") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio()) return;
  // In the order of placing: ids[0] is the counter, ids[1] the dice. The blocks below name their
  // objects by these.
  std::vector<std::string> ids;
  for (const char* what : {"CounterVariable", "Dice"}) {
    auto made = PrefabPhotonSpawnManager::Place(what, what, {{0, 0, 1}, {}, One});
    mila.Until([&] { return made.Done(); });
    ids.push_back(made.Result()->objectApiID);
  }
  mila.Run(0.5);
  LabSceneWindow::Open();
  mila.Run(1);
  Picture::Save(mila.stage, "lab-scene");
  mila.stage.Click("common.done");
  // Pages come some time after the click. The instance is tested first, as it may still be null.
  mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); });
  UnifiedPageDocument page;
  page.PageId = page.PageName = Picture::InFrench() ? "Lancers" : "Throws";
  page.Roots = {Script(
      "trigger_lab_dice_rolled", {{"dice", ids[1]}},
      {Block("lab_counter_add", {{"n", 1}, {"counter", ids[0]}}),
       Block("lab_set", {{"setting", "dice.sides"}, {"object", ids[1]}, {"value", "20"}}),
       Block("lab_wear", {{"puton", "Put on"}, {"wear", "goggles"}, {"audience", "User who triggered event"}})})};
  page.Roots[0].X = 86;
  page.Roots[0].Y = -72;
  PageManager::Instance->Take(page);
  CommandsManager::Toggle();
  // The page is looked up by its id, so it must have been taken in before.
  PageManager::Instance->SwitchToPage(*PageManager::Instance->GetPage(page.PageId));
  mila.Run(0.5);
  Picture::Press(mila, "Category (Laboratory)");
  mila.Run(0.3);
  Box& laboratory = *mila.stage.Find("Category (Laboratory)").Get<Box>();
  laboratory.node().Above<ScrollView>()->Show(laboratory, 300);  // with some of its blocks
  mila.Run(0.5);
  Picture::Shoot("lab-blocks.png");
}

// The bench of the first laboratory at which one throws dice.
PICTURE("lab-chance") {
  Visitor mila;
  Picture::SetSize({1280, 720});
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  // Both have to succeed: the arrival, and more than 20 lab objects within the limit of 30.
  if (!mila.Arrive() || !mila.Until([] { return LabObject::Present().size() > 20; }, 30)) return;
  mila.Run(1);
  Stand(mila, {1.75f, 0, -0.35f}, 205);
  if (CameraOrbit* orbit = CameraOrbit::Current()) orbit->yDeg = 30;
  mila.Run(2);
  Picture::Save(mila.stage, "lab-chance");
}
