/*
 * Hands a PictureChoice to the question type registry from the callback given to start.Loaded.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/questions/picture/PictureChoice.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuestionsPicture(Start& start) {
  start.Loaded([] { QuestionTypes::Register(Make<PictureChoice>()); });
}
