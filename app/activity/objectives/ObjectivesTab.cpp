/*
 * Builds the inspector page on which a creator edits one list of tasks, and the panel that names
 * the lists of a space. Adding, moving or deleting a task changes the list's record and then
 * rebuilds the page, while new words and icons only go into the rows that stand there, through
 * FillRows. Callbacks of a row keep a Ref to the list and the id of a task, and look the task up
 * again when they run. Titles that nobody has written come from what a task asks for; two
 * listeners note them before a thing is renamed and renew them afterwards.
 */
#include "app/activity/objectives/ObjectivesTab.h"

#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/interface/kit/InEveryLanguage.h"
#include "app/interface/kit/QueltIconSprites.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/lists/QueltReorder.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/FormRows.h"
#include "app/making/panels/KeepsName.h"
#include "app/making/panels/LanguageRow.h"
#include "app/making/panels/NewNumber.h"
#include "app/making/panels/NewThing.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "app/space/elements/Renaming.h"
#include "base/Text.h"
#include "engine/input/Input.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Item = QueltContextMenu::Item;
using UI::QueltPopup, UI::QueltReorder, UI::QueltToasts, UI::ToastKind;

namespace {

constexpr std::string_view Between = "  ·  ";

// Makers call a list by its title, unless they have given it another name.
bool HasNameOfItsOwn(const QueltObjectives& list) {
  // A default name is recognised by trying the numbers 1 to 60 in each available language, since
  // the list may have been made in another language than the one used now. Beyond that, a default
  // name with the number 61 counts as one of its own, unless it equals the title.
  constexpr int Most = 60;
  const std::string name = list.Name();
  if (name == list.Title()) return false;
  for (int number = 1; number <= Most; ++number) {
    for (const auto& [code, language] : QueltLoc::Available) {
      if (name == QueltLoc::GetIn(code, "objectives.defaultName", {number})) return false;
    }
  }
  return true;
}

Label& OneLine(Label& label) {
  label.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis);
  Factory::FillWidth(label);
  return label;
}

}  // namespace

// FillRows hears of changes for as long as the tab listens, so it may be called while no page
// stands and has to check for that itself.
ObjectivesTab::ObjectivesTab() : FeatureTab(QueltObjectives::Kind, "objectives.tab") {
  QueltObjectives::Changed->Listen(this, &ObjectivesTab::FillRows);
}

// Returns the stored string itself, so that AddLanguages can assign to it and the tab and the
// window of a task write in the same language. Whenever it is empty, it starts again from the
// language in use.
std::string& ObjectivesTab::Language() {
  static PerRun<std::string> language;
  if (language->empty()) *language = QueltLoc::Language();
  return *language;
}

// Puts what the page shows into one text that can be compared with an earlier one. The ids follow
// in the order of the tasks: "|a|b" becomes "|b|a" after a move, while a new title of a task
// changes nothing here. A further setting on the page belongs in this text too.
std::string ObjectivesTab::Said(const RuntimeMadeObject& object) const {
  const auto* list = object.node().Get<QueltObjectives>();
  if (!list) return {};
  const ObjectiveBlock& block = list->block();
  std::string said = Language() + "|" + list->Name() + "|" + block.title.In(Language());
  for (const std::string* word :
       {&block.show, &block.scope, &block.starts, &block.announce, &block.busy, &block.ending})
    said += "|" + *word;
  for (const TaskDef* task : block.All()) said += "|" + task->id;
  return said;
}

void ObjectivesTab::AddLanguages(Node& page, std::string_view labelKey, const Action<>& changed) {
  LanguageRow::Named(page, labelKey, Language(), Action<const std::string&>([changed](const std::string& code) {
                       // Stored before the callback runs, because the callback may build the page
                       // again and read Language() for its fields.
                       Language() = code;
                       changed();
                     }));
}

// ---- the page

void ObjectivesTab::Show(Node& page, QueltObjectives& list) {
  AddNameHead(page, list.element(), "objectives.kind", CreatorUI::C(ColorRole::Accent), "objectives.namePlaceholder",
              list.Name());
  // The page is built again because the title field below holds the words of the chosen language
  // only.
  AddLanguages(page, "objectives.title", {this, [this] { QueltInspectorTabs::Rebuild(Id()); }});
  CreatorUI::Field(page, "objectives.title.placeholder", list.block().title.In(Language()),
                   {this,
                    [this](const std::string& typed) {
                      // Trimmed before it is cut, so that blanks in front don't use up the length.
                      const std::string title(Text::Cut(Text::Trim(typed), LongestTitle));
                      // Asked before the edit, as HasNameOfItsOwn compares the name with the
                      // present title. If both are "Tour" and somebody types "Visit", the list is
                      // renamed too; asked after the edit, "Tour" would differ from "Visit" and
                      // pass for a chosen name. An empty title never renames.
                      const bool renames = !title.empty() && !HasNameOfItsOwn(*feature());
                      Edit([&](ObjectiveBlock& block) { UI::WriteForAll(block.title, Language(), title); });
                      if (renames) QueltRecords::Rename(feature()->element(), title);
                    }})
      .limit = LongestTitle;
  Factory::Divider(page);
  AddTasks(page);
  AddSettings(page);
}

void ObjectivesTab::AddTasks(Node& page) {
  CreatorUI::Overline(page, "objectives.tasks");
  const ObjectiveBlock& block = feature()->block();
  // Rows are kept in the order in which FillRows walks the block: a task, then its steps, then the
  // next task. Rows of an earlier page have to go first, or they would take the places of the new
  // ones.
  rows_.clear();
  if (block.tasks.empty()) CreatorUI::Hint(page, "objectives.tasks.none");
  Box& rows = CreatorUI::Column(page, "Tasks", 6);
  for (const TaskDef& task : block.tasks) {
    AddRow(rows, task, nullptr);
    for (const TaskDef& step : task.steps) AddRow(rows, step, &task);
  }
  FillRows();
  FollowsDocuments::On(rows, {this, &ObjectivesTab::FillRows});  // tasks speak of quizzes and dialogues
  CreatorUI::Button(page, "objectives.addTask", ButtonVariant::Ghost, "add",
                    {this,
                     [this] {
                       if (feature()) AddTask(*feature());
                     }},
                    ControlSize::Small, "objectives.addTask.tip");
}

// One line with the task, and a smaller one with when it is done. Its words come with FillRows.
void ObjectivesTab::AddRow(Node& page, const TaskDef& task, const TaskDef* parent) {
  // Copied, because the callbacks below outlive this call, and an edit of the list may move or
  // remove the TaskDef that the reference stands for.
  const std::string id = task.id;
  const Ref<QueltObjectives> list(feature());
  Box& row = ListRow(page, "Task_" + id);
  Factory::Row(row, 8, {parent ? 30.0f : 10.0f, 6, 6, 6});
  Row made{.id = id};
  Label& number = CreatorUI::Words(row, "", TextRole::BodyStrong, ColorRole::TextSecondary);
  Factory::Size(number, parent ? 30 : 22, 22);
  made.number = number;
  made.icon = CreatorUI::Icon(row, "flag", 18, ColorRole::TextSecondary);
  Box& words = CreatorUI::Column(row, "Lines", 1);
  Factory::Size(words, -1, -1, 1).SetMinWidth(0);
  made.title = CreatorUI::Words(words, "", TextRole::BodySmall);  // on a phone, it needs a second line
  made.about = OneLine(CreatorUI::Words(words, "", TextRole::Caption, ColorRole::TextMuted));
  const Action<> edit(this, [list, id] {
    if (list) TaskWindow::Open(*list, id);
  });
  CreatorUI::IconButton(row, "Edit", "edit", "objectives.task.edit.tip", edit, ControlSize::Small);
  CreatorUI::MoreMenu(
      row, [this, id, isStep = parent != nullptr] { return MenuOf(id, isStep); }, "objectives.task.more.tip");
  // A click anywhere on the row does the same as its edit button. The row needs an Image of its
  // own for this, since it is dereferenced here without a check.
  row.node()
      .Add<::Button>([&](::Button& button) {
        button.target = *row.node().Get<Image>();
        button.tinted = false;
      })
      .clicked.Listen(edit);
  // The places from and to count among siblings, as Move applies them to the vector that holds
  // this id. So the steps of each parent get a key of their own, apart from the tasks.
  QueltReorder::On(&row, parent ? "steps:" + parent->id : "tasks",
                   {this, [list, id](int from, int to) { Move(list, id, from, to); }}, true);
  rows_.push_back(std::move(made));
}

// The line begins with the summary of the condition, or with the number of steps instead where
// there are any. Aids, time limit and the word for optional follow if they apply: a task with
// three steps, a limit of 90 and no aids that is optional gets three parts, with Between twice.
std::string ObjectivesTab::About(const TaskDef& task) {
  std::string words = TaskConditions::Get(task.done.kind).Summary(task.done);
  // Places are often called like their task.
  if (words.find(task.Title()) != words.npos) words.clear();
  const int steps = static_cast<int>(task.steps.size());
  if (steps > 0) words = QueltLoc::Plural("objectives.row.steps", steps, {steps});
  std::string aids;
  for (const std::string& aid : task.guide.aids)
    aids += (aids.empty() ? "" : ", ") + QueltLoc::Get("objectives.aid." + aid);
  const auto add = [&](const std::string& more) { words.append(words.empty() ? "" : Between).append(more); };
  // Under fingers, rows have room for the aids alone.
  if (!aids.empty()) add(DeviceManager::IsMobile() ? aids : QueltLoc::Get("objectives.row.aids", {aids}));
  if (task.time.limit > 0) add(QueltLoc::Get("objectives.row.time", {Numbers::RoundToInt(task.time.limit)}));
  if (task.optional) add(QueltLoc::Get("objectives.list.optional"));
  return words;
}

// Writes words and icons of the tasks into their rows, which stay.
void ObjectivesTab::FillRows() {
  // Listeners call this at any time: before a page was built, without a list, or when the labels
  // of an old page are gone. Rows are made together, so the first one stands for all of them.
  if (!feature() || rows_.empty() || !rows_.front().title) return;
  const ObjectiveBlock& block = feature()->block();
  size_t at = 0;
  const auto fill = [&](const TaskDef& task, const std::string& number) {
    // The index goes on even where no row fits. When the block has changed and the page is not yet
    // rebuilt, the ids differ and such a row keeps its old words, rather than getting those of
    // another task. With rows a, b, c and tasks a, c, only the first is filled.
    Row* row = at < rows_.size() && rows_[at].id == task.id ? &rows_[at] : nullptr;
    ++at;
    if (!row || !row->title) return;
    row->number->SetText(number);
    row->title->SetText(task.Title());
    row->about->SetText(About(task));
    const std::string icon =
        task.steps.empty() ? std::string(TaskConditions::Get(task.done.kind).Icon()) : "folder_open";
    // The exchange stores the new icon name and hands back the old one, so the sprite is set only
    // when the name differs. A new row starts with an empty name.
    if (std::exchange(row->shows, icon) != icon) UI::QueltIconSprites::Set(row->icon.Get(), icon);
  };
  // Numbers count from one: the task at index 1 is "2", and its third step is "2.3".
  for (size_t i = 0; i < block.tasks.size(); ++i) {
    const TaskDef& task = block.tasks[i];
    const std::string number = std::to_string(i + 1);
    fill(task, number);
    for (size_t j = 0; j < task.steps.size(); ++j) fill(task.steps[j], number + "." + std::to_string(j + 1));
  }
}

// ---- what one does with a task

std::vector<Item> ObjectivesTab::MenuOf(const std::string& id, bool isStep) {
  const Ref<QueltObjectives> list(feature());
  if (!list) return {};
  // SiblingsOf is asked on a copy, so the list itself stays untouched. The pointer leads into that
  // copy and is good only within this method; the items therefore capture places and id by value.
  ObjectiveBlock copy = list->block();
  const std::vector<TaskDef>* siblings = copy.SiblingsOf(id);
  if (!siblings) return {};
  const int at = static_cast<int>(std::ranges::find(*siblings, id, &TaskDef::id) - siblings->begin());
  const auto move = [&](const char* key, const char* icon, int to) {
    // Of three siblings, the first would go up to -1 and the last down to 3, which equals the
    // size; both items are off.
    return Item::Keyed(key, icon, {this, [list, id, at, to] { Move(list, id, at, to); }})
        .Off(to < 0 || to >= static_cast<int>(siblings->size()));
  };
  std::vector<Item> items{move("objectives.task.up", "arrow_upward", at - 1),
                          move("objectives.task.down", "arrow_downward", at + 1)};
  // Steps get no steps of their own. The rows and their numbers are built for these two levels
  // only.
  if (!isStep) {
    items.push_back(Item::Keyed("objectives.task.addStep", "add", {this, [list, id] {
                                                                     if (list) AddTask(*list, id);
                                                                   }}));
  }
  items.push_back(Item::Line());
  items.push_back(
      Item::Keyed("objectives.task.delete", "delete", {this, [list, id] { Delete(list, id).Forget(); }}, true));
  return items;
}

// Finds the siblings inside the block that is being changed, so a task that was deleted meanwhile
// moves nothing. The rebuild is needed because FillRows writes into rows but doesn't reorder them.
void ObjectivesTab::Move(Ref<QueltObjectives> list, const std::string& id, int from, int to) {
  if (!list) return;
  QueltRecords::Change(*list, [&](ObjectiveBlock& block) {
    if (std::vector<TaskDef>* siblings = block.SiblingsOf(id)) QueltReorder::Move(*siblings, from, to);
  });
  QueltInspectorTabs::Rebuild(QueltObjectives::Kind);
}

std::string ObjectivesTab::PlainTitle(const TaskCondition& done, bool isStep, size_t number,
                                      std::string_view language) {
  // Cut to the same length as in AskedBy. NotePlainTitles knows a plain title by comparing the
  // two, so a long one would no longer be recognised if only one of them were cut.
  const std::string asks = Text::Cut(TaskConditions::TitleFor(done, language), LongestTitle);
  if (!asks.empty()) return asks;
  const char* key = isStep ? "objectives.task.defaultStep" : "objectives.task.defaultTitle";
  return QueltLoc::GetIn(language, key, {static_cast<int>(number)});
}

namespace {

// Titles as nobody has written them, each with the name of what its task asks for, while that gets another one.
struct PlainTitles {
  // One title in one language; a task may have several here, one for each language in which its
  // title is plain.
  struct Title {
    Ref<QueltObjectives> list;
    std::string task, language;
  };
  std::vector<Title> all;
  Ref<RuntimeMadeObject> renamed;
  std::string before;
};
// Holds the notes for one renaming at a time: when another begins, they are replaced.
PerRun<PlainTitles> plain;

std::string AskedBy(const TaskDef& task, std::string_view language) {
  return Text::Cut(TaskConditions::TitleFor(task.done, language), ObjectivesTab::LongestTitle);
}

// Has to run while the thing still has its old name, for afterwards AskedBy gives the new one and
// no old title would match. Each language is compared by itself, as a creator may have written one
// and left the others. Tasks that ask for something else are noted as well; RenewPlainTitles finds
// their words unchanged and passes over them. Numbered titles are not noted, since AskedBy is
// empty for them.
void NotePlainTitles(RuntimeMadeObject& thing) {
  *plain = {.renamed = thing, .before = thing.myName};
  for (QueltObjectives* list : QueltObjectives::Present()) {
    for (const TaskDef* task : list->block().All()) {
      for (const auto& [code, name] : QueltLoc::Available) {
        const std::string words = task->title.In(code);
        if (!words.empty() && words == AskedBy(*task, code))
          plain->all.push_back({Ref<QueltObjectives>(list), task->id, std::string(code)});
      }
    }
  }
}

// Word of another thing, or of this one while its name is the same, leaves the notes as they are
// for later.
void RenewPlainTitles(RuntimeMadeObject& thing) {
  if (plain->renamed.Get() != &thing || thing.myName == plain->before) return;
  // The notes are taken out before the first change, so that a further call during the loop finds
  // no renamed thing and returns.
  for (const auto& [list, id, language] : std::exchange(*plain, {}).all) {
    const TaskDef* task = list ? list->block().Find(id) : nullptr;
    const std::string words = task ? AskedBy(*task, language) : "";
    // Words are empty when the list or task is gone or its condition gives no title, and equal
    // when the new name doesn't concern this task.
    if (words.empty() || words == task->title.In(language)) continue;
    QueltRecords::Change(*list, [&](ObjectiveBlock& block) {
      if (TaskDef* changed = block.Edit(id)) changed->title.Set(language, words);
    });
  }
}

}  // namespace

// Neither listener belongs to a tab, so titles follow the names whether or not a page is open.
void ObjectivesTab::FollowNames() {
  Renaming::Begins->Listen(Action<RuntimeMadeObject&>(&NotePlainTitles));
  RuntimeMadeObject::Authored->Listen(Action<RuntimeMadeObject&>(&RenewPlainTitles));
}

void ObjectivesTab::AddTask(QueltObjectives& list, const std::string& under) {
  TaskDef task{.id = ObjectiveBlock::NewTaskId()};
  task.done.kind = "reach";
  TaskConditions::Get(task.done.kind).Defaults(task.done);
  // Only a task gets the arrow from the start; a step begins without aids.
  if (under.empty()) task.guide.aids = {QueltGuide::Arrow};
  QueltRecords::Change(list, [&](ObjectiveBlock& block) {
    TaskDef* parent = under.empty() ? nullptr : block.Edit(under);
    if (!under.empty() && !parent) return;  // somebody has deleted it meanwhile
    std::vector<TaskDef>& siblings = parent ? parent->steps : block.tasks;
    // Each language gets its plain title now, so that each can follow a renaming later. The size
    // is read before the task is added: after two siblings, the new one is number 3.
    for (const auto& [code, name] : QueltLoc::Available)
      task.title.Set(code, PlainTitle(task.done, parent != nullptr, siblings.size() + 1, code));
    siblings.push_back(task);
  });
  QueltInspectorTabs::Rebuild(QueltObjectives::Kind);
  TaskWindow::Open(list, task.id);
}

// The list and the id come by value because they must last through the wait for the answer. The
// pointer to the task is used only before it.
Task<> ObjectivesTab::Delete(Ref<QueltObjectives> list, std::string id) {
  const TaskDef* task = list ? list->block().Find(id) : nullptr;
  if (!task) co_return;
  const std::string title = QueltLoc::Get("objectives.task.delete.title"),
                    message = QueltLoc::Get("objectives.task.delete.body", {task->Title()}),
                    confirm = QueltLoc::Get("objectives.task.delete"), cancel = QueltLoc::Get("common.cancel");
  const UI::Answer answer = co_await QueltPopup::Ask(
      {.title = title, .message = message, .confirm = confirm, .cancel = cancel, .destructive = true});
  // The list may have gone while the question stood, so it is checked again, and the task is
  // searched again by its id. Its steps go with it, as they are part of its TaskDef.
  if (answer != UI::Answer::Yes || !list) co_return;
  QueltRecords::Change(*list, [&](ObjectiveBlock& block) {
    if (std::vector<TaskDef>* siblings = block.SiblingsOf(id))
      std::erase_if(*siblings, [&](const TaskDef& one) { return one.id == id; });
  });
  QueltInspectorTabs::Rebuild(QueltObjectives::Kind);
  QueltToasts::ShowKey("objectives.task.deleted");
}

// ---- how the list goes

void ObjectivesTab::AddSettings(Node& page) {
  Box& more = CreatorUI::Foldout(page, "objectives.settings", "objectives.more");
  // The pointer to a member lets one lambda both read the present word and write the chosen one
  // for each setting.
  const auto add = [&](std::string_view key, const auto& words, std::string ObjectiveBlock::* field) {
    FormRows::WordButtons(
        more, key, words, feature()->block().*field,
        {this, [this, field](const std::string& word) { Edit([&](ObjectiveBlock& block) { block.*field = word; }); }});
  };
  add("objectives.show", ObjectiveBlock::Shows, &ObjectiveBlock::show);
  add("objectives.scope", ObjectiveBlock::Scopes, &ObjectiveBlock::scope);
  add("objectives.starts", ObjectiveBlock::Starts, &ObjectiveBlock::starts);
  add("objectives.announce", ObjectiveBlock::Announces, &ObjectiveBlock::announce);
  add("objectives.busy", ObjectiveBlock::Busies, &ObjectiveBlock::busy);
  add("objectives.ending", ObjectiveBlock::Endings, &ObjectiveBlock::ending);
}

// ---- all lists

void QueltObjectivesPanel::Build(Node& card) { CreatorUI::Hint(card, "objectives.panel.hint"); }

void QueltObjectivesPanel::BuildFoot(Node& card) {
  CreatorUI::Button(card, "objectives.add", ButtonVariant::Ghost, "add", Action<>([] { AddList().Forget(); }),
                    ControlSize::Small, "objectives.add.tip");
}

std::vector<CreatorPanel::Entry> QueltObjectivesPanel::Entries() {
  std::vector<Entry> entries;
  for (QueltObjectives* list : QueltObjectives::Present()) {
    RuntimeMadeObject& element = list->element();
    // Counts tasks without their steps: two tasks with three steps each give 2.
    const int tasks = static_cast<int>(list->block().tasks.size());
    entries.push_back({.name = list->Name(),
                       .about = QueltLoc::Plural("objectives.panel.tasks", tasks, {tasks}),
                       .colour = CreatorUI::C(ColorRole::Accent),
                       .chosen = QueltInspectorTabs::Selected() == &element,
                       .press = {&element, [&element] { (*CreatorEdit::choose)(element, false); }}});
  }
  return entries;
}

Task<> QueltObjectivesPanel::AddList() {
  const CreatorEdit::Spot spot = RoomyFloor::NewSpot();
  ObjectiveBlock block;
  // Name and title share one number. The name therefore passes for a default one, and the first
  // title that somebody types renames the list as well.
  const int number = NewNumber("objectives.defaultName", QueltObjectives::Present(), &QueltObjectives::Name);
  block.name = QueltLoc::Get("objectives.defaultName", {number});
  block.title = UI::InEveryLanguage("objectives.defaultName", {number});
  co_await NewThing::Place<QueltObjectives>(block, block.name, spot, {"objectives.added", "zones.createFailed"});
}

}  // namespace Quelt::Creator
