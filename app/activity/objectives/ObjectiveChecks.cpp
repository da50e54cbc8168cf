/*
 * Looks through the scene for what keeps people from doing their tasks, and for what nothing ever
 * brings up. Each finder goes through the lists, items, gates or documents that are there and
 * returns entries with a name and mostly a way to get to the spot. They keep no state between
 * calls, so an answer fits the scene as it is at that moment. Register hands them to
 * QueltSceneCheck, each with a text key. ProblemOf judges a single task and is what
 * TasksThatNobodyCanDo builds on.
 */
#include "app/activity/objectives/ObjectiveChecks.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/gates/QueltGate.h"
#include "app/activity/hunts/QueltHunt.h"
#include "app/activity/items/ItemSupply.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/objectives/BuiltInConditions.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskObstacles.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/quizzes/QuizChecks.h"
#include "app/activity/quizzes/QuizTask.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/making/documents/DocumentsHere.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

using All = std::vector<QueltSceneCheck::Unfinished>;

// ---- lists and their tasks

// The list is an invisible thing on the floor: one gets to the task itself, where the fault is marked.
Action<> GoTo(QueltObjectives& list, const std::string& task = {}) {
  // The action runs later than it is made, and the list may be gone by then. So it holds a Ref
  // that is tested first, and its own copy of the task's id.
  return Action<>([list = Ref<QueltObjectives>(list), task] {
    if (!list) return;
    CreatorEdit::choose.Get()(list->element(), false);
    QueltInspectorTabs::OpenSoon(QueltObjectives::Kind);
    TaskWindow::Open(*list, task, true);
  });
}

All ListsWithoutTasks() {
  All found;
  for (QueltObjectives* list : QueltObjectives::Present()) {
    if (list->block().tasks.empty()) found.push_back({.name = list->Name(), .show = GoTo(*list)});
  }
  return found;
}

All ListsThatNothingStarts() {
  constexpr std::string_view Starts[]{"objectives_start"};
  All found;
  for (QueltObjectives* list : QueltObjectives::Present()) {
    // A script block counts if it names the list by its id or by its name. A role refers to it by
    // id alone, which is why names[0] has to stay the id.
    const std::string names[]{list->Id(), list->Name()};
    const bool isStarted = list->block().starts != ObjectiveBlock::StartsScript ||
                           std::ranges::any_of(QueltPlayers::Setup().roles,
                                               [&](const RoleDef& role) { return role.does.objectives == names[0]; }) ||
                           SceneBlocks::HasFor(Starts, names);
    // A list without tasks is left to ListsWithoutTasks, so that it isn't marked twice.
    if (!isStarted && !list->block().tasks.empty()) found.push_back({.name = list->Name(), .show = GoTo(*list)});
  }
  return found;
}

// "Take a photo of the sign (Tasks 1)".
All TasksThatNobodyCanDo() {
  All found;
  for (QueltObjectives* list : QueltObjectives::Present()) {
    for (const TaskDef* task : list->block().All()) {
      // The problem is a text key, not a sentence. It becomes the entry's lineKey, so two tasks
      // under the same check can each show their own reason.
      std::string problem = ObjectiveChecks::ProblemOf(*list, *task);
      if (problem.empty()) continue;
      // If somebody has nothing to say, the fault lies with that character and not with the task,
      // so the entry leads to them. When no such character is found, this stays null and the entry
      // leads to the task.
      const QueltCharacter* silent =
          problem == BuiltInConditions::NoTalk ? QueltCharacter::Find(task->done.Target()) : nullptr;
      // What the condition itself offers for mending comes first, then the silent character, then
      // the task in its window. The element is left null whenever there is an action.
      Action<> show = TaskConditions::Get(task->done.kind).Mend(task->done);
      if (!show && !silent) show = GoTo(*list, task->id);
      found.push_back({.name = task->Title() + " (" + list->Name() + ")",
                       .element = Ref<RuntimeMadeObject>(show ? nullptr : &silent->element()),
                       .tab = silent ? CharacterPlacement::Block : "",
                       .lineKey = std::move(problem),
                       .show = show});
    }
  }
  return found;
}

// What is put into a shared place counts for all; into their own, each puts one. What a control is to be used with,
// each has in their hand, unless the task waits for its state alone.
bool EachNeedsOne(const TaskCondition& done) {
  // The spot is only looked up for "put". One that can't be found counts as shared, so the answer
  // is false for it.
  const QueltDropSpot* spot = done.kind == "put" ? QueltDropSpot::Find(done.Target()) : nullptr;
  return done.kind == "carry" || (done.kind == "use" && done.Extra().empty()) || (spot && spot->block().IsPersonal());
}

// What is taken can't be photographed or scanned while it is in a bag.
std::vector<QueltItem*> OnlyForOne(const TaskCondition& done) {
  // "put" has to be asked first, since its items come from the condition as a whole. "carry" and
  // "use" go by the one item that the condition is about.
  if (EachNeedsOne(done) && done.kind == "put") return BuiltInConditions::OnlyForOne(done);
  if (EachNeedsOne(done)) return ItemSupply::OnlyForOne(BuiltInConditions::ItemFor(done));
  constexpr std::string_view Object = "object:";
  const bool isSeen = (done.kind == "photo" || done.kind == "scan") && done.Target().starts_with(Object);
  // What follows the prefix is the item's id: "object:lamp" looks for "lamp". A target without the
  // prefix gives no item and so an empty result.
  QueltItem* item = isSeen ? QueltItem::Find(done.Target().substr(Object.size())) : nullptr;
  return item && item->block().IsOnlyOne() ? std::vector{item} : std::vector<QueltItem*>();
}

// Where everybody has the task for themselves, others would wait for what the first one has taken.
All ItemsForOneAlone() {
  All found;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    // Teams share a list only among themselves. With two teams, the second would still wait for
    // what the first has taken, so such a list is looked at like a personal one; with one team or
    // none it is skipped like any shared list.
    const bool isForTeams = list->block().scope == ObjectiveBlock::Team && QueltPlayers::Setup().teams.size() > 1;
    if (list->block().IsShared() && !isForTeams) continue;
    for (const TaskDef* task : list->block().All()) {
      // A task with steps is closed through them, so its own condition doesn't matter.
      if (!task->steps.empty()) continue;
      for (const QueltItem* item : OnlyForOne(task->done))
        found.push_back({item->Name() + " (" + task->Title() + ")", item->element(), QueltItem::Kind});
    }
  }
  return found;
}

// Such a thing can only be taken while a task or a hunt asks for it.
All ItemsThatNobodyAsksFor() {
  All found;
  for (const QueltItem* item : QueltItem::Present()) {
    if (item->block().take != ItemBlock::TakeWhenAsked) continue;
    const ItemUnit unit = item->Unit();
    // One task in any list, or one hunt, is enough. The comparison goes by the item's unit and not
    // by the item itself.
    const bool isAsked =
        std::ranges::any_of(QueltObjectives::Present(),
                            [&](const QueltObjectives* list) {
                              return std::ranges::any_of(list->block().All(), [&](const TaskDef* task) {
                                return BuiltInConditions::AsksFor(task->done, unit);
                              });
                            }) ||
        std::ranges::any_of(QueltHunt::Present(), [&](const QueltHunt* hunt) { return hunt->Seeks(unit); });
    if (!isAsked) found.push_back({item->Name(), item->element(), QueltItem::Kind});
  }
  return found;
}

// A door is open for whoever carries its key. That can be meant: one opens it for all.
All KeysForOneAlone() {
  All found;
  for (const QueltGate* gate : QueltGate::Present()) {
    for (const QueltItem* key : ItemSupply::OnlyForOne(gate->KeyFor(nullptr)))
      found.push_back({key->Name() + " (" + gate->Name() + ")", key->element(), QueltItem::Kind});
  }
  return found;
}

// ---- quizzes and dialogues of this scene

bool AnyTaskAsks(std::string_view kind, std::string_view target) {
  return std::ranges::any_of(QueltObjectives::Present(), [&](const QueltObjectives* list) {
    return std::ranges::any_of(list->block().All(), [&](const TaskDef* task) {
      return task->done.kind == kind && task->done.Target() == target;
    });
  });
}

All QuizzesThatNothingStarts() {
  return DocumentsHere<QuizzesSection>(QuizLibrary::Here(), [](const QuizDef& quiz) {
    // A quiz is in use if a task waits for exactly this id, or if a script starts it. Either one
    // keeps it out of the result.
    return !AnyTaskAsks("quiz", quiz.id) && !QuizTask::ScriptStarts(quiz.id);
  });
}

All DialoguesThatNobodyBegins() {
  return DocumentsHere<DialoguesSection>(
      DialogueLibrary::Here(), [](const DialogueDef& dialogue) { return !BuiltInConditions::CanBegin(dialogue.id); });
}

// ---- languages

bool IsIn(const QuizDef& quiz, const std::string& language) { return QuizChecks::IsWrittenIn(quiz, language); }
// One node with text in the language is enough, so a dialogue that is translated in part counts as
// written in it. One without nodes is in no language.
bool IsIn(const DialogueDef& dialogue, const std::string& language) {
  return std::ranges::any_of(dialogue.nodes, [&](const auto& node) { return !node.text.In(language).empty(); });
}

// With isThere the result holds the documents written in the language, without it those that lack
// it. IsIn is overloaded, so that one test serves quizzes and dialogues.
All DocumentsIn(const std::string& language, bool isThere) {
  const auto fits = [&](const auto& document) { return IsIn(document, language) == isThere; };
  All found = DocumentsHere<QuizzesSection>(QuizLibrary::Here(), fits);
  std::ranges::move(DocumentsHere<DialoguesSection>(DialogueLibrary::Here(), fits), std::back_inserter(found));
  return found;
}

// Two makers may each write in their own: then every learner reads a part in another language than the rest.
All MissingLanguages() {
  // Only languages that at least one document uses are compared. If one quiz is in English only
  // and one dialogue in German only, the quiz is found for German and the dialogue for English; a
  // third language that neither uses adds nothing. A document that lacks two used languages is in
  // the result twice.
  All found;
  for (const auto& [code, name] : QueltLoc::Available) {
    const std::string language(code);
    if (!DocumentsIn(language, true).empty())
      std::ranges::move(DocumentsIn(language, false), std::back_inserter(found));
  }
  return found;
}

}  // namespace

std::string ObjectiveChecks::ProblemOf(const QueltObjectives& list, const TaskDef& task) {
  // The order decides which problem is told, as only the first one found is returned. Steps come
  // before everything else, since the condition of a task with steps isn't used.
  const ITaskCondition& kind = TaskConditions::Get(task.done.kind);
  if (!task.steps.empty()) return {};  // it is done with them
  if (kind.Id() == "tasks" && TaskOrder::WaitsForItself({&list, &task})) return "check.task.waits";
  if (kind.Id() != TaskCondition::Script) {
    // What is wrong with the condition itself goes before obstacles in the scene, which are only
    // looked for when the condition is fine.
    const std::string problem = TaskConditions::ProblemOf(task.done);
    return problem.empty() ? TaskObstacles::Of(list, task) : problem;
  }
  constexpr std::string_view Closes[]{"objectives_complete"};
  // Only a script can close such a task, so a block has to name it, either as list and task, like
  // "a1/b2", or by its title. The form with the slash is the one that QueltObjectives::Split takes
  // apart.
  const std::string names[]{list.Id() + "/" + task.id, task.Title()};
  return SceneBlocks::HasFor(Closes, names) ? "" : "check.task.noScript";
}

void ObjectiveChecks::Register() {
  QueltSceneCheck::Add({"flag", "check.objectives.empty", &ListsWithoutTasks});
  QueltSceneCheck::Add({"flag", "check.objectives.noStart", &ListsThatNothingStarts});
  // The key given here names the check as a whole; its entries bring a lineKey of their own from
  // ProblemOf.
  QueltSceneCheck::Add({"flag", TaskConditions::Gone, &TasksThatNobodyCanDo});
  QueltSceneCheck::Add({"inventory_2", "check.task.oneOnly", &ItemsForOneAlone});
  QueltSceneCheck::Add({"inventory_2", "check.item.notAsked", &ItemsThatNobodyAsksFor});
  QueltSceneCheck::Add({"key", "check.gate.oneKey", &KeysForOneAlone, false});
  QueltSceneCheck::Add({"forum", "check.dialogue.unused", &DialoguesThatNobodyBegins, false});
  QueltSceneCheck::Add({"quiz", "check.quiz.unused", &QuizzesThatNothingStarts, false});
  QueltSceneCheck::Add({"language", "check.languages", &MissingLanguages, false});
}

}  // namespace Quelt::Creator
