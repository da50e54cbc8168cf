#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "engine/scene/Program.h"

void StartActivityQuizzesStudio(Start& start) { start.AfterFirstScene(&Quelt::Creator::QuizzesSection::Boot); }
