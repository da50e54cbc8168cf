/*
 * Builds a small quiz in code and opens it in the quiz studio, then selects its parts one by one
 * and saves what the window shows. Planets makes the quiz with sections, a pool, French texts and
 * links, so that each view has something to draw. The words given to Select are ids from that
 * quiz, so the two halves have to change together.
 */
#include "app/activity/quizzes/studio/QuizStudio.h"

#include <map>
#include <string>

#include "app/Start.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizFlow.h"
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/activity/quizzes/studio/QuizSettingsWindow.h"
#include "tests/pictures/Pictures.h"

using namespace Quelt::Creator;

namespace {

QuizDef Planets() {
  QuizDef quiz = QuizLibrary::Blank("The eight planets", QuizDef::Graded, "en", {"fr"});
  quiz.sections[0].title.Set("en", "Warming up");
  QuizParts::AddSection(quiz, "en");
  quiz.sections[1].title.Set("en", "On the way");
  // The blank quiz brings items of its own; they go, so that the quiz holds just the rows below.
  quiz.items.clear();
  const struct {
    const char *type, *section, *rows;
  } lists[]{{"single", "s1", "Which planet is the largest?;Jupiter;Saturn;Mars"},
            {"truefalse", "s1", "The Moon is a planet.;false"},
            {"single", "s2", "Which planet is closest to the Sun?;Mercury;Venus;Mars;Neptune"},
            {"order", "s2", "Put the planets in order;Mercury;Venus;Earth;Mars"},
            {"number", "s2", "How many moons has Mars?;2"},
            {"single", "s2", "Name the red planet;Mars;Venus\nWhere is the Great Red Spot?;Jupiter;Saturn"}};
  // Each line of rows is one question: its text, then its answers after semicolons. The last list
  // has two lines, so six lists give seven questions, q1 to q7.
  for (const auto& [type, section, rows] : lists) QuizParts::AddRows(quiz, type, section, "en", rows);
  const std::string pool = QuizParts::AddPool(quiz, "s2");
  // These are the two questions of the last list; they move into the pool by id, so a list added
  // before it would shift them.
  for (const char* member : {"q6", "q7"}) QuizParts::PutInPool(quiz, pool, member, true);
  const std::map<std::string, std::string> french{{"q1", "Quelle planète est la plus grande ?"},
                                                  {"q2", "La Lune est une planète."},
                                                  {"q3", "Quelle planète est la plus proche du Soleil ?"},
                                                  {"q4", "Mettez les planètes dans l’ordre"},
                                                  {"q6", "Nommez la planète rouge"},
                                                  {"q7", "Où est la Grande Tache rouge ?"}};
  for (QuizItem& item : quiz.items) {
    // There is no French for q5, which keeps its English text alone.
    if (french.contains(item.id)) item.text.Set("fr", french.at(item.id));
  }
  quiz.Item("q3")->options.timeSec = 20;
  quiz.Item("q3")->feedback.right.Set("en", "Right. A year there has 88 days.");
  // A right answer to q1 jumps to q3, a wrong one goes to q2 first, and q3 leads to the end with a
  // score above 40. The conditions are set by position below, so the order of the links counts.
  quiz.links = {{.from = "q1", .to = "q3"}, {.from = "q1", .to = "q2"}, {.from = "q3", .to = "end"}};
  quiz.links[0].when.kind = QuizCondition::Right;
  quiz.links[1].when.kind = QuizCondition::Wrong;
  quiz.links[2].when.kind = QuizCondition::ScoreAbove;
  quiz.links[2].when.value = "40";
  return quiz;
}

}  // namespace

// A quiz as it is written: a question, a pool, the map and a link, the settings; and on a phone.
PICTURE("quiz-studio") {
  for (const bool phone : {false, true}) {
    Stage stage(StartQuelt);
    Picture::OnDevice(phone);
    Picture::SetSize(phone ? Vector2{844, 390} : Vector2{1280, 720});
    stage.Run(0.1);
    const Own<QuizStudio> studio = QuizStudio::Open(Planets());
    const std::string end = phone ? "-phone" : "";
    const auto save = [&](const std::string& name) {
      stage.Run(0.5);
      Picture::Save(stage, "quiz-studio-" + name + end);
    };
    // This question has a time limit, feedback and a link of its own, so its page is well filled.
    studio->Select("q3");
    save("question");
    if (!phone) {
      studio->Select("p1");
      save("pool");
      Quelt::UI::QueltLoc::SetLanguage("fr");
      studio->Select("q4");
      save("french");
      Quelt::UI::QueltLoc::SetLanguage("en");
      // The window is held only to the end of this block, so it is gone before the map is saved.
      const Own<Object> settings = Make<QuizSettingsWindow>(*studio);
      save("settings");
    }
    studio->window().OpenTab(QuizStudio::Map);
    save("map");
    // Link 0 is the one from q1 to q3, taken on a right answer.
    studio->Select(QuizStudio::LinkWord(0));
    save("link");
  }
}
