/*
 * Hands a new SeveralAnswers to the question type registry in a Loaded callback.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/several/SeveralAnswers.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsSeveral(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<SeveralAnswers>()); });
}
