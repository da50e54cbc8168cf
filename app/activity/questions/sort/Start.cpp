/*
 * Registers the SortGroups question type with QuestionTypes, in a callback handed to
 * Start::Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/sort/SortGroups.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsSort(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<SortGroups>()); });
}
