// What goes with a session that has ended, and that the next one begins whoever leaves.
#include "app/activity/results/NewSession.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"

using Quelt::Creator::QueltSessions;
using Net = Quelt::Creator::QueltCreatorNet;

// Thirty people who have each done fifty things for the first time: more than the room takes in one message.
TEST_F(ElementsTest, AlsoALongSessionEnds) {
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  constexpr int Deeds = 1500, AtOnce = 500;
  for (int from = 0; from < Deeds; from += AtOnce) {
    RoomTable deeds;
    for (int i = from; i < from + AtOnce; ++i) deeds["had." + std::to_string(i)] = "1";
    Multiplayer::Client().SetRoomProperties(deeds);
  }
  const auto left = [] {
    return std::ranges::count_if(Multiplayer::Client().room()->properties,
                                 [](const auto& one) { return one.key.text() && one.key.text()->starts_with("had."); });
  };
  ASSERT_TRUE(Until([&] { return left() == Deeds; }));
  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(Until([&] { return left() == 0; }, 10)) << left();
}

namespace {

// Somebody else has come first, and decides.
void Enter(OwnSpace& space, OtherDevice& trainer) {
  ASSERT_EQ(trainer.Ask("enter", space), "there");
  trainer.Ask("play", space);
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  ASSERT_FALSE(Net::Decides());
}

// The trainer's program dies before the service has answered that the session is over, or while the scripts are about
// to begin again.
TEST(NextSession, BeginsThoughWhoeverEndedTheLastHasGone) {
  for (const char* moment : {"ends", "restarts"}) {
    SCOPED_TRACE(moment);
    OwnSpace space(ElementsTest::Level());
    ASSERT_TRUE(SpaceScripts::Keep(space, {"begun"}, {AtStart({CountUp("begun")})}));
    OtherDevice trainer(space.service.address(), space.scene);
    space.service.letsOnlyPlay = true;
    Enter(space, trainer);
    const auto begun = [] { return SpaceScripts::Count("begun"); };
    ASSERT_TRUE(space.Until([&] { return begun() == 1 && !QueltSessions::Current().empty(); }));
    const std::string session = QueltSessions::Current();
    PageManager::Instance->GetPage("Scripts")->VariablesManager->GetVariableByKey("begun")->Set(50);
    ASSERT_TRUE(space.Until([&] { return trainer.Ask("count begun", space) == "50"; }));
    if (std::string(moment) == "ends") space.service.When("/Sessions/end", MoodyService::Silent);
    trainer.Tell("end");
    ASSERT_TRUE(space.Until([&] { return !Net::RoomInfo(moment).empty(); }));
    trainer.Kill();
    space.service.When("/Sessions/end", MoodyService::Well);
    EXPECT_TRUE(space.Until([&] { return begun() == 1 && Net::RoomInfo("restarts").empty(); }, 60)) << begun();
    EXPECT_TRUE(space.Until([&] { return !QueltSessions::Current().empty() && QueltSessions::Current() != session; }));
  }
}

// A script has deleted a lamp, copied a picture and told us something. Whose device ran it has gone when the next
// session begins.
TEST(NextSession, FindsTheSpaceAsItsMakersLeftIt) {
  OwnSpace space(ElementsTest::Level());
  const char* all = "All users connected";
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "11"}},
              {Block("control_create_clone", {{"target", "13"}}), Block("action_delete_object", {{"target", "12"}}),
               Block("players_show_message", {{"message", "Look"}, {"audience", all}, {"wait", "Skip"}})})}));
  OtherDevice trainer(space.service.address(), space.scene);
  Enter(space, trainer);
  const auto copies = [] { return std::ranges::count_if(*RuntimeMadeObject::All, &RuntimeMadeObject::MadeByPlay); };
  ASSERT_TRUE(space.Until([&] {
    if (copies() == 0) trainer.Ask("click 11", space);  // its script may not listen yet
    return copies() > 0 && !RuntimeMadeObject::WithId("12") && Quelt::UI::QueltPopup::IsOpen();
  }));
  trainer.Kill();
  ASSERT_TRUE(space.Until([] { return Net::Decides(); }));
  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(space.Until([&] { return copies() == 0 && RuntimeMadeObject::WithId("12"); })) << copies();
  EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
}

}  // namespace
