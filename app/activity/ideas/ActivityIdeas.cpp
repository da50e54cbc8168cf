#include "app/activity/ideas/ActivityIdeas.h"

#include "app/activity/conditions/TaskCondition.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/lines/DialogueLibrary.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/studio/CutsceneEditor.h"
#include "app/activity/questions/QuestionTypes.h"
#include "app/activity/quizzes/QuizLaunch.h"
#include "app/activity/quizzes/QuizLibrary.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/activity/scoring/ScoreEvents.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/templates/QueltRecipes.h"
#include "base/Merge.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

namespace {

using It = Own<NewActivity>;
using Arguments = UI::QueltLoc::Arguments;
using Writer = QueltFlowWriter;

// ---- words

std::string Here() { return UI::QueltLoc::Language() == "fr" ? "fr" : "en"; }
std::string Other() { return Here() == "fr" ? "en" : "fr"; }

LocText InBoth(std::string_view key, const Arguments& arguments = {}) {
  LocText text;
  for (const std::string& language : {Here(), Other()})
    text.Set(language, UI::QueltLoc::GetIn(language, key, arguments));
  return text;
}

std::string Words(std::string_view key, const Arguments& arguments = {}) { return UI::QueltLoc::Get(key, arguments); }

// ---- documents

// In the library until it turns out that the rest can't be made.
template <class Def>
void Keep(NewActivity& activity, QueltLibraryStore<Def>& library, const std::string& id) {
  activity.placed.emplace_back([id] { QueltOrganizer::UsedHere(std::string(Def::Kind), id); });
  activity.failed.emplace_back([&library, id] { library.Delete(id).Forget(); });
}

// Its id, or nothing.
Task<std::string> NewQuiz(It activity, std::string kind, std::string question, std::string name) {
  QuizDef quiz = QuizLibrary::Blank(Words(name), kind, Here(), {Other()});
  QuizItem& first = quiz.items.front();
  first.text = InBoth(question);
  QuizWords answers;
  for (const auto& [id, key] : {std::pair{"a", "ideas.quiz.right"}, std::pair{"b", "ideas.quiz.wrong"}}) {
    answers.push_back(QuestionTypes::Word(id, Here(), "", answers.empty()));
    answers.back().text = InBoth(key);
  }
  QuestionTypes::SetWords(first.data, "choices", answers);
  const QuizLibrary::Store::Made made = co_await QuizLibrary::Create(std::move(quiz));
  if (!made.document) co_return "";
  const std::string id = made.document->id;
  Keep(*activity, QuizLibrary::Library(), id);
  activity->next.push_back({"ideas.next.writeQuiz", "edit", Action<>([id] {
                              QueltLibrary::Open(QuizDef::Kind);
                              if (const auto quiz = QuizLibrary::FindMine(id)) QuizzesSection::Current().Open(*quiz);
                            })});
  co_return id;
}

Task<std::string> NewDialogue(It activity, std::string name, std::string line) {
  DialogueDef dialogue = DialogueLibrary::Blank(Words(name), Here());
  const auto says = std::ranges::find(dialogue.nodes, std::string_view(DialogueNode::Line), &DialogueNode::type);
  if (says != dialogue.nodes.end()) says->text.Set(Here(), Words(line));
  const auto speaker =
      std::ranges::find(dialogue.speakers, std::string_view(DialogueSpeaker::Character), &DialogueSpeaker::kind);
  if (speaker != dialogue.speakers.end()) {  // nobody stands there yet
    speaker->kind = DialogueSpeaker::Narrator;
    speaker->name.Set(Here(), Words(name));
  }
  const DialogueLibrary::Store::Made made = co_await DialogueLibrary::Library().Create(std::move(dialogue));
  if (!made.document) co_return "";
  const std::string id = made.document->id;
  Keep(*activity, DialogueLibrary::Library(), id);
  activity->next.push_back({"ideas.next.writeDialogue", "edit", Action<>([id] {
                              QueltLibrary::Open(DialogueDef::Kind);
                              if (const auto mine = DialogueLibrary::FindMine(id))
                                DialoguesSection::Current().Open(*mine);
                            })});
  co_return id;
}

// ---- what stands there

std::string AddPoint(NewActivity& activity, const std::string& name, float ahead, float aside = 0) {
  return activity.Add("point", name, Json::object(), ahead, aside);
}

// A list of tasks, while it is written.
struct Tasks {
  Json block = Json::object();
  std::string Add(std::string_view key, std::string kind, std::string target, const Arguments& arguments = {}) {
    const std::string id = Merge::NewId("task_");
    Json task{{"id", id},
              {"title", Record::ToTree(InBoth(key, arguments))},
              {"done", Record::ToTree(TaskCondition{.kind = kind, .target = std::move(target)})}};
    if (kind == "reach") task["guide"] = {{"aids", {"arrow"}}};
    block["tasks"].push_back(std::move(task));
    return id;
  }
  void AddPlace(std::string_view key, const std::string& point, const Arguments& arguments = {}) {
    Add(key, "reach", "point:" + point, arguments);
  }
  std::string Place(NewActivity& activity, std::string_view name) {
    block["title"] = Record::ToTree(InBoth(name));
    return activity.Add("objectives", Words(name), std::move(block), 3);
  }
};

NewActivity::Next Move(const char* key, const std::string& element) {
  return NewActivity::Show(key, "open_with", element);
}

void AddVisit(NewActivity& activity) {
  Tasks tasks;
  std::string first;
  for (const int i : {1, 2}) {
    const std::string point =
        AddPoint(activity, activity.NameOfNext("point"), i == 1 ? 5.0f : 8.0f, i == 1 ? -3.0f : 3.0f);
    if (first.empty()) first = point;
    tasks.AddPlace("ideas.visit.task", point, {i});
  }
  const std::string list = tasks.Place(activity, "ideas.visit");
  activity.next.push_back(NewActivity::Show("ideas.next.renameTasks", "edit", list));
  activity.next.push_back(Move("ideas.next.movePoints", first));
}

// A film of what one sees now, which the page plays as it starts. Answers its id.
std::string AddStory(NewActivity& activity) {
  const std::string name = Words("ideas.story");
  CutsceneBlock film;
  film.name = name;
  film.length = 6;
  ShotClip& shot = film.shots.emplace_back();
  shot.id = "s1";
  shot.len = film.length;
  shot.name = Words("present.shot.defaultName", {1});
  if (const Camera* eye = Camera::Main()) shot.from = CameraPose::Of(eye->node().position(), eye->node().rotation());
  for (const char* direction : {FadeClip::In, FadeClip::Out}) {
    FadeClip& fade = film.fades.emplace_back();
    fade.id = film.FreeId("f");
    fade.dir = direction;
    fade.len = 1;
    fade.at = direction == FadeClip::In ? 0 : film.length - fade.len;
  }
  const std::string id = activity.Add(QueltCutscene::Kind, name, Record::ToTree(film, Record::Blocks), 2);
  activity.AddPage(name, {Writer::WhenPageStarts({Writer::PlayCutscene(id)})});
  return id;
}

// ---- who plays

// What it changes is saved together with what stands there, and comes back as it was where that fails.
void ChangePlayers(NewActivity& activity, const std::function<void()>& change) {
  activity.failed.emplace_back([before = QueltPlayers::Setup()] {
    auto draft = QueltPlayers::Edit();
    *draft = PlayersSetup(before);
    QueltPlayers::SaveSetup(draft);
  });
  change();
}

void AddRoles(NewActivity& activity, std::string_view example) {
  activity.next.push_back({"ideas.next.people", "groups", Action<>([] { QueltEditRail::OpenTool("players"); })});
  const PlayersSetup& setup = QueltPlayers::Setup();
  if (setup.HasRoles() || setup.HasTeams()) return;
  ChangePlayers(activity, [&] { QueltPlayerSetupPanel::ExampleNow(example); });
}

void ChangeScoring(NewActivity& activity, const std::function<void(ScoringSetup&)>& change) {
  ChangePlayers(activity, [&] {
    auto players = QueltPlayers::Edit();
    ScoringSetup scoring = Record::Read<ScoringSetup>(players->scoring, Record::Blocks).OrDefault();
    change(scoring);
    scoring.used = true;
    players->scoring = Record::ToTree(scoring, Record::Blocks);
    QueltPlayers::SaveSetup(players);
  });
}

// ---- the activities

Task<bool> QuizInArea(It activity) {
  const std::string quiz = co_await NewQuiz(activity, QuizDef::Graded, "ideas.quiz.question", "ideas.quiz.name");
  if (quiz.empty()) co_return false;
  const std::string area = activity->AddArea(Words("ideas.quizZone"), Writer::StartQuiz(quiz, Writer::Whoever));
  activity->next.push_back(Move("ideas.next.moveZone", area));
  activity->next.push_back(NewActivity::SeeScripts());
  activity->next.push_back(NewActivity::TryIt());
  co_return true;
}

Task<bool> GuidedVisit(It activity) {
  AddVisit(*activity);
  activity->next.push_back(NewActivity::TryIt());
  co_return true;
}

Task<bool> OpeningStory(It activity) {
  const std::string film = AddStory(*activity);
  activity->next.push_back({"ideas.next.editStory", "movie", Action<>([film] {
                              if (QueltCutscene* story = QueltCutscene::Get(film)) CutsceneEditor::Open(*story);
                            })});
  activity->next.push_back(NewActivity::SeeScripts());
  co_return true;
}

Task<bool> GuidedTour(It activity) {
  AddStory(*activity);
  AddVisit(*activity);
  AddRoles(*activity, "guide");
  activity->next.push_back(NewActivity::TryIt());
  co_return true;
}

Task<bool> Classroom(It activity) {
  const std::string quiz = co_await NewQuiz(activity, QuizDef::Graded, "ideas.quiz.question", "ideas.quiz.name");
  if (quiz.empty()) co_return false;
  AddRoles(*activity, "teacher");
  activity->next.push_back({"ideas.next.launch", "play_arrow", Action<>([quiz] { QuizLaunch::Open(quiz).Forget(); })});
  co_return true;
}

Task<bool> TeamChallenge(It activity) {
  const std::string quiz = co_await NewQuiz(activity, QuizDef::Practice, "ideas.quiz.question", "ideas.quiz.name");
  if (quiz.empty()) co_return false;
  Tasks tasks{{{"scope", "team"}}};
  const std::string list = tasks.Place(*activity, "ideas.teams");
  const std::string area = activity->AddArea(Words("ideas.teams"), Writer::StartQuiz(quiz, Writer::Whoever));
  activity->next.push_back(NewActivity::Show("ideas.next.addTasks", "flag", list));
  activity->next.push_back(Move("ideas.next.moveZone", area));
  AddRoles(*activity, "teams");
  co_return true;
}

Task<bool> EscapeRoom(It activity) {
  const std::string riddle =
      co_await NewQuiz(activity, QuizDef::Practice, "ideas.escape.riddle", "ideas.escape.riddlePage");
  if (riddle.empty()) co_return false;
  const std::string clue = AddPoint(*activity, Words("ideas.escape.clue"), 5, -3);
  const std::string exit = AddPoint(*activity, Words("ideas.escape.exit"), 14);
  const std::string gate =
      activity->Add("gate", Words("ideas.escape.gate"), {{"kind", "barrier"}, {"starts", "closed"}}, 11);
  activity->AddArea(Words("ideas.escape.riddlePage"), Writer::StartQuiz(riddle, Writer::Whoever));
  Tasks tasks{{{"show", "oneAtATime"}}};
  tasks.AddPlace("ideas.escape.task.clue", clue);
  const std::string solved = tasks.Add("ideas.escape.task.riddle", "quiz", riddle);
  tasks.AddPlace("ideas.escape.task.exit", exit);
  const std::string list = tasks.Place(*activity, "ideas.escape");
  activity->AddPage(
      Words("ideas.escape.opensPage"),
      {Writer::When(Writer::Block("trigger_task_done", {{"task", list + "/" + solved}}),
                    {Writer::Block("zones_open_gate", {{"gate", gate}, {"audience", Writer::Everyone}})})});
  activity->next.push_back(Move("ideas.next.movePoints", clue));
  activity->next.push_back(Move("ideas.next.moveGate", gate));
  activity->next.push_back(NewActivity::TryIt());
  co_return true;
}

Task<bool> SafetyTraining(It activity) {
  const std::string quiz =
      co_await NewQuiz(activity, QuizDef::Graded, "ideas.safety.question", "ideas.safety.quizPage");
  if (quiz.empty()) co_return false;
  Tasks tasks{{{"show", "checklist"}}};
  std::string first;
  for (const auto& [number, ahead, aside] : {std::tuple{1, 5, -4}, std::tuple{2, 8, 0}, std::tuple{3, 5, 4}}) {
    const std::string hazard = AddPoint(*activity, Words("ideas.safety.hazard", {number}), static_cast<float>(ahead),
                                        static_cast<float>(aside));
    tasks.AddPlace("ideas.safety.task.hazard", hazard, {number});
    if (first.empty()) first = hazard;
  }
  activity->AddArea(Words("ideas.safety.quizPage"), Writer::StartQuiz(quiz, Writer::Whoever));
  tasks.Add("ideas.safety.task.quiz", "quiz", quiz);
  const std::string list = tasks.Place(*activity, "ideas.safety");
  activity->next.push_back(Move("ideas.next.moveHazards", first));
  activity->next.push_back(NewActivity::Show("ideas.next.renameTasks", "edit", list));
  AddRoles(*activity, "trainer");
  ChangeScoring(*activity, [&](ScoringSetup& scoring) {
    scoring.grade = {.on = true, .style = GradeSetup::Pass, .basis = "points", .thresholds = {60}};
    scoring.rules.push_back(
        {.id = Merge::NewId("rule_"), .when = "quiz.finished", .target = quiz, .score = "points", .useValue = true});
  });
  activity->next.push_back(NewActivity::TryIt());
  co_return true;
}

Task<bool> ShopFloor(It activity) {
  const std::string customer = co_await NewDialogue(activity, "ideas.shop.dialogue", "ideas.shop.says");
  if (customer.empty()) co_return false;
  const std::string shelves = AddPoint(*activity, Words("ideas.shop.shelves"), 6, -4);
  const std::string till =
      activity->AddArea(Words("ideas.shop.tillPage"), Writer::StartDialogue(customer, Writer::Whoever));
  Tasks tasks{{{"show", "oneAtATime"}}};
  tasks.AddPlace("ideas.shop.task.shelves", shelves);
  tasks.Add("ideas.shop.task.customer", "dialogue", customer);
  tasks.Place(*activity, "ideas.shop");
  ChangeScoring(*activity, [&](ScoringSetup& scoring) {
    scoring.rules = ScoreEvents::Rules(scoring);  // what counts by itself goes on beside the new one
    if (!scoring.Score("money")) {
      ScoreDef money;
      money.id = "money";
      money.name = InBoth("ideas.shop.money");
      money.start = 100;
      money.min = 0;
      money.shown = ScoreDef::Money;
      money.color = "#34D399";
      scoring.scores.push_back(std::move(money));
    }
    scoring.rules.push_back(
        {.id = Merge::NewId("rule_"), .when = "dialogue.end", .target = customer, .score = "money", .amount = 10});
  });
  activity->next.push_back({"ideas.next.addItems", "inventory_2", Action<>([] { QueltEditRail::OpenTool("items"); })});
  activity->next.push_back(Move("ideas.next.moveTill", till));
  activity->next.push_back(NewActivity::TryIt());
  co_return true;
}

}  // namespace

void AddActivityIdeas() {
  const char *quiz = "quiz_start", *task = "trigger_task_done", *gate = "zones_open_gate", *talk = "dialogues_start",
             *film = "present_cutscene";
  QueltRecipes::Add({"quizZone", "school", false, {quiz}, &QuizInArea});
  QueltRecipes::Add({"visit", "flag", false, {task}, &GuidedVisit});
  QueltRecipes::Add({"story", "movie", false, {film}, &OpeningStory});
  QueltRecipes::Add({"classroom", "groups", true, {quiz}, &Classroom});
  QueltRecipes::Add({"tour", "explore", true, {film, task}, &GuidedTour});
  QueltRecipes::Add({"teams", "trophy", true, {quiz, task}, &TeamChallenge});
  QueltRecipes::Add({"escape", "key", true, {quiz, task, gate}, &EscapeRoom});
  QueltRecipes::Add({"safety", "warning", true, {quiz, task}, &SafetyTraining});
  QueltRecipes::Add({"shop", "shopping_bag", true, {talk, task}, &ShopFloor});
}

}  // namespace Quelt::Creator
