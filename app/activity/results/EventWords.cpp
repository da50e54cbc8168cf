#include "app/activity/results/EventWords.h"

#include "app/activity/clues/QueltClues.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/making/hub/QueltSessions.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

// ---- names, while the things are there

std::string Dialogue(const std::string& ref) {
  const auto dialogue = QueltDialogues::Library().Known(ref);
  return dialogue ? dialogue->title.Get() : "";
}
std::string Spot(const std::string& ref) {
  const QueltDropSpot* spot = QueltDropSpot::Find(ref);
  return spot ? spot->Name() : "";
}
std::string Hunt(const std::string& ref) {
  const QueltHunt* hunt = QueltHunt::Find(ref);
  return hunt ? hunt->Title() : "";
}
std::string Quiz(const std::string& ref) {
  const auto quiz = QueltQuizzes::Known(ref);
  return quiz ? quiz->Name() : "";
}
std::string List(const std::string& ref) {
  const QueltObjectives* list = QueltObjectives::Find(ref);
  return list ? list->Title() : "";
}
std::string Clue(const std::string& ref) {
  const auto clue = QueltClues::Find(ref);
  return clue ? clue->def.title.Get() : "";
}
std::string Document(const std::string& ref) { return QueltDocs::NameOf(ref); }

// ---- words

struct Told {
  const Json& data;
  const std::string &name, &ref;  // name: of the thing, or what stands for it
  const ScoringSetup& setup;
};

std::string Item(const Json& data) {
  const std::string id = TextOf(data, "item");
  const auto item = QueltItems::Known(id);
  return item ? item->Name() : id;
}

std::string ScoreChange(const Told& told) {
  const ScoreDef* score = told.setup.Score(told.ref);
  std::string words =
      ScoreHud::Change(static_cast<float>(NumberOf(told.data, "delta"))) + " " + (score ? score->Name() : told.name);
  const auto reason = Record::Read<ScoreReason>(PartOf(told.data, "reason"), Record::Blocks).OrDefault();
  const std::string why = reason.key.empty() ? TextOf(told.data, "why") : reason.Say();
  if (!why.empty()) words += " (" + why + ")";
  if (FlagOf(told.data, "clipped")) words += "  ·  " + QueltLoc::Get("score.past.clipped");
  return words;
}

std::string Badge(const Told& told) {
  const BadgeDef* badge = told.setup.Badge(told.ref);
  const std::string name = TextOf(told.data, "name");
  return QueltLoc::Get("score.past.badge", {badge ? badge->Name() : name.empty() ? told.ref : name});
}

std::string Helped(const Told& told) {
  const std::string text = TextOf(told.data, "text");
  return QueltLoc::Get("score.past.helped." + told.ref, {text.empty() ? TextOf(told.data, "task") : text});
}

std::string Put(const Told& told) {
  return QueltLoc::Get(FlagOf(told.data, "right") ? "score.why.spotRight" : "score.why.spotWrong",
                       {Item(told.data), told.name});
}

template <const char* Key>
std::string Named(const Told& told) {
  return QueltLoc::Get(Key, {told.name});
}
std::string NameIn(const Told& told) {
  const std::string name = TextOf(told.data, "name");
  return name.empty() ? told.ref : name;
}
constexpr char ListDone[] = "score.past.list.done", ClueFound[] = "score.past.clue";
constexpr char HuntFound[] = "score.why.huntFound", HuntDone[] = "score.why.huntDone", Opened[] = "score.past.opened",
               ReadKey[] = "score.past.read", SpotComplete[] = "score.why.spotComplete",
               ChoiceKey[] = "score.past.dialogue.choice";

std::string Answer(const Told& told) {
  const Json& right = PartOf(told.data, "right");
  const char* key = !right.is_boolean() ? "answered" : right.get<bool>() ? "right" : "wrong";
  return QueltLoc::Get(std::string("score.past.quiz.") + key,
                       {told.name, EventWords::Points(NumberOf(told.data, "points"))});
}

std::string Finish(const Told& told) {
  const auto points = [&](const char* name) { return EventWords::Points(NumberOf(told.data, name)); };
  return QueltLoc::Get("score.past.quiz.finish", {told.name, points("score"), points("total"),
                                                  Numbers::RoundToInt(NumberOf(told.data, "percent"))});
}

std::string TaskWords(const Told& told) {
  const QueltObjectives* list = QueltObjectives::Find(told.ref);
  const std::string id = TextOf(told.data, "task"), state = TextOf(told.data, "state", "done");
  const TaskDef* task = list ? list->block().Find(id) : nullptr;
  const std::string title = task ? task->Title() : told.name, key = "score.past.task." + state;
  return QueltLoc::Has(key) ? QueltLoc::Get(key, {title}) : title + " (" + state + ")";
}

std::string Hint(const Told& told) {
  const QueltObjectives* list = QueltObjectives::Find(told.ref);
  const TaskDef* task = list ? list->block().Find(TextOf(told.data, "task")) : nullptr;
  return QueltLoc::Get("score.past.task.hint", {task ? task->Title() : told.name});
}

std::string DialogueEnd(const Told& told) {
  const std::string outcome = TextOf(told.data, "outcome");
  return QueltLoc::Get("score.past.dialogue.end", {told.name, outcome.empty() ? "-" : outcome});
}

struct Row {
  const char* event;
  std::string (*nameOf)(const std::string& ref);
  std::string (*say)(const Told& told);
};
constexpr Row EventRows[]{
    {"score.change", nullptr, &ScoreChange},
    {"score.badge", nullptr, &Badge},
    {"score.helped", nullptr, &Helped},
    {"score.end", nullptr, [](const Told&) { return QueltLoc::Get("score.past.ended"); }},
    {"quiz.answer", &Quiz, &Answer},
    {"quiz.finish", &Quiz, &Finish},
    {"objectives.task", &List, &TaskWords},
    {"objectives.hint", &List, &Hint},
    {"objectives.list", &List, &Named<ListDone>},
    {"kit.clue", &Clue, &Named<ClueFound>},
    {"kit.scan", nullptr, [](const Told& told) { return QueltLoc::Get("score.past.scan", {NameIn(told)}); }},
    {"kit.photo", nullptr, [](const Told&) { return QueltLoc::Get("score.past.photo"); }},
    {"dialogue.step", &Dialogue, &Named<ChoiceKey>},
    {"dialogue.end", &Dialogue, &DialogueEnd},
    {"items.spot.put", &Spot, &Put},
    {"items.spot.complete", &Spot, &Named<SpotComplete>},
    {"items.hunt.find", &Hunt, &Named<HuntFound>},
    {"items.hunt.done", &Hunt, &Named<HuntDone>},
    {"docs.open", &Document, &Named<Opened>},
    {"docs.read", &Document, &Named<ReadKey>},
};

const Row* Find(const Json& event) {
  const std::string name = TextOf(event, "sys") + "." + TextOf(event, "type");
  const auto row = std::ranges::find(EventRows, name, &Row::event);
  return row == std::end(EventRows) ? nullptr : row;
}

// Of an event that nobody has words for.
std::string Plain(const Json& event) {
  constexpr size_t Most = 4;
  std::vector<std::string> all{TextOf(event, "type"), TextOf(event, "ref")};
  const Json& data = PartOf(event, "data");
  size_t count = 0;
  for (const auto& [key, value] : data.items()) {
    if (!data.is_object() || count++ >= Most) break;
    if (!value.is_structured() && !value.is_null())
      all.push_back(key + ": " + (value.is_string() ? value.get<std::string>() : WriteJson(value)));
  }
  std::erase(all, "");
  return Text::Join(all, "  ·  ");
}

void Name(Json& event) {
  const Row* row = Find(event);
  const std::string name = row && row->nameOf ? row->nameOf(TextOf(event, "ref")) : "";
  if (!name.empty()) event["name"] = name;
}

}  // namespace

void EventWords::Boot() { QueltSessions::DescribeEvent->Listen(Action<Json&>(&Name)); }

std::string EventWords::Points(double points) { return Numbers::Format(points, "0.#", UI::QueltNumbers::Shown()); }

std::string EventWords::System(const std::string& sys) {
  const std::string key = "score.sys." + sys;
  return QueltLoc::Has(key) ? QueltLoc::Get(key) : sys;
}

std::string EventWords::Say(const Json& event, const ScoringSetup& setup) {
  const Row* row = Find(event);
  const Json& data = PartOf(event, "data");
  if (!row || (std::string_view(row->event) == "dialogue.step" && TextOf(data, "reply").empty())) return Plain(event);
  const std::string ref = TextOf(event, "ref");
  std::string name = TextOf(event, "name");
  if (name.empty() && row->nameOf) name = row->nameOf(ref);
  if (name.empty()) name = ref;
  return row->say({data, name, ref, setup});
}

}  // namespace Quelt::Creator
