// The rules of a whole lab, as its makers set them.
#include "app/interface/widgets/QueltButton.h"
#include "app/lab/studio/LabSceneWindow.h"
#include "tests/app/lab/LabDevicesTest.h"

using namespace Quelt::Interactables;
using Quelt::UI::QueltButton;

namespace {

// Presses the buttons of the window for a lab's rules and checks the settings and snapshots that
// result. Press lets the room catch up after each click, so the next line reads what was really
// kept.
struct SceneWindowTest : LabDevicesTest {
  void Press(const char* name) {
    stage.Find(name).Get<QueltButton>()->Press();
    CatchUp();
  }
};

TEST_F(SceneWindowTest, EachChangeCountsAtOnceAndLeavesTheOthers) {
  Open();
  LabSceneWindow::Open();
  stage.Run(0.5);
  EXPECT_TRUE(LabScene::Settings().substances.empty()) << "all are offered";
  // An empty list stands for all substances, so switching one off has to write out all the others.
  // The second press adds water again, which makes one more, and must start from the current
  // settings or it would undo the change to the goggles.
  Press("Sub_water");
  const std::vector<std::string> offered = LabScene::Settings().substances;
  EXPECT_GT(offered.size(), 3);
  EXPECT_EQ(std::ranges::count(offered, "water"), 0);
  // Somebody else changes another rule meanwhile.
  LabSceneSettings theirs = LabScene::Settings();
  theirs.goggles = false;
  LabScene::Save(theirs);
  CatchUp();
  Press("Sub_water");
  EXPECT_EQ(LabScene::Settings().substances.size(), offered.size() + 1);
  EXPECT_FALSE(LabScene::Settings().goggles);
}

TEST_F(SceneWindowTest, TheLabIsKeptUnderNames) {
  Open();
  LabObject& counter = Lab(Put("CounterVariable"));
  counter.SetState("n", 5);
  LabSceneWindow::Open();
  const auto listed = [&](size_t snapshots) {
    // Each snapshot has two buttons, Restore and Delete.
    return Until([&] { return stage.Find("Snaps").AllBelow<QueltButton>().size() == 2 * snapshots; });
  };
  Press("lab.snap.save");
  ASSERT_TRUE(listed(1));
  counter.SetState("n", 8);
  Press("Snaps/Snap/Restore");
  EXPECT_TRUE(Until([&] { return counter.State("n") == 5; }));
  Press("Snaps/Snap/Delete");
  EXPECT_TRUE(listed(0));
}

}  // namespace
