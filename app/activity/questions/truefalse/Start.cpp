/*
 * Gives Loaded a step that registers TrueFalse, so that quizzes can use it.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/truefalse/TrueFalse.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsTruefalse(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<TrueFalse>()); });
}
