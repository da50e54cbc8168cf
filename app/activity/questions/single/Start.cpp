/*
 * Hands a SingleChoice to QuestionTypes in the callback that it gives to start.Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/single/SingleChoice.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsSingle(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<SingleChoice>()); });
}
