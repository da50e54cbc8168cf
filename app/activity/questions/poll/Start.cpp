/*
 * Hands a PollChoice to the question type registry from the callback given to start.Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/poll/PollChoice.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsPoll(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<PollChoice>()); });
}
