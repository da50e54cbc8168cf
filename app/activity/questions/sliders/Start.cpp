/*
 * Hands a SliderSet to QuestionTypes in the callback that it gives to start.Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/sliders/SliderSet.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsSliders(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<SliderSet>()); });
}
