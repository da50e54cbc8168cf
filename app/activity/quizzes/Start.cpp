#include "app/activity/quizzes/QuizLibrary.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuizzes(Start& start) { start.AfterFirstScene(&QuizLibrary::Boot); }
