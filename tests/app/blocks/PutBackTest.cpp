// Makers try a page, stop it, and go on with the space that they had made.
#include "app/activity/results/NewSession.h"
#include "app/activity/results/QueltGauges.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/blocks/workspace/ScriptLights.h"
#include "app/blocks/world/PutBack.h"
#include "app/making/documents/QueltFlowWriter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/ElementCalls.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "app/space/looks/TextSystem.h"
#include "app/space/nodes/ElementText.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"

using Writer = Quelt::Creator::QueltFlowWriter;
using Net = Quelt::Creator::QueltCreatorNet;

// Scripts have hidden, shown and written things for them alone, and hidden one for everybody.
TEST_F(ElementsTest, WhoBeginsAgainSeesWhatTheOthersSee) {
  // Ids such as 11 can be looked up only once the furniture is there and loaded, so nothing is
  // touched before the wait below has ended.
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && Net::Decides(); }));
  // WithId can give null, and here it is dereferenced without a check, so this may only be called
  // with ids that are in the space.
  const auto thing = [](const char* id) -> RuntimeMadeObject& { return *RuntimeMadeObject::WithId(id); };
  const auto says = [&] { return thing("11").node().Below<ElementText>()->label->text(); };
  // SayHere and ShowHere change 11 and 13 on this device alone, while the call on 12 tells
  // everybody. That difference decides below what comes back and what stays.
  thing("11").node().Get<TextSystem>()->SayHere("For you");
  thing("13").node().Get<ElementCalls>()->ShowHere(false);
  thing("12").Play("RPC_SetMeshRenderer", false);
  ASSERT_TRUE(Until([&] { return says() == "For you" && !thing("12").isMeshVisible; }));
  Quelt::Creator::NewSession::For(*Net::Me());
  EXPECT_TRUE(Until([&] { return says() == "Welcome" && thing("13").isMeshVisible; }, 10)) << says();
  // This is read after 11 and 13 have come back, so that a reset which showed 12 as well would be
  // noticed.
  EXPECT_FALSE(thing("12").isMeshVisible);
}

TEST(PutBack, WhoStopsAPageFindsTheSpaceAsItWasMade) {
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  // An element that is gone is said to be far below at y -1000, so that no comparison with a real
  // place can hold while it is missing.
  const auto at = [](const char* id) {
    RuntimeMadeObject* element = RuntimeMadeObject::WithId(id);
    return element ? element->node().position() : Vector3{0, -1000, 0};
  };
  // These places have to be read before the page is added, because it runs without another call
  // and moves 12 at once.
  const Vector3 lamp = at("12"), hills = at("13");
  ASSERT_TRUE(space.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  ASSERT_TRUE(Writer::AddPage(
      "Try",
      {Writer::WhenPageStarts(
          {Writer::Block("action_transform_set_position", {{"target", "12"}, {"x", "9"}, {"y", "3"}, {"z", "1"}}),
           Writer::Block("appearance_set_visibility", {{"action", "Hide"}, {"target", "11"}}),
           Writer::Block("action_delete_object", {{"target", "13"}}),
           Writer::Block("gauge_show_screen", {{"score", "points"}, {"audience", "All users connected"}}),
           Writer::Block("score_add", {{"n", "20"}, {"score", "points"}, {"audience", "All users connected"}})})},
      true, false));
  // All three changes must have been seen first. Otherwise the checks after Stop could pass
  // because nothing had happened yet.
  ASSERT_TRUE(space.Until([&] {
    return Distance(at("12"), {9, 3, 1}) < 0.01f && !SpaceVisit::Element("11").isMeshVisible &&
           !RuntimeMadeObject::WithId("13");
  }));
  const auto points = [] { return Quelt::Creator::QueltScore::Get("points"); };
  ASSERT_TRUE(space.Until([&] { return points() == 20; }));
  const auto gauges = [] { return Quelt::Creator::QueltGauges::Mine().size(); };
  ASSERT_TRUE(space.Until([&] { return gauges() == 1; }));
  // These 5 points come from outside the page. With its 20 they make 25, and stopping it may take
  // back just the 20.
  Quelt::Creator::QueltScore::Add("points", 5);
  ASSERT_TRUE(space.Until([&] { return points() == 25; }));
  PageData* page = PageManager::Instance->GetPageByName("Try");
  ASSERT_TRUE(page && page->IsExecuting);
  PutBack::Stop(*page);
  EXPECT_TRUE(
      space.Until([&] { return Distance(at("12"), lamp) < 0.01f && SpaceVisit::Element("11").isMeshVisible; }, 10));
  // While 13 is missing, its height of -1000 keeps it far from the hills, so this also shows that
  // it exists again.
  EXPECT_TRUE(space.Until([&] { return Distance(at("13"), hills) < 0.01f; }, 10));
  EXPECT_TRUE(space.Until([&] { return points() == 5; }, 10)) << "what was earned otherwise stays";
  EXPECT_TRUE(space.Until([&] { return gauges() == 0; }, 10));
  EXPECT_TRUE(space.Until([] { return QueltSceneChanges::Ensure().Count() == 0; }, 10)) << "nothing is to be saved";
}

// Its scripts end the game themselves, so that everybody sees how it ended.
TEST(PutBack, WhoRunsAPageAgainBeginsAnew) {
  // It is declared before the space and so destroyed after it, since the listener below holds a
  // reference to it.
  int ended = 0;
  OwnSpace space{ElementsTest::Level()};
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); }));
  const auto height = [] { return RuntimeMadeObject::WithId("12")->node().position().y; };
  const float before = height();
  // Listening begins before the page is added, because the page stops itself at the end of its
  // script and the first stop would be missed.
  PageExecutionRegistry::OnPageStopped->Listen(Action<const std::string&>([&](const std::string&) { ++ended; }));
  ASSERT_TRUE(Writer::AddPage(
      "Round",
      {Writer::WhenPageStarts(
          {Writer::Block("motion_move_by", {{"target", "12"}, {"x", "0"}, {"y", "2"}, {"z", "0"}, {"dur", "0"}}),
           Writer::Block("score_add", {{"n", "20"}, {"score", "points"}, {"audience", "All users connected"}}),
           Writer::Block("pages_stop_all", {})})},
      true, false));
  // Each round ends in one stop, so the count of stops equals the number of the round.
  for (int round = 1; round <= 2; ++round) {
    ASSERT_TRUE(space.Until([&] { return ended == round; }, 10)) << round;
    // The condition never holds, so this lets the whole time pass, and whatever comes late after
    // the stop still shows in the checks.
    space.Until([] { return false; }, 1);
    // Without a new beginning the second round would add to the first and end at before + 4 with
    // 40 points, instead of before + 2 with 20.
    EXPECT_NEAR(height(), before + 2, 0.01) << round;
    EXPECT_EQ(Quelt::Creator::QueltScore::Get("points"), 20) << round;
    // Only the first round starts another one. A run after the second would raise the count to 3
    // with nobody waiting for it.
    if (round == 1) PutBack::Run(*PageManager::Instance->GetPageByName("Round"));
  }
}

// They may be in the middle of it, and their device may be the one that decides.
TEST(PutBack, MakersSeeWhatRunsElsewhereAndPlayersHearWhoHasStoppedIt) {
  OwnSpace space{ElementsTest::Level()};
  // The wait of 60 seconds keeps the script going while the test looks at it and stops it.
  ASSERT_TRUE(SpaceScripts::Keep(space, {"rounds"},
                                 {AtStart({CountUp("rounds"), Block("control_wait_seconds", {{"seconds", 60}})})}));
  OtherDevice lena(space.service.address(), space.scene);
  // The other device enters first, so the script begins there and not on this one.
  ASSERT_EQ(lena.Ask("enter", space), "there");
  ASSERT_TRUE(space.Enter());
  // This gives null as long as nothing runs, so whoever uses the result has to check it or wait
  // for it.
  const auto running = [] {
    const auto ids = PageExecutionRegistry::RunningIds();
    return ids.empty() ? nullptr : PageManager::Instance->GetPage(ids.front());
  };
  ASSERT_TRUE(space.Until([&] { return running() && SpaceScripts::Count("rounds") == 1; }));
  EXPECT_TRUE(space.Until([&] { return ScriptLights::Of(running()->Id).running.size() == 1; }))
      << "it runs on their device";
  // The toasts are asked for anew at each try, as they reach the other device some time after the
  // call here.
  const auto reads = [&](const char* words) {
    return space.Until([&] { return lena.Ask("toasts", space).find(words) != std::string::npos; }, 10);
  };
  // The page is held by reference from here on, because running() finds nothing once it is
  // stopped, and Run still needs it.
  PageData& page = *running();
  PutBack::Stop(page);
  EXPECT_TRUE(reads("has stopped"));
  PutBack::Run(page);
  EXPECT_TRUE(reads("begins again"));
}
