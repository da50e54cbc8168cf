/*
 * Writes what a run is doing, as text in the quiz's main language, on the screen its board names.
 * Each change of a run calls Show, which clears the screen once the run is over.
 */
#include "app/activity/quizzes/QuizOnScreen.h"

#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

using UI::QueltLoc;

void QuizOnScreen::Boot() {
  QuizRuns::Changed->Listen(Action<const QuizRunState&, const QuizRunState*>(
      [](const QuizRunState& run, const QuizRunState*) { Show(run).Forget(); }));
}

Task<> QuizOnScreen::Show(QuizRunState run) {
  const std::string board = run.board.value_or("");
  if (board.empty() || !QueltCreatorNet::Decides()) co_return;
  // A run that is over needs no quiz, so clearing its screen doesn't depend on reading one.
  const QuizAttempt::Quiz quiz = run.Over() ? nullptr : co_await QuizRuns::Quiz(run);
  QueltObjectScreen* screen = QueltObjectScreen::Get(board);
  if (!screen) co_return;
  if (run.Over()) co_return screen->Show({});
  const QuizRunState* now = QuizRuns::Find(run.run);
  // Reading the quiz may take a while, and a later Show may have written already; an older
  // question must not replace its text.
  if (!quiz || !now || now->phase != run.phase || now->index != run.index) co_return;  // it has gone on meanwhile

  const std::string& language = quiz->mainLanguage;
  if (!run.live)
    co_return screen->ShowText(quiz->title.Get(language) + "\n" + QueltLoc::GetIn(language, "quiz.board.selfPaced"));
  const QuizItem* item = quiz->Item(run.Item());
  // The index counts from 0: index 2 is shown as question 3.
  std::string text = QueltLoc::GetIn(language, "quiz.board.question", {run.index + 1, run.Questions()}) + "\n" +
                     (item ? QuestionTypes::Say(item->text, language) : "");
  if (run.phase == QuizRunState::Reveal) text += "\n" + QueltLoc::GetIn(language, "quiz.board.answerShown");
  screen->ShowText(text);
}

}  // namespace Quelt::Creator
