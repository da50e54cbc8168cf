/*
 * Hooks the quizzes into the app's start in two stages: what others look up is registered on
 * loading, and the services boot after the first scene, in an order that matters. A tool for going
 * on with an open quiz is added to the room's rail.
 */
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizBlocks.h"
#include "app/activity/quizzes/QuizDesk.h"
#include "app/activity/quizzes/QuizHost.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/QuizOnScreen.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/activity/quizzes/QuizRuns.h"
#include "app/activity/quizzes/QuizTaking.h"
#include "app/activity/quizzes/QuizTask.h"
#include "app/activity/quizzes/results/QueltQuizReview.h"
#include "app/network/hub/EndedSession.h"
#include "app/room/RoomTool.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuizzes(Start& start) {
  start.Loaded([] {
    // The key of the runs joins the list that EndedSession keeps, next to the blocks and the task
    // type.
    EndedSession::Kept->emplace_back(QuizRuns::RunKey);
    RegisterQuizBlocks();
    TaskConditions::Register<QuizTask>();
  });
  start.AfterFirstScene([] {
    QuizLibrary::Boot();
    QuizRuns::Boot();  // first: the others hear of runs from it
    QuizDesk::Boot();
    QuizTaking::Boot();
    QueltQuizReview::Boot();
    QuizPlayer::Boot();
    QuizHost::Boot();
    QuizOnScreen::Boot();
  });
  start.Loaded([] {
    constexpr int Last = 10;  // it comes and goes, and the others keep their places
    RoomTools::Add({.id = "quiz",
                    .group = RoomTool::Group::Rail,
                    .order = Last,
                    .icon = "quiz",
                    .label = "quiz.goOn",
                    .tip = "quiz.goOn.line",
                    .press = Action<>([] {
                      // Asked again on pressing, because the quiz may have ended since the button
                      // was shown. GoOn gets its own copy of the id, so it doesn't depend on the
                      // run's state staying as it is.
                      if (const QuizRunState* left = QueltQuizzes::LeftOpen())
                        QueltQuizzes::GoOn(std::string(left->quiz));
                    }),
                    .shown = [] { return !QuizPlayer::IsOpen() && QueltQuizzes::LeftOpen(); },
                    .inPlay = true,
                    .wrist = {.label = "quiz.goOn.word"}});
  });
}
