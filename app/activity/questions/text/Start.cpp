/*
 * Gives Loaded a step that registers FreeText, so that quizzes can use it.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/text/FreeText.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsText(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<FreeText>()); });
}
