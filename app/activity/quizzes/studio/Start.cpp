/*
 * Once the first scene is there, boots the quizzes section and hooks the voice button into the
 * tools beside each quiz word.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/studio/QuizWordVoice.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityQuizzesStudio(Start& start) {
  start.AfterFirstScene([] {
    QuizzesSection::Boot();
    QuestionTypes::WordTools->Listen(
        Action<Node&, QuizEditContext&, const std::string&, const QuizWord&>(&QuizWordVoice::AddButton));
  });
}
