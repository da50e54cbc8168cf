/*
 * Registers one KeysAndLocks object as a question type when the start's Loaded callback runs.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/keys/KeysAndLocks.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsKeys(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<KeysAndLocks>()); });
}
