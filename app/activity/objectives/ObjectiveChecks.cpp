#include "app/activity/objectives/ObjectiveChecks.h"

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/dialogues/studio/DialoguesSection.h"
#include "app/activity/objectives/BuiltInConditions.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/players/PlayersSetup.h"
#include "app/activity/quizzes/QuizTask.h"
#include "app/activity/quizzes/studio/QuizzesSection.h"
#include "app/activity/stage/PresentBlock.h"
#include "app/blocks/pages/SceneBlocks.h"
#include "app/making/documents/QueltLibrary.h"
#include "app/making/documents/QueltOrganizer.h"
#include "app/making/guidance/ExampleWords.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

namespace {

using All = std::vector<QueltSceneCheck::Unfinished>;

// ---- lists and their tasks

All ListsWithoutTasks() {
  All found;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    if (list->block().tasks.empty()) found.push_back({list->Name(), list->element()});
  }
  return found;
}

std::string ProblemOf(const QueltObjectives& list, const TaskDef& task) {
  const ITaskCondition& kind = TaskConditions::Get(task.done.kind);
  if (kind.Id() != TaskCondition::Script) return kind.Problem(task.done);
  constexpr std::string_view Closes[]{"objectives_complete"};
  const std::string names[]{list.Id() + "/" + task.id, task.Title()};
  return SceneBlocks::HasFor(Closes, names) ? "" : "check.task.noScript";
}

// "Take a photo of the sign (Tasks 1)". What has steps is done with them.
All TasksThatNobodyCanDo() {
  All found;
  for (const QueltObjectives* list : QueltObjectives::Present()) {
    for (const TaskDef* task : list->block().All()) {
      if (!task->steps.empty()) continue;
      std::string problem = ProblemOf(*list, *task);
      if (problem.empty()) continue;
      const QueltCharacter* silent =
          problem == BuiltInConditions::NoTalk ? QueltCharacter::Find(task->done.Target()) : nullptr;
      found.push_back({.name = task->Title() + " (" + list->Name() + ")",
                       .element = Ref<RuntimeMadeObject>(silent ? silent->element() : list->element()),
                       .lineKey = std::move(problem)});
    }
  }
  return found;
}

// ---- quizzes and dialogues of this scene

template <class Section, class Mine, class F>
void Add(All& found, Mine&& mine, F wanted) {
  for (const auto& one : mine) {
    if (!QueltOrganizer::BelongsHere(std::string(one.Kind), one.id) || !wanted(one)) continue;
    found.push_back({.name = one.Name(), .show = Action<>([id = one.id] { Section::OpenMine(id); })});
  }
}

bool AnyTaskAsks(std::string_view kind, std::string_view target) {
  return std::ranges::any_of(QueltObjectives::Present(), [&](const QueltObjectives* list) {
    return std::ranges::any_of(list->block().All(), [&](const TaskDef* task) {
      return task->done.kind == kind && task->done.Target() == target;
    });
  });
}

All QuizzesThatNothingStarts() {
  All found;
  Add<QuizzesSection>(found, QuizLibrary::Mine(), [](const QuizDef& quiz) {
    return !AnyTaskAsks("quiz", quiz.id) && !QuizTask::ScriptStarts(quiz.id);
  });
  return found;
}

All DialoguesThatNobodyBegins() {
  All found;
  Add<DialoguesSection>(found, DialogueLibrary::Mine(),
                        [](const DialogueDef& dialogue) { return !BuiltInConditions::CanBegin(dialogue.id); });
  return found;
}

// ---- ready-made activities

// Most points only say where something is. Learners never read their names.
bool IsUnseen(const RuntimeMadeObject& element) {
  const auto* point = element.node().Get<QueltPoint>();
  return point && !point->block().shown && !point->block().teleport;
}

// Settings of the whole space lie far below it, where nobody finds anything. The tool of their name changes them.
std::string_view ToolFor(const RuntimeMadeObject& element) {
  for (const std::string_view kind : {PlayersSetup::Block, PresentBlock::Block}) {
    if (QueltRecords::OfScene(kind) == &element) return kind;
  }
  return {};
}

All WordsOfTheExample() {
  All found;
  Add<QuizzesSection>(found, QuizLibrary::Mine(),
                      [](const QuizDef& quiz) { return ExampleWords::In(Record::ToTree(quiz)); });
  Add<DialoguesSection>(found, DialogueLibrary::Mine(),
                        [](const DialogueDef& dialogue) { return ExampleWords::In(Record::ToTree(dialogue)); });
  for (RuntimeMadeObject* element : *RuntimeMadeObject::All) {
    const auto* text = dynamic_cast<const TPTexte*>(element->objectData.get());
    if (element->MadeByPlay() || element->beingDeleted || IsUnseen(*element)) continue;
    if (!(text && ExampleWords::Has(text->Text.value_or(""))) &&
        !ExampleWords::In(ReadJson(element->CurrentProps()).OrDefault()))
      continue;
    QueltSceneCheck::Unfinished& one = found.emplace_back();
    one.name = text ? text->Text.value_or("") : element->myName;
    if (const std::string_view tool = ToolFor(*element); tool.empty())
      one.element = element;
    else
      one.show = Action<>([tool] { QueltEditRail::OpenTool(tool); });
  }
  return found;
}

}  // namespace

void ObjectiveChecks::Register() {
  QueltSceneCheck::Add({"flag", "check.objectives.empty", &ListsWithoutTasks});
  QueltSceneCheck::Add({"flag", TaskConditions::Gone, &TasksThatNobodyCanDo});
  QueltSceneCheck::Add({"forum", "check.dialogue.unused", &DialoguesThatNobodyBegins, false});
  QueltSceneCheck::Add({"school", "check.quiz.unused", &QuizzesThatNothingStarts, false});
  QueltSceneCheck::Add({"edit", "check.example", &WordsOfTheExample, false});
}

}  // namespace Quelt::Creator
