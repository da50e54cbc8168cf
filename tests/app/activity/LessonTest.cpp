#include <gtest/gtest.h>

#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/VariablesManager.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

QuizAttempt::Quiz Round() {
  return QuizRuns::All().empty() ? nullptr : QuizRuns::Ready(QuizRuns::All()[0]).value_or(nullptr);
}

// The first lesson that newcomers play. Nobody gets stuck in it, not even who does nothing at all.
TEST(EightPlanetsTest, GoesOnByItselfUntilItsEnd) {
  constexpr int Steps = 12, FinalRound = 11;
  Visitor mila;
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  const auto variable = [](const char* name) -> Variable* {
    ExecutableContext* page = PageExecutionRegistry::GetContext("planets");
    return page && page->PageVariables ? page->PageVariables->GetVariableByKey(name) : nullptr;
  };
  ASSERT_TRUE(mila.Until([&] { return variable("stage") != nullptr; }));
  for (int step = 1; step <= Steps; ++step) {
    ASSERT_TRUE(mila.Until([&] { return variable("stage")->Int() == step; }, 20))
        << "stands at " << variable("stage")->Int();
    if (step == FinalRound) {
      ASSERT_TRUE(mila.Until([] { return Round() != nullptr; }, 20));
      ptrdiff_t counting = 0;  // for a skill that the stars at the end are given for
      for (const QuizItem& item : Round()->items)
        counting += std::ranges::count(QueltScore::Setup().skills, item.skill.value_or(""), &SkillDef::id);
      EXPECT_GE(counting, 6);
    }
    mila.Run(0.2);
    variable("clock")->Set(1000);  // nobody waits for it
  }
  EXPECT_TRUE(mila.Until([&] { return variable("stage")->Int() == Steps + 1; }, 20));
}

// Somebody who comes late must not tear the others away from what they do.
TEST(EightPlanetsTest, WhoComesLaterMovesNobody) {
  Visitor mila;
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.Appear());
  const Node& me = PlayerMovement::Instance()->node();
  PlayerMovement::Instance()->changeMyPosition({-1, 0, 2.5f});
  mila.Run(0.5);
  const Vector3 before = me.position();
  const auto jonas = Make<Stroller>("Jonas", 2);
  jonas->Follow(Multiplayer::Client());
  ASSERT_TRUE(mila.Until([&] {
    jonas->Pump();
    return PlayerNetworkSetup::Live->size() > 1;
  }));
  mila.Run(0.5);
  EXPECT_LT(Distance(me.position(), before), 0.5f);
}

// Who chose a role over it would miss the beginning of the story.
TEST(EightPlanetsTest, TheFilmComesBeforeTheChoiceOfARole) {
  Visitor mila;
  mila.Row(mila.FindScene("The eight planets")).startOnlineDirectly();
  bool asked = false;
  const auto watches = [&] {
    asked = asked || QueltRolePicker::IsOpen();
    return !CutscenePlayer::Watching().empty();
  };
  ASSERT_TRUE(mila.Accept(watches));
  EXPECT_TRUE(mila.Until([&] { return !watches(); }));
  EXPECT_FALSE(asked);
  EXPECT_TRUE(mila.Until(&QueltRolePicker::IsOpen, 5));
}

}  // namespace
