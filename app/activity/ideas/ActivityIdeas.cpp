/*
 * Offers the ready-made activities and prepares what surrounds them. Each recipe names the script
 * blocks it uses and is made by ActivityPlan::Make from the plan with its id. The sentences of
 * these plans also serve as example words in both languages, and trying out a scene begins a
 * session that depends on who else is there.
 */
#include "app/activity/ideas/ActivityIdeas.h"

#include "app/activity/ideas/ActivityPlan.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/results/ScoreResults.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/guidance/ExampleWords.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

namespace {

// A part with English text is a pair and isn't searched further. Other objects and arrays are gone
// through to any depth, and plain values end the search. Both directions are entered, and a
// sentence can gather several translations.
void GatherWords(const Json& plan, ExampleWords::Sentences& words) {
  if (const std::string english = TextOf(plan, "en"); !english.empty()) {
    const std::string french = TextOf(plan, "fr");
    words[english].insert(french);
    words[french].insert(english);
  } else if (plan.is_structured()) {
    for (const Json& part : plan) GatherWords(part, words);
  }
}

}  // namespace

void AddActivityIdeas() {
  const char *quiz = "quiz_start", *task = "trigger_task_done", *gate = "zones_open_gate", *talk = "dialogues_start",
             *film = "present_cutscene";
  QueltRecipes::Add({"quizZone", "quiz", false, {quiz}, &ActivityPlan::Make});
  QueltRecipes::Add({"visit", "flag", false, {task}, &ActivityPlan::Make});
  QueltRecipes::Add({"story", "movie", false, {film}, &ActivityPlan::Make});
  QueltRecipes::Add({"classroom", "groups", true, {quiz}, &ActivityPlan::Make});
  QueltRecipes::Add({"tour", "explore", true, {film, task}, &ActivityPlan::Make});
  QueltRecipes::Add({"teams", "trophy", true, {quiz, task}, &ActivityPlan::Make});
  QueltRecipes::Add({"escape", "key", true, {quiz, task, gate}, &ActivityPlan::Make});
  QueltRecipes::Add({"safety", "warning", true, {quiz, task}, &ActivityPlan::Make});
  QueltRecipes::Add({"shop", "shopping_bag", true, {talk, task}, &ActivityPlan::Make});
  ExampleWords::Gathers->Listen([](ExampleWords::Sentences& words) {
    for (const QueltRecipes::Idea& idea : QueltRecipes::All()) GatherWords(ActivityPlan::Read(idea.id), words);
  });
  // A cutscene doesn't begin while the results are still open.
  CutscenePlayer::Waits->Add(&ScoreResults::IsOpen);  // of the session before
  // A maker who tries the scene alone begins as learners will. If others are there, they go on with what they do.
  QueltSceneCheck::Begins->Listen(Action<>([] {
    if (!QueltCreatorNet::Online()) return;
    // Alone, the maker gets a whole trial. With two or more people, a session begins for the maker
    // only, and the scripts start unless editing is still on.
    if (QueltCreatorNet::EveryoneNow().size() < 2) return NewSession::ForTrial();
    NewSession::For(*QueltCreatorNet::Me());
    if (!EditMode::IsOn()) NewSession::StartScripts();
  }));
}

}  // namespace Quelt::Creator
