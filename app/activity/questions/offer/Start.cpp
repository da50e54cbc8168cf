/*
 * Registers one BuildOffer object as a question type when the start's Loaded callback runs.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/offer/BuildOffer.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsOffer(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<BuildOffer>()); });
}
