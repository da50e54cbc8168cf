/*
 * Runs the one window in which a task is edited. Open remembers the list, the task's id and
 * whether to mark its fault, then fills the modal; Build makes the rows anew from the stored
 * block. Rows write back through Change or ChangeDone, which look the task up by its id in the
 * block being changed, so a task that is gone is simply left alone. Refresh only marks the page as
 * stale, and OnFrame fills it again. The fields of a condition work on the copy done_, which
 * ChangeDone then stores.
 */
#include "app/activity/objectives/TaskWindow.h"

#include "app/activity/guides/GuideTargets.h"
#include "app/activity/guides/QueltGuide.h"
#include "app/activity/objectives/ObjectiveChecks.h"
#include "app/activity/objectives/ObjectivesTab.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/Halves.h"
#include "app/interface/panels/LeadingField.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltTick.h"
#include "app/making/documents/FollowsDocuments.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/together/AtWork.h"
#include "app/making/panels/TranslationHint.h"
#include "app/making/saving/SavedLine.h"
#include "base/Text.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Conditions = TaskConditions;

namespace {

constexpr float HintFrom = 30, LimitFrom = 60;  // seconds, when one switches it on
constexpr float KindHeight = 33;

}  // namespace

void TaskWindow::Open(QueltObjectives& list, const std::string& task, bool marksFault) {
  // An unknown task opens nothing, and a window that is already open stays as it is.
  if (!list.block().Find(task)) return;
  // The instance is kept from one opening to the next, so its listeners are added only here.
  // Adding them at each opening would make them answer several times.
  if (!instance_) {
    instance_ = Scenes::Kept().Add("QueltTaskWindow").Add<TaskWindow>();
    AtWork::windows->Add(instance_.Get(), &TaskWindow::IsOpenFor);
    if (auto* editor = QueltEditPresenter::Instance.Get())
      editor->Session().EditingChanged.Listen(instance_.Get(), [](bool editing) {
        // Whoever stops editing shouldn't go on writing in this window, so it goes away as well.
        if (!editing && instance_->modal_) instance_->modal_->Show(false);
      });
  }
  TaskWindow& window = *instance_;
  window.list_ = list;
  window.task_ = task;
  window.marksFault_ = marksFault;
  // Made at the first opening; later ones only put other content into it.
  if (!window.modal_) {
    window.modal_ = CreatorUI::MakeModal("QueltObjectiveTask", {}, 640, 790);
    window.modal_->Closing.Listen(instance_.Get(), &TaskWindow::Close);
    FollowsDocuments::On(*window.modal_->body, Action<>(&TaskWindow::Refresh));
  }
  // Another task begins at its title, not where the last one was left.
  if (auto* view = window.modal_->body->node().Above<ScrollView>()) view->content()->SetAnchoredPosition({});
  window.Fill();
  window.modal_->Show(true);
  if (!marksFault) return;
  // Set only after the page has been filled and shown, because Build uses the flag up. The page
  // that Refresh asks for then scrolls to the fields in a window that is on screen.
  window.pickedKind_ = true;  // its fields come into view
  Refresh();
}

// Compares nodes of lists, not tasks: the window counts as work on the whole list.
bool TaskWindow::IsOpenFor(const Node& thing) const {
  return modal_ && modal_->IsShown() && list_ && &list_->node() == &thing;
}

// The task is looked up anew at each call, so it is null once it has been deleted. Whether the
// window is shown isn't asked: after Close this still names the task edited last.
TaskInList TaskWindow::Edited() {
  const QueltObjectives* list = instance_ ? instance_->list_.Get() : nullptr;
  return {list, list ? list->block().Find(instance_->task_) : nullptr};
}

// Several calls before the next frame lead to one new page. Wake is needed because OnFrame puts
// the component to rest each time.
void TaskWindow::Refresh() {
  if (!instance_) return;
  instance_->stale_ = true;
  instance_->Wake();
}

void TaskWindow::Close() {
  // This also listens to the modal's Closing, so it has to bear being called when the window is
  // already hidden; then it doesn't rebuild the tabs either.
  if (!instance_ || !instance_->modal_ || !instance_->modal_->IsShown()) return;
  instance_->modal_->Show(false);
  QueltInspectorTabs::Rebuild(QueltObjectives::Kind);
}

// A new page waits for the next frame: the pressed control is still at work when it asks for one.
void TaskWindow::OnFrame() {
  // The mark is cleared even if the window is hidden, and nothing is lost by that: Open fills the
  // page itself.
  if (std::exchange(stale_, false) && modal_ && modal_->IsShown()) Fill();
  Rest();
}

template <class F>
void TaskWindow::Change(F change, bool refill) {
  // The list may have gone while the window was open; there is nothing left to write to then.
  if (!list_) return Close();
  // The task is found by id within the block that is being changed. A pointer kept since Build
  // could belong to an older state of the block.
  QueltRecords::Change(*list_, [&](ObjectiveBlock& block) {
    if (TaskDef* task = block.Edit(task_)) change(*task);
  });
  // Text fields and the optional switch pass false: they show the new value already, and a new
  // page would replace the field in which somebody is still typing.
  if (refill) Refresh();
}

void TaskWindow::Fill() { modal_->Refill({this, &TaskWindow::Build}); }

void TaskWindow::Build() {
  const TaskDef* task = list_ ? list_->block().Find(task_) : nullptr;
  // Without the task the page stays empty.
  if (!task) return;
  // Only a step has a parent, which decides the words of the title and is named in the line with
  // the list.
  const TaskDef* parent = list_->block().ParentOf(task_);
  modal_->title->SetText(QueltLoc::Get(parent ? "objectives.window.step" : "objectives.window.task"));
  modal_->Kicker(list_->Name() + (parent ? "  ·  " + parent->Title() : ""));

  Box& page = CreatorUI::Column(*modal_->body, "Page", 10, {0, 0, 0, 12});
  const auto [first, second] = Halves::In(page);
  AddWords(first, *task);
  // A task with steps is done through them, so condition, guide and hint are offered only where
  // there are none. Time and the optional switch stay for both.
  if (task->steps.empty()) {
    AddCondition(first, *task);
    AddGuide(second, *task);
    AddHint(second, *task);
  } else {
    Factory::Divider(first);
    CreatorUI::Hint(first, "objectives.window.parent.hint");
  }
  AddTime(second, *task);
  Factory::Divider(second);
  CreatorUI::SwitchRow(second, "objectives.window.optional", "objectives.window.optional.hint", task->optional,
                       {this, [this](bool on) { Change([&](TaskDef& changed) { changed.optional = on; }, false); }});

  CreatorUI::DeleteButton(*modal_->footer, "objectives.task.delete",
                          {this, [this] { ObjectivesTab::Delete(list_, task_).Forget(); }});
  SavedLine::Add(*modal_->footer, {.kind = QueltObjectives::Kind, .element = list_->Id(), .entry = task_});
  CreatorUI::Button(*modal_->footer, "common.done", ButtonVariant::Primary, "check", Action<>(&TaskWindow::Close));
  Node* fields = first.Child("Fields");  // none if a colleague has given the task steps meanwhile
  // The exchange stands first so that the flag is used up even without fields; otherwise some
  // later page would scroll unasked.
  if (std::exchange(pickedKind_, false) && fields) ShowFields(*fields->Get<Box>());
}

// On a small screen, what is to be chosen next may lie below what one sees.
void TaskWindow::ShowFields(Box& fields) {
  constexpr float Seen = 40;
  // The rows have only just been made. Without this the corners compared below wouldn't have their
  // places yet.
  Layout::Update();
  auto& view = *modal_->body->node().Above<ScrollView>();
  // Scrolls unless more than a narrow strip of the fields can be seen: with the view's lower edge
  // at 100, fields beginning at 130 are brought up, those beginning at 150 stay.
  if (fields.Corners()[1].y < view.node().Get<Box>()->Corners()[0].y + Seen) view.Show(fields, 12);
}

void TaskWindow::Heading(Node& page, std::string_view key) {
  // The first heading of a page gets no line above it.
  if (!page.children().empty()) Factory::Divider(page);
  CreatorUI::Overline(page, key);
}

namespace {

// Nobody has written it: it is empty, "Task 3", or what the task asked for.
bool IsOwnTitle(const std::string& title, const TaskCondition& done, std::string_view language) {
  constexpr int Most = 60;
  // The proposal is cut to the length allowed for titles before it is compared; a long one would
  // otherwise never equal its stored form and would pass for written.
  if (title.empty() || title == Text::Cut(Conditions::TitleFor(done, language), ObjectivesTab::LongestTitle))
    return true;
  for (const char* key : {"objectives.task.defaultTitle", "objectives.task.defaultStep"}) {
    // Numbers are tried up to 60 only, so "Task 61" counts as written by somebody.
    for (int i = 1; i <= Most; ++i) {
      if (title == QueltLoc::GetIn(language, key, {i})) return true;
    }
  }
  return false;
}

// What somebody writes in one language goes for all, until they write it in another one too.
void SetTitle(TaskDef& task, const std::string& language, const std::string& typed) {
  // Leaving a field unchanged must not empty the titles in the other languages below.
  if (typed == task.title.In(language)) return;
  task.title.Set(language, typed);
  for (const auto& [code, name] : QueltLoc::Available) {
    // If English says "Task 3" and somebody types "Find the key" in another language, the English
    // title is emptied. One that somebody wrote stays, and emptying a field leaves the other
    // languages alone.
    if (!typed.empty() && code != language && IsOwnTitle(task.title.In(code), task.done, code))
      task.title.Set(code, "");
  }
}

}  // namespace

void TaskWindow::AddWords(Node& page, const TaskDef& task) {
  const std::string& language = ObjectivesTab::Language();
  ObjectivesTab::AddLanguages(page, "objectives.window.words", Action<>(&TaskWindow::Refresh));
  // The callback holds its own copy of the language, so what is typed goes to the language the
  // field was made for, even if another one has been chosen since.
  TextField& title = CreatorUI::Field(
      page, "objectives.window.title.placeholder", task.title.In(language),
      {this, [this, language](const std::string& typed) {
         Change([&](TaskDef& changed) { SetTitle(changed, language, Text::Cut(Text::Trim(typed), LongestTitle)); },
                false);
       }});
  title.limit = LongestTitle;
  LeadWith(title, TextRole::Subheading);
  TranslationHint::Add(title, task.title, language);
  TextField& detail =
      CreatorUI::Area(page, "objectives.window.detail.placeholder", task.detail.In(language),
                      {this,
                       [this, language](const std::string& typed) {
                         Change([&](TaskDef& changed) { changed.detail.Set(language, Text::Trim(typed)); }, false);
                       }},
                      64);
  TranslationHint::Add(detail, task.detail, language);
}

// ---- when it is done

// A title that nobody has written says what the task asks for, or "Task 3" while nothing is chosen: in each language.
// A title that somebody wrote in one language alone goes for all.
template <class F>
void TaskWindow::ChangeDone(F change) {
  if (!list_) return Close();
  QueltRecords::Change(*list_, [&](ObjectiveBlock& block) {
    TaskDef* task = block.Edit(task_);
    if (!task) return;
    std::vector<std::string_view> follow;
    bool written = false;
    // This has to run before the condition changes: a title that nobody wrote is known by matching
    // the old condition, and would look written next to the new one.
    for (const auto& [code, name] : QueltLoc::Available) {
      const bool own = IsOwnTitle(task->title.In(code), task->done, code);
      if (own) follow.push_back(code);
      written = written || !own;
    }
    change(task->done);
    const std::vector<TaskDef>& siblings = *block.SiblingsOf(task_);
    // Its place among its siblings, counted from 1: the third gives "Task 3". This works only
    // while the task lies in that very vector, so nothing may be added or removed in between.
    const size_t number = static_cast<size_t>(task - siblings.data()) + 1;
    for (const std::string_view code : follow) {
      // Where one language is written and another empty, the empty one stays so, because the
      // written title goes for it. Filling it would hide that title behind a proposal.
      if (written && task->title.In(code).empty()) continue;
      // Whether it is a step is told by comparing addresses: the siblings of a top-level task are
      // the block's own vector. A copy of the siblings would make each task look like a step.
      task->title.Set(code, ObjectivesTab::PlainTitle(task->done, &siblings != &block.tasks, number, code));
    }
  });
  Refresh();
}

void TaskWindow::AddCondition(Node& page, const TaskDef& task) {
  Heading(page, "objectives.window.done");
  const std::vector<const ITaskCondition*> kinds = Conditions::All();
  std::vector<std::string> labels;
  for (const ITaskCondition* kind : kinds) labels.push_back(kind->LabelKey());
  const ITaskCondition& now = Conditions::Get(task.done.kind);
  const std::vector<QueltButton*> buttons =
      CreatorUI::ChoiceGrid(page, "Conditions", CreatorUI::Keys(labels.begin(), labels.end()),
                            CreatorLists::PlaceIn(kinds | std::views::transform(&ITaskCondition::Id), now.Id()), 2,
                            {this, [this, kinds](int chosen) {
                               const std::string id(kinds[static_cast<size_t>(chosen)]->Id());
                               if (id == done_.kind) return;  // what somebody has chosen for it stays
                               // Lets the next page scroll to the fields of the new kind, which
                               // may lie below the screen.
                               pickedKind_ = true;
                               ChangeDone([&](TaskCondition& done) {
                                 // The check above looks at the window's copy, this one at the
                                 // stored condition, which may have got the same kind meanwhile.
                                 // Extra and item belong to the old kind and must go before
                                 // Defaults fills in what the new one needs.
                                 if (done.kind != id) done.extra = done.item = std::nullopt;
                                 done.kind = id;
                                 Conditions::Get(id).Defaults(done);
                               });
                             }});
  for (size_t i = 0; i < buttons.size(); ++i) {
    // Buttons and kinds share their index, so both have to keep the order in which the labels were
    // made.
    buttons[i]->ShowPicture(kinds[i]->Icon());
    buttons[i]->label->SetAlign(AlignX::Left, AlignY::Middle);
    Factory::FillWidth(*buttons[i]->label);
  }
  if (!DeviceManager::IsMobile()) {  // close together: the fields that belong to the chosen one are seen below them
    Node& grid = *page.Child("Conditions");
    grid.Get<ColumnLayout>()->SetSpacing(0);
    for (Node* row : grid.children()) Factory::Size(*row, -1, KindHeight);
  }
  Box& card = CreatorUI::Card(page, "Fields", ColorRole::SurfaceRaised);
  Node& fields = card.node();
  // Asked again with each new page, so the warning goes away by itself once the task can be done.
  const std::string fault = marksFault_ ? ObjectiveChecks::ProblemOf(*list_, task) : "";
  if (!fault.empty()) {
    CreatorUI::Edge(card, CreatorUI::C(ColorRole::Warning));
    CreatorUI::Label(card, fault, TextRole::BodySmall, ColorRole::Warning).SetWrap(true);
  }
  // Has to be copied before the fields are built, since they work on this member and not on the
  // stored task. Their callback then puts the whole copy back, which also brings the proposed
  // title up to date.
  done_ = task.done;
  now.BuildFields(fields, done_, {this, [this] { ChangeDone([&](TaskCondition& done) { done = done_; }); }});
}

// ---- the way there

void TaskWindow::AddGuide(Node& page, const TaskDef& task) {
  const TaskGuide& guide = task.guide;
  Heading(page, "objectives.window.guide");
  const std::string place = Conditions::Get(task.done.kind).TargetOf(task.done);
  GuideTargets::Options targets = GuideTargets::Everything();
  // Put before the other targets, with words that name what the condition itself leads to, or say
  // that it leads nowhere.
  targets.insert(targets.begin(), {.id = TaskGuide::FromCondition,
                                   .words = place.empty() ? QueltLoc::Get("objectives.guide.fromConditionNone")
                                                          : QueltLoc::Get("objectives.guide.fromConditionIs",
                                                                          {GuideTargets::Say(place)})});
  Conditions::Pick(
      page, "objectives.window.guide.target", std::move(targets),
      guide.ByCondition() ? TaskGuide::FromCondition : guide.target,
      {this, [this](const std::string& id) { Change([&](TaskDef& changed) { changed.guide.target = id; }); }});

  Box& aids = CreatorUI::Row(page, "Aids", 6, 38);
  // Aids and AidIcons are read with the same index, so a new aid needs its icon at the same place.
  for (size_t i = 0; i < QueltGuide::Aids.size(); ++i) {
    const std::string aid = QueltGuide::Aids[i], key = "objectives.aid." + aid;
    const bool on = std::ranges::count(guide.aids, aid) > 0;
    const char* sign = UI::QueltPhoneSize::IsPhone() ? "" : QueltGuide::AidIcons[i];  // the words need all of the row
    QueltButton& button = CreatorUI::Button(aids, key, ButtonVariant::Secondary, sign,
                                            {this,
                                             [this, aid] {
                                               Change([&](TaskDef& changed) {
                                                 // Switches by what is stored, not by how the button
                                                 // looked: if nothing was erased, the aid was off and
                                                 // is added.
                                                 if (std::erase(changed.guide.aids, aid) == 0)
                                                   changed.guide.aids.push_back(aid);
                                               });
                                             }},
                                            ControlSize::Small, key + ".tip");
    button.SetSelected(on);
    button.node().name = "Aid_" + aid;
    UI::QueltTick::Add(button);
  }
  if (guide.aids.empty()) {
    CreatorUI::Hint(page, "objectives.window.guide.noAids");
    return;
  }
  // Also serves as the index of the chosen entry, so the hint has to stay second in the choice.
  const bool asHint = guide.when == TaskGuide::AsHint;
  CreatorUI::Choice(
      page, "When", {"objectives.window.guide.when.start", "objectives.window.guide.when.hint"}, asHint,
      {this, [this](int chosen) {
         Change([&](TaskDef& changed) { changed.guide.when = chosen ? TaskGuide::AsHint : TaskGuide::Start; });
       }});
  if (asHint)
    AddSeconds(page, "objectives.window.guide.after", guide.after, {5, 3600},
               [](TaskDef& changed) -> float& { return changed.guide.after; });
}

// ---- hint and time

void TaskWindow::AddSeconds(Node& page, std::string_view key, float now, Range range,
                            std::function<float&(TaskDef&)> field) {
  // The field is passed as a function because the task to be written to exists only within Change.
  // Typed values are brought into the range, so 2 becomes 5 with a least of 5, and the new page
  // shows the number that was really stored.
  Conditions::Number(page, key, now,
                     {this,
                      [this, range, field](float typed) {
                        Change([&](TaskDef& changed) { field(changed) = std::clamp(typed, range.least, range.most); });
                      }},
                     "objectives.unit.seconds");
}

void TaskWindow::AddHint(Node& page, const TaskDef& task) {
  Heading(page, "objectives.window.hint");
  const bool on = task.hint.after > 0;
  CreatorUI::Choice(
      page, "Hint", {"objectives.window.hint.none", "objectives.window.hint.after"}, on,
      {this, [this](int chosen) {
         // Zero means that there is no hint. Switching it on makes 30 out of 0 and leaves a longer
         // time alone; switching it off forgets the time but keeps the text.
         Change([&](TaskDef& changed) { changed.hint.after = chosen ? std::max(changed.hint.after, HintFrom) : 0; });
       }});
  if (!on) return;
  AddSeconds(page, "objectives.window.hint.seconds", task.hint.after, {5, 3600},
             [](TaskDef& changed) -> float& { return changed.hint.after; });
  const std::string& language = ObjectivesTab::Language();
  CreatorUI::Field(page, "objectives.window.hint.placeholder", task.hint.text.In(language),
                   {this, [this, language](const std::string& typed) {
                      Change([&](TaskDef& changed) { changed.hint.text.Set(language, Text::Trim(typed)); }, false);
                    }});
}

void TaskWindow::AddTime(Node& page, const TaskDef& task) {
  // The order carries meaning: the index picks the text keys, is worked out again from the stored
  // limit below, and gives the value that is saved.
  static constexpr std::array<const char*, 3> Choices{"none", TaskTime::Missed, TaskTime::Noted};
  Heading(page, "objectives.window.time");
  std::vector<std::string> keys, tips;
  for (const char* choice : Choices) {
    keys.push_back(std::string("objectives.window.time.") + choice);
    tips.push_back(keys.back() + ".tip");
  }
  // A limit of zero or less is none, whatever is stored for what happens afterwards.
  const int now = task.time.limit <= 0 ? 0 : task.time.Ends() ? 1 : 2;
  CreatorUI::Choice(page, "Time", CreatorUI::Keys(keys.begin(), keys.end()), now,
                    {this,
                     [this](int chosen) {
                       Change([&](TaskDef& changed) {
                         // Going from one kind of limit to the other keeps 90 seconds as they are;
                         // coming from none it begins at 60.
                         changed.time.limit = chosen ? std::max(changed.time.limit, LimitFrom) : 0;
                         if (chosen) changed.time.then = Choices[static_cast<size_t>(chosen)];
                       });
                     }},
                    {}, CreatorUI::Keys(tips.begin(), tips.end()));
  if (task.time.limit > 0)
    AddSeconds(page, "objectives.window.time.seconds", task.time.limit, {5, 36000},
               [](TaskDef& changed) -> float& { return changed.time.limit; });
}

}  // namespace Quelt::Creator
