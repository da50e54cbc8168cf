// What a host sees of the sessions that are over.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/hub/QueltSessions.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

struct PastSessionsTest : LearnersTest {
  // Looks only below the desk, so that a node of the same name elsewhere on the stage isn't taken
  // for it.
  Node* Find(const std::string& name) { return stage.Find("QueltScoreHost").Find(name); }
  // Waits for the row, lets the desk settle and finds the row again before the click. If it never
  // comes, the ASSERT ends this helper and not the test that called it.
  void Choose(const std::string& name) {
    ASSERT_TRUE(Until([&] { return Find(name); })) << name;
    stage.Run(0.3);
    stage.Click(*Find(name));
    stage.Run(0.1);
  }
};

TEST_F(PastSessionsTest, AnotherSessionShowsNobodyOfTheOneBefore) {
  TP level = Level();
  level.Textes[0].properties =
      R"({"players":{"scoring":{"used":true,"visibility":"live","scores":[{"id":"points"}]}}})";
  Enter();
  Furnish(level);
  ASSERT_TRUE(Until([] { return QueltScore::Setup().used && !QueltSessions::Current().empty(); }));
  const std::string first = QueltSessions::Current();
  QueltScore::Add("points", 5, QueltScore::Mine());
  // The points have to be on their way out before the session ends, or the session before might
  // have nobody to show.
  CatchUp();
  QueltScore::EndSession(true);
  ASSERT_TRUE(Until([&] { return !QueltSessions::Current().empty() && QueltSessions::Current() != first; }));
  // The results open by themselves when the session ends. They are closed with their own button
  // before the desk is used.
  ASSERT_TRUE(Until(&ScoreResults::IsOpen));
  stage.Run(0.5);
  stage.Click("QueltResults/Card/Footer/score.results.back");
  stage.Run(0.5);

  ScoreHost::Open("past");
  Choose("Session_" + first);
  // Facts is there once a person is chosen. Choosing the other session must take it away, although
  // the same person is in both.
  Choose("Player_" + Net::AccountOf(Net::Me()));
  EXPECT_TRUE(Find("Facts"));
  Choose("Session_" + QueltSessions::Current());
  EXPECT_FALSE(Find("Facts"));
}

// A host is told that the session is over when it is.
TEST(PastSessionsOnABadDay, ASessionEndsOnceTheServiceSaysSo) {
  TP level = OwnSpace::Texts(1);
  level.Textes[0].properties =
      R"({"players":{"roles":[{"id":"guide","host":true},{"id":"guest"}],"assign":{"roles":"host"}}})";
  OwnSpace space(level);
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  ASSERT_TRUE(space.Until([] { return !QueltSessions::Current().empty(); }));
  QueltPlayers::Assign(Net::Me(), "guest", std::nullopt, true);  // else there is nobody whose session ends
  ASSERT_TRUE(space.Until([] { return QueltPlayers::RoleOf() == "guest"; }));
  const auto end = [&] {
    const std::string route = "/Sessions/end/" + QueltSessions::Current();
    // Counted before the click, because Ending is also false before anything has begun. Only a
    // further call to this route shows that the wait below is about this attempt and not over at
    // once.
    const int asked = space.service.Asked(route);
    ScoreHost::Open();
    space.stage.Run(0.5);
    space.stage.Click("EndSession");
    space.stage.Run(0.5);
    space.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
    EXPECT_TRUE(space.Until([&] { return space.service.Asked(route) > asked && !QueltSessions::Ending(); }));
    space.stage.Run(0.2);
  };
  // Compares with the text in the current language and looks through all labels beside the toast,
  // so it also finds the message when several are shown. Without a toast the answer is false.
  const auto says = [](const char* key) {
    const Node* toasts = Scenes::Find("Toast");
    const std::string words = QueltLoc::Get(key);
    const auto all = toasts ? toasts->parent()->AllBelow<Label>() : std::vector<Label*>();
    return std::ranges::any_of(all, [&](const Label* one) { return one->text() == words; });
  };
  space.service.When("/Sessions/end", MoodyService::Broken);
  end();
  EXPECT_TRUE(says("score.endFailed"));
  EXPECT_FALSE(says("score.host.ended"));
  // The results come up even though the service has refused. They have to be gone before the desk
  // can be used for the second attempt.
  ASSERT_TRUE(space.Until(&ScoreResults::IsOpen, 10));
  space.stage.Run(0.5);
  space.stage.Click("QueltResults/Card/Footer/score.results.back");
  ASSERT_TRUE(space.Until([] { return !ScoreResults::IsOpen(); }, 5));
  space.service.When("/Sessions/end", MoodyService::Well);
  // The same steps again, now with a service that answers: the route is put together anew from the
  // session that is current at this moment.
  end();
  EXPECT_TRUE(says("score.host.ended"));
}

// Only what somebody has asked for is worth a warning; and it comes once the service answers again.
TEST(PastSessionsOnABadDay, WarnOnceAndComeByThemselves) {
  TP level = OwnSpace::Texts(1);
  level.Textes[0].properties = R"({"players":{"scoring":{"used":true,"scores":[{"id":"points"}]}}})";
  OwnSpace space(level);
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  ASSERT_TRUE(space.Until([] { return !QueltSessions::Current().empty(); }));
  const std::string session = QueltSessions::Current();
  const auto find = [&](const std::string& name) { return space.stage.Find("QueltScoreHost").Find(name); };
  int warnings = 0;
  bool warns = false;
  // Uses Until as a clock: the condition is looked at again and again but holds only when the time
  // is over. Meanwhile it counts how often a toast appears, not how long it stays: absent, there,
  // there, absent, there makes 2. What was seen last is kept from one call to the next, so a toast
  // that is still up isn't counted twice.
  const auto pass = [&](double seconds) {
    const double until = Clock::RealTime() + seconds;
    space.Until([&] {
      const bool before = std::exchange(warns, space.stage.Has("Toast"));
      warnings += warns && !before;
      return Clock::RealTime() >= until;
    });
  };
  ScoreHost::Open("past");
  ASSERT_TRUE(space.Until([&] { return find("Session_" + session); }));
  pass(5);  // what was said at the beginning is gone
  warnings = 0;
  // The service fails before the click, so the very first attempt to read the session goes wrong.
  space.service.When("/Sessions/get", MoodyService::Broken);
  space.stage.Click(*find("Session_" + session));
  pass(20);
  EXPECT_EQ(warnings, 1);
  space.service.When("/Sessions/get", MoodyService::Well);
  const std::string me = "Player_" + QueltCreatorNet::AccountOf(QueltCreatorNet::Me());
  EXPECT_TRUE(space.Until([&] { return find(me); })) << "nobody has to choose it again";
  // The count isn't set back here. It must still be 1 after another 20 seconds of failures, since
  // nobody has chosen anything in the meantime.
  space.service.When("/Sessions/get", MoodyService::Broken);
  pass(20);
  EXPECT_EQ(warnings, 1);
  EXPECT_TRUE(find(me)) << "what is known stays";
}

}  // namespace
