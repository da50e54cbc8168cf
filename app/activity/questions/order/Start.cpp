/*
 * Hands a PutInOrder to the question type registry from the callback given to start.Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/order/PutInOrder.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsOrder(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<PutInOrder>()); });
}
