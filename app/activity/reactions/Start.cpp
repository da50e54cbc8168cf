/*
 * Once the first scene is there, starts the quiz reactions and adds the button of their editor to
 * the tools of an answer.
 */
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/reactions/QuizReactions.h"
#include "app/activity/reactions/ReactionEditor.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityReactions(Start& start) {
  start.AfterFirstScene([] {
    QuizReactions::Boot();
    QuestionTypes::ReactionTools->Listen(
        Action<Node&, QuizEditContext&, const std::string&, const QuizWord&>(&ReactionEditor::AddButton));
  });
}
