// What a host sees of the sessions that are over.
#include "app/activity/results/ScoreHost.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/making/hub/QueltSessions.h"
#include "tests/support/app/LearnersTest.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

struct PastSessionsTest : LearnersTest {
  Node* Find(const std::string& name) { return stage.Find("QueltScoreHost").Find(name); }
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
  CatchUp();
  QueltScore::EndSession(true);
  ASSERT_TRUE(Until([&] { return !QueltSessions::Current().empty() && QueltSessions::Current() != first; }));
  ASSERT_TRUE(Until(&ScoreResults::IsOpen));
  stage.Run(0.5);
  stage.Click("QueltResults/Card/Footer/score.results.back");
  stage.Run(0.5);

  ScoreHost::Open("past");
  Choose("Session_" + first);
  Choose("Player_" + Net::AccountOf(Net::Me()));
  EXPECT_TRUE(Find("Facts"));
  Choose("Session_" + QueltSessions::Current());
  EXPECT_FALSE(Find("Facts"));
}

}  // namespace
