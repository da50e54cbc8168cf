#include "app/activity/ideas/ActivityIdeas.h"

#include <set>

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/ideas/ActivityPlan.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

namespace {

// ---- words that are still the example's

void Gather(const Json& plan, std::set<std::string>& words) {
  if (const std::string english = TextOf(plan, "en"); !english.empty()) {
    words.insert(english);
    words.insert(TextOf(plan, "fr"));
  } else if (plan.is_structured()) {
    for (const Json& part : plan) Gather(part, words);
  }
}

const std::set<std::string>& Examples() {
  static const std::set<std::string> all = [] {
    std::set<std::string> words;
    for (const QueltRecipes::Idea& idea : QueltRecipes::All()) Gather(ActivityPlan::Read(idea.id), words);
    return words;
  }();
  return all;
}

bool IsExample(const LocText& text) { return Examples().contains(text.Get()); }

std::vector<QueltSceneCheck::Unfinished> WithWordsOfExamples() {
  std::vector<QueltSceneCheck::Unfinished> found;
  const auto add = [&](auto& feature) { found.push_back({.name = feature.Name(), .element = feature.element()}); };
  for (QueltObjectives* list : QueltObjectives::Present()) {
    if (std::ranges::any_of(list->block().tasks, [](const TaskDef& task) { return IsExample(task.title); })) add(*list);
  }
  for (QueltObjectScreen* screen : QueltObjectScreen::Present()) {
    if (std::ranges::any_of(screen->block().content.lines, [](const ScreenLine& line) { return IsExample(line.text); }))
      add(*screen);
  }
  for (QueltInfo* card : QueltInfo::Present()) {
    if (IsExample(card->block().text)) add(*card);
  }
  return found;
}

}  // namespace

void AddActivityIdeas() {
  const char *quiz = "quiz_start", *task = "trigger_task_done", *gate = "zones_open_gate", *talk = "dialogues_start",
             *film = "present_cutscene";
  QueltRecipes::Add({"quizZone", "school", false, {quiz}, &ActivityPlan::Make});
  QueltRecipes::Add({"visit", "flag", false, {task}, &ActivityPlan::Make});
  QueltRecipes::Add({"story", "movie", false, {film}, &ActivityPlan::Make});
  QueltRecipes::Add({"classroom", "groups", true, {quiz}, &ActivityPlan::Make});
  QueltRecipes::Add({"tour", "explore", true, {film, task}, &ActivityPlan::Make});
  QueltRecipes::Add({"teams", "trophy", true, {quiz, task}, &ActivityPlan::Make});
  QueltRecipes::Add({"escape", "key", true, {quiz, task, gate}, &ActivityPlan::Make});
  QueltRecipes::Add({"safety", "warning", true, {quiz, task}, &ActivityPlan::Make});
  QueltRecipes::Add({"shop", "shopping_bag", true, {talk, task}, &ActivityPlan::Make});
  QueltSceneCheck::Add({.icon = "edit", .lineKey = "check.example", .find = &WithWordsOfExamples, .isFine = true});
  CutscenePlayer::Waits->Add(&ScoreResults::IsOpen);  // of the session before
  // Whoever tries it out alone begins as the next people will. Others go on with what they do.
  QueltSceneCheck::Begins->Listen(Action<>([] {
    if (!QueltCreatorNet::Online()) return;
    if (QueltCreatorNet::EveryoneNow().size() < 2)
      NewSession::ForAll();
    else
      NewSession::For(*QueltCreatorNet::Me());
  }));
}

}  // namespace Quelt::Creator
