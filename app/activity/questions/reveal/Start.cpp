/*
 * Hands a new RevealCards to the question type registry in a Loaded callback.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/reveal/RevealCards.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsReveal(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<RevealCards>()); });
}
