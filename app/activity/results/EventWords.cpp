/*
 * Puts recorded session events into sentences for people. A table maps each event, as system and
 * type, to a function that looks up the name of the thing it is about and one that words it. The
 * names are used twice: Boot has Name write them into an event when it is described, and Say looks
 * them up again for the reader, falling back on the recorded one when the thing is gone. Events
 * without a row are told by whatever names they carry. QuizName, QuizResult and System serve the
 * same wording and can be called on their own.
 */
#include "app/activity/results/EventWords.h"

#include "app/activity/clues/QueltClues.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/documents/QueltDocs.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/quizzes/QuizVerdict.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/hub/QueltSessions.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"

namespace Quelt::Creator {

using UI::QueltLoc;

namespace {

// ---- names, while the things are there

std::string Dialogue(const std::string& ref) {
  // This and the lookups below return an empty string when nothing has that id. Name and Say take
  // that as "not known", so a placeholder text must not be returned here.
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
std::string Thing(const std::string& ref) {
  const RuntimeMadeObject* thing = RuntimeMadeObject::WithId(ref);
  return thing ? ElementName::Shown(*thing) : "";
}

// ---- words

struct Told {
  // These refer to values of Say and live only as long as its call, so a Told must not be kept.
  const Json& data;
  const std::string &name, &ref;  // name: of the thing, or what stands for it
  const ScoringSetup& setup;
  EventWords::Form form;
};

std::string Item(const Json& data) {
  const std::string id = TextOf(data, "item");
  const auto item = QueltItems::Known(id);
  // An item that is no longer known is called by its id, so the sentence has no gap.
  return item ? item->Name() : id;
}

std::string ScoreChange(const Told& told) {
  const ScoreDef* score = told.setup.Score(told.ref);
  std::string words = score ? score->Name() : told.name;
  // Only the whole form starts with the amount, as in "−20 Budget"; in other forms the caller gets
  // the name and the reason without it.
  if (told.form == EventWords::Whole)
    words = ScoreHud::Change(static_cast<float>(NumberOf(told.data, "delta"))) + " " + words;
  // A reason with a key is worded in the reader's language. Without one, the text that was
  // recorded as "why" is taken, and if that is empty too, the brackets are left out.
  const auto reason = Record::Read<ScoreReason>(PartOf(told.data, "reason"), Record::Blocks).OrDefault();
  const std::string why = reason.key.empty() ? TextOf(told.data, "why") : reason.Say();
  if (!why.empty()) words += " (" + why + ")";
  if (FlagOf(told.data, "clipped")) words += "  ·  " + QueltLoc::Get("score.past.clipped");
  return words;
}

std::string Badge(const Told& told) {
  const BadgeDef* badge = told.setup.Badge(told.ref);
  const std::string name = TextOf(told.data, "name");
  // The name comes from the setup if the badge is still in it, then from the event, and last from
  // its id.
  return QueltLoc::Get("score.past.badge", {badge ? badge->Name() : name.empty() ? told.ref : name});
}

std::string Helped(const Told& told) {
  const std::string text = TextOf(told.data, "text");
  // The kind of help is the ref and picks the text, so each kind needs its own entry under this
  // prefix.
  return QueltLoc::Get("score.past.helped." + told.ref, {text.empty() ? TextOf(told.data, "task") : text});
}

std::string Put(const Told& told) {
  return QueltLoc::Get(FlagOf(told.data, "right") ? "score.why.spotRight" : "score.why.spotWrong",
                       {Item(told.data), told.name});
}

// The key is a template argument, so each instance is a plain function that fits into the table. A
// string literal can't be such an argument, which is why the keys below are named arrays.
template <const char* Key>
std::string Named(const Told& told) {
  return QueltLoc::Get(Key, {told.name});
}
std::string NameIn(const Told& told) {
  // The name inside the event's data, not the one in told, which Say has worked out from the event
  // itself.
  const std::string name = TextOf(told.data, "name");
  return name.empty() ? told.ref : name;
}
constexpr char ClueFound[] = "score.past.clue";
constexpr char HuntFound[] = "score.why.huntFound", HuntDone[] = "score.why.huntDone", Opened[] = "score.past.opened",
               ReadKey[] = "score.past.read", SpotComplete[] = "score.why.spotComplete", Looked[] = "score.past.looked",
               Given[] = "score.past.given", Left[] = "score.past.quiz.leave", Launched[] = "score.past.quiz.launch",
               Target[] = "score.past.lab.target";

std::string Short(std::string_view words) { return ResultFigures::Short(words, 90, 87); }

std::string Answer(const Told& told) {
  const Json& right = PartOf(told.data, "right");
  // Pending outranks the flag: with right set to true and the review still open, the key ends in
  // "answered", not in "right". A missing flag, being no boolean, leads there as well.
  const bool waits = TextOf(told.data, "review") == QuizAnswer::Pending;  // nobody knew yet whether it is right
  const std::string key = std::string("score.past.quiz.") + (!right.is_boolean() || waits ? "answered"
                                                             : right.get<bool>()          ? "right"
                                                                                          : "wrong");
  const std::string question = TextOf(told.data, "question"), answer = TextOf(told.data, "text"),
                    points = QuizVerdict::Points(NumberOf(told.data, "points"));
  if (question.empty()) return QueltLoc::Get(key, {told.name, points});  // from before they were kept
  // The longer text takes question, answer, points and name in this order, the short one above
  // only name and points. The translations fill their gaps by position, so the order must stay.
  return QueltLoc::Get(key + ".full", {Short(question), answer.empty() ? "-" : Short(answer), points, told.name});
}

std::string Review(const Told& told) {
  const std::string key = FlagOf(told.data, "accepted") ? "score.past.quiz.accepted" : "score.past.quiz.rejected",
                    question = TextOf(told.data, "question");
  if (question.empty()) return QueltLoc::Get(key, {told.name});  // from before it was kept
  return QueltLoc::Get(key + ".full", {TextOf(told.data, "learner"), Short(question), told.name});
}

std::string Step(const Told& told) {
  const std::string text = TextOf(told.data, "text");
  // Four cases: a step with a reply was the player's choice, one without was a line they heard,
  // and each has a wording with the text and one for events that carry none.
  const bool picked = !TextOf(told.data, "reply").empty();
  if (text.empty())
    return QueltLoc::Get(picked ? "score.past.dialogue.choice" : "score.past.dialogue.line", {told.name});
  return QueltLoc::Get(picked ? "score.past.dialogue.said" : "score.past.dialogue.heard", {Short(text), told.name});
}

std::string Tool(const Told& told) {
  const std::string key = "kit.tool." + told.ref;
  // A tool without a name of its own is called by the name of the whole kit.
  return QueltLoc::Get("score.past.opened", {QueltLoc::Exists(key) ? QueltLoc::Get(key) : EventWords::System("kit")});
}

std::string ResultsSeen(const Told& told) {
  const std::string grade = TextOf(told.data, "grade");
  return grade.empty() ? QueltLoc::Get("score.past.results") : QueltLoc::Get("score.past.resultsGrade", {grade});
}

std::string Finish(const Told& told) {
  return QueltLoc::Get(FlagOf(told.data, "decided") ? "score.past.quiz.decided" : "score.past.quiz.finish",
                       {told.name, EventWords::QuizResult(told.data)});
}

std::string ListOver(const Told& told) {
  // Done only if nothing was missed and nothing skipped: 0 + 1 already gives the wording for a
  // list that is merely over.
  const bool didAll = IntOf(told.data, "missed") + IntOf(told.data, "skipped") == 0;
  return QueltLoc::Get(didAll ? "score.past.list.done" : "objectives.finished.toastOver", {told.name});
}

std::string TaskWords(const Told& told) {
  const QueltObjectives* list = QueltObjectives::Find(told.ref);
  const std::string id = TextOf(told.data, "task"), state = TextOf(told.data, "state", "done");
  const TaskDef* task = list ? list->block().Find(id) : nullptr;
  // If the list or the task is gone, the name of the event stands in for the title. A state
  // without a text is put in brackets behind it, so new states still show up.
  const std::string title = task ? task->Title() : told.name, key = "score.past.task." + state;
  return QueltLoc::Has(key) ? QueltLoc::Get(key, {title}) : title + " (" + state + ")";
}

std::string Hint(const Told& told) {
  const QueltObjectives* list = QueltObjectives::Find(told.ref);
  // Both the list and the task can have been deleted since, so each is checked before use, as in
  // Overtime below.
  const TaskDef* task = list ? list->block().Find(TextOf(told.data, "task")) : nullptr;
  return QueltLoc::Get("score.past.task.hint", {task ? task->Title() : told.name});
}

std::string Overtime(const Told& told) {
  const QueltObjectives* list = QueltObjectives::Find(told.ref);
  const TaskDef* task = list ? list->block().Find(TextOf(told.data, "task")) : nullptr;
  return QueltLoc::Get("objectives.toast.over", {task ? task->Title() : told.name});
}

std::string DialogueEnd(const Told& told) {
  const std::string outcome = TextOf(told.data, "outcome");
  return QueltLoc::Get("score.past.dialogue.end", {told.name, outcome.empty() ? "-" : outcome});
}

// A nameOf of null says that the ref is not something to look up. Say then may show the ref
// itself, while for rows with a lookup it never does.
struct Row {
  const char* event;
  std::string (*nameOf)(const std::string& ref);
  std::string (*say)(const Told& told);
};
// The event is the system, a dot and the type, spelled exactly as recorded. A new kind of event
// only needs a row here; if two had the same name, the first would win.
constexpr Row EventRows[]{
    {"score.change", nullptr, &ScoreChange},
    {"score.badge", nullptr, &Badge},
    {"score.helped", nullptr, &Helped},
    {"score.end", nullptr, [](const Told&) { return QueltLoc::Get("score.past.ended"); }},
    {"score.grade", nullptr, &ResultsSeen},
    {"quiz.launch", &Quiz, &Named<Launched>},
    {"quiz.answer", &Quiz, &Answer},
    {"quiz.leave", &Quiz, &Named<Left>},
    {"quiz.review", &Quiz, &Review},
    {"quiz.finish", &Quiz, &Finish},
    {"objectives.task", &List, &TaskWords},
    {"objectives.hint", &List, &Hint},
    {"objectives.overtime", &List, &Overtime},
    {"objectives.list", &List, &ListOver},
    {"kit.clue", &Clue, &Named<ClueFound>},
    {"kit.scan", nullptr, [](const Told& told) { return QueltLoc::Get("score.past.scan", {NameIn(told)}); }},
    {"kit.photo", nullptr, [](const Told&) { return QueltLoc::Get("score.past.photo"); }},
    {"kit.open", nullptr, &Tool},
    {"kit.pin", nullptr, [](const Told&) { return QueltLoc::Get("score.past.pin"); }},
    {"kit.calc", nullptr,
     [](const Told& told) {
       // The calculation as it was typed, then its value: "12*3" and 36 give "12*3 = 36".
       return TextOf(told.data, "sum") + " = " + QuizVerdict::Points(NumberOf(told.data, "value"));
     }},
    {"objects.info.look", &Thing, &Named<Looked>},
    {"objects.inspect.look", &Thing, &Named<Looked>},
    {"dialogue.step", &Dialogue, &Step},
    {"dialogue.end", &Dialogue, &DialogueEnd},
    {"items.spot.put", &Spot, &Put},
    {"items.spot.take", &Spot,
     [](const Told& told) { return QueltLoc::Get("score.past.spot.take", {Item(told.data), told.name}); }},
    {"items.spot.complete", &Spot, &Named<SpotComplete>},
    {"items.hunt.find", &Hunt, &Named<HuntFound>},
    {"items.hunt.done", &Hunt, &Named<HuntDone>},
    {"docs.open", &Document, &Named<Opened>},
    {"docs.read", &Document, &Named<ReadKey>},
    {"docs.given", &Document, &Named<Given>},
    {"docs.search", nullptr,
     [](const Told& told) { return QueltLoc::Get("score.past.searched", {TextOf(told.data, "text")}); }},
    {"lab.target", &Thing, &Named<Target>},
    {"lab.reaction", &Thing,
     [](const Told& told) {
       return QueltLoc::Get("score.past.lab.reaction", {TextOf(told.data, "reaction"), told.name});
     }},
    {"lab.dice", nullptr,
     [](const Told& told) {
       // Without the cast, the total would go into the text as a floating point number.
       return QueltLoc::Get("score.past.lab.dice", {static_cast<int>(NumberOf(told.data, "total"))});
     }},
};

const Row* Find(const Json& event) {
  const std::string name = TextOf(event, "sys") + "." + TextOf(event, "type");
  const auto row = std::ranges::find(EventRows, name, &Row::event);
  // Null for an event without a row; Name then leaves it as it is, and Say turns to Plain.
  return row == std::end(EventRows) ? nullptr : row;
}

// For an event that nobody has words for: its values that have a name. Ids say nothing to people.
std::string Plain(const Json& event) {
  std::vector<std::string> all{EventWords::System(TextOf(event, "sys")), TextOf(event, "name"),
                               TextOf(PartOf(event, "data"), "name")};
  // Missing values come as empty strings and are dropped before joining, so no separator stands
  // without words beside it.
  std::erase(all, "");
  return Text::Join(all, "  ·  ");
}

void Name(Json& event) {
  const Row* row = Find(event);
  const std::string name = row && row->nameOf ? row->nameOf(TextOf(event, "ref")) : "";
  // Written only when something was found, so a name that the event already carries isn't wiped
  // out. Say later reads this field as the recorded name.
  if (!name.empty()) event["name"] = name;
}

}  // namespace

// From here on events get their names while the things still exist, which Say relies on once they
// are gone.
void EventWords::Boot() { QueltSessions::DescribeEvent->Listen(Action<Json&>(&Name)); }

std::string EventWords::QuizName(const std::string& quiz, const std::string& recorded) {
  const auto known = QueltQuizzes::Known(quiz);
  // If the recorded name is one of the titles in any language, the quiz wasn't renamed and can be
  // called as the reader knows it: recorded as "Brücken" with the titles "Brücken" and "Bridges",
  // it takes the current name. A title that matches none of them stays as recorded, as does that
  // of an unknown quiz.
  const bool same = known && std::ranges::any_of(known->title.ByLanguage,
                                                 [&](const auto& title) { return title.second == recorded; });
  return same ? known->Name() : recorded;
}

std::string EventWords::QuizResult(const Json& finish) {
  const double total = NumberOf(finish, "total");
  const int right = IntOf(finish, "right");
  // Without points to reach, the result is how many were right of those asked, with the plural
  // chosen by the number right. This also keeps a total of 0 out of the wording with points and
  // percent.
  if (total <= 0) return QueltLoc::Plural("quiz.end.right", right, {right, IntOf(finish, "asked")});
  return QueltLoc::Get("score.past.quiz.result",
                       {QuizVerdict::Points(NumberOf(finish, "score")), QuizVerdict::Points(total),
                        Numbers::RoundToInt(NumberOf(finish, "percent"))});
}

std::string EventWords::System(const std::string& sys) {
  const std::string key = "score.sys." + sys;
  // A system without a text is shown by its raw name, so the result is only empty if sys is.
  return QueltLoc::Has(key) ? QueltLoc::Get(key) : sys;
}

std::string EventWords::Say(const Json& event, const ScoringSetup& setup, Form form) {
  const Row* row = Find(event);
  const Json& data = PartOf(event, "data");
  // Has to come before row is used below. The setup and the form play no part for such events.
  if (!row) return Plain(event);
  const std::string ref = TextOf(event, "ref");
  // Recorded in the language of whoever did it. What is still here is called as the reader knows it; documents are only
  // known here once somebody has opened them.
  const std::string now = row->nameOf ? row->nameOf(ref) : "";
  std::string name = TextOf(event, "name");
  // A recorded quiz name goes through QuizName, so a renamed quiz keeps the name it had then. For
  // other things the current name wins: recorded as "Tür" and now called "Door", it is told as
  // "Door". With nothing recorded, the current name is taken for all of them, even if it is empty.
  if (row->nameOf == &Quiz && !name.empty())
    name = QuizName(ref, name);
  else if (name.empty() || (!now.empty() && row->nameOf != &Document))
    name = now;
  // Only rows with a lookup hide the id behind the name of the system; for the others the ref is
  // all there is, and ScoreChange relies on it for a score missing from the setup.
  if (name.empty()) name = row->nameOf ? System(TextOf(event, "sys")) : ref;  // it is gone, and ids say nothing
  return row->say({data, name, ref, setup, form});
}

}  // namespace Quelt::Creator
