// Writing a quiz of 300 questions.
#include "app/activity/quizzes/studio/QuizStudio.h"

#include "app/Start.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"

using namespace Quelt::Creator;

// A letter more in one of them, until the outline and the checks are right.
MEASURE("quiz.edit", "ms") {
  Stage stage(StartQuelt);
  stage.Run(0.5);
  QuizDef quiz = QuizLibrary::Blank("Long", QuizDef::Graded, "en", {"fr"});
  while (quiz.items.size() < 300) QuizParts::AddQuestion(quiz, "single", "s1", "");
  for (QuizItem& item : quiz.items) item.text.Set("en", "Which of these planets is the largest of all?");
  const Own<QuizStudio> studio = QuizStudio::Open(std::move(quiz));
  stage.Run(0.5);
  std::string typed;
  return 1000 * Quickest(30, [&] {
           typed += 'x';
           studio->document().Type("q7", [&](QuizDef& open) { open.Item("q7")->text.Set("en", typed); });
           studio->document().Calm();
         });
}
