/*
 * Registers the MatchTable question type with QuestionTypes, in a callback handed to
 * Start::Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/table/MatchTable.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsTable(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<MatchTable>()); });
}
