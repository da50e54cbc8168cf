/*
 * Hands a new RatingScale to the question type registry in a Loaded callback.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/rating/RatingScale.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsRating(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<RatingScale>()); });
}
