/*
 * Registers one HighlightText as a question type, in a callback handed to start.Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/highlight/HighlightText.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsHighlight(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<HighlightText>()); });
}
