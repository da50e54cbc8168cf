// Scripts that wait for what people do with their own figure, as they see and walk in a space.
#include "app/blocks/pages/PageManager.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Visitor.h"

namespace {

// Runs two scripts in a whole studio, one that counts how often somebody looks at a picture and
// one that counts how often somebody walks into a globe. The page's start script first moves the
// globe into the way and makes it passable. The figure is then placed and turned directly for the
// look, and walked with a held key for the touch.
TEST(ScriptsAboutPeople, StartForWhoStandsBeforeAPictureAndOnceForWhoWalksIntoAThing) {
  static constexpr const char *Globe = "10000158", *Hills = "10000162";
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Appear());
  ASSERT_TRUE(mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  const auto globe = [](const char* block, BlockInputValues inputs) {
    inputs.emplace_back("target", Globe);
    return Block(block, std::move(inputs));
  };
  UnifiedPageDocument like;
  like.PageId = like.PageName = "People";
  like.Variables = {{"looks", "int", "0"}, {"touches", "int", "0"}};
  like.Roots = {
      AtStart({globe("action_transform_set_position", {{"x", 3.5}, {"y", 0.7}, {"z", 2.4}}),
               globe("action_physics_set_solid", {{"status", "Off"}})}),
      Script("trigger_player_look", {{"target", Hills}, {"seconds", 1}}, {CountUp("looks")}),
      Script("trigger_collision_on_object_collision", {{"target", Globe}, {"action", "Enter"}}, {CountUp("touches")})};
  const Ref<PageData> page = Quelt::Creator::QueltFlowWriter::AddPage(like, true);
  ASSERT_TRUE(page);
  mila.Run(1.5);
  const auto count = [&](const char* name) { return page->VariablesManager->GetVariableByKey(name)->Int(); };
  // Body and camera get the same heading, so that both face one way. The 3 seconds afterwards are
  // longer than the 1 second of looking that the script asks for.
  const auto stand = [&](Vector3 at, float heading) {
    PlayerMovement::Instance()->changeMyPosition(at);
    PlayerMovement::Instance()->node().SetRotation(Quaternion::Around(Up, heading));
    CameraOrbit::Current()->xDeg = heading;
    mila.Run(3);
  };
  stand({2.95f, 0, -3.27f}, 0);
  EXPECT_EQ(count("looks"), 0) << "with the back to it";
  stand({2.95f, 0, -3.27f}, 180);
  EXPECT_EQ(count("looks"), 1);

  QueltPointerMode::SetFreeCursor(true);
  stand({3.5f, 0, 0.4f}, 0);
  // Read after the figure has been placed, so that what counts is the walk from z 0.4 towards the
  // globe at z 2.4, whatever was touched before.
  const int before = count("touches");
  mila.stage.Hold(Key::W);
  mila.Run(1.5);
  mila.stage.Hold(Key::W, false);
  mila.Run(0.3);
  EXPECT_EQ(count("touches") - before, 1);
}

}  // namespace
