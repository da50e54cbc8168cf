/*
 * Registers one NumberAnswer object as a question type when the start's Loaded callback runs.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/number/NumberAnswer.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsNumber(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<NumberAnswer>()); });
}
