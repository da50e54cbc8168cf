/*
 * Gives Loaded a step that registers WordSearch, so that quizzes can use it.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/words/WordSearch.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsWords(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<WordSearch>()); });
}
