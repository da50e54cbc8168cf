/*
 * Fills the two windows that players see of a list: all its tasks with their states, and how it
 * went once it is over. Both read states from the list's view and times from its progress, and
 * build their rows from these. The window with all tasks is made once and filled again by Follow
 * while it is open; the one for the end is made anew each time. Both modals live in the state of
 * the run, with the list shown last and the moment at which the end appeared, which keeps that
 * window from closing too early.
 */
#include "app/activity/objectives/ObjectivesWindows.h"

#include "app/activity/objectives/ObjectivesHud.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/roles/EndMoment.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/kit/QueltNumbers.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CloseButton.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using Net = QueltCreatorNet;
using State = ObjectiveView::State;

namespace {

constexpr std::string_view Separator = "  ·  ";

// The list in shown stays noted after its window has closed, so Follow asks for the window as
// well. The time and frame belong to the finished window and serve HasJustFinished.
struct Windows {
  Own<CreatorModal> list, finished;
  Ref<QueltObjectives> shown;
  double finishedAt = 0;
  int64_t finishedFrame = 0;
};
PerRun<Windows> windows;

struct Mark {
  const char* icon;
  ColorRole colour;
};
// Open and Going share the last mark. The task that is current gets a flag in AddRow instead,
// whatever its state.
Mark MarkOf(State state) {
  return state == State::Done      ? Mark{"check_circle", ColorRole::Success}
         : state == State::Missed  ? Mark{"close", ColorRole::Danger}
         : state == State::Skipped ? Mark{"skip_next", ColorRole::TextMuted}
                                   : Mark{"trip_origin", ColorRole::TextMuted};
}

// Of a quiz that they may not take again: they did take it.
bool IsLost(const TaskDef& task) { return TaskConditions::Get(task.done.kind).Lost(task.done, nullptr); }
std::string SayMissed(const TaskDef& task) {
  return QueltLoc::Get(IsLost(task) ? "objectives.list.lost" : "objectives.list.missed");
}

// Empty for a task that isn't done, which callers take as nothing to say. A task that began at 60
// and was done at 95 gives the words for 35.
std::string TimeTaken(const ObjectiveProgress& progress, const std::string& task) {
  const auto done = progress.done.find(task);
  return done == progress.done.end() ? "" : ObjectivesHud::Duration(done->second - progress.Began(task));
}

// What somebody has of the scores that they see while they play. Those for the last task may come a moment after it.
class OwnScores final : public Component {
 public:
  // Speaks once at the start, as the event tells only of later changes. The node needs its Label
  // before this component is added, since Say dereferences it.
  void OnCreate() override {
    QueltScore::Changed->Listen(this, &OwnScores::Hear);
    Say();
  }

 private:
  void Hear(const std::string&, const std::string&, float, const std::string&) { Say(); }
  void Say() {
    std::vector<std::string> all;
    bool any = false;
    for (const ScoreDef& score : QueltScore::Setup().scores) {
      if (!score.IsPersonal() || !score.onHud) continue;
      const float value = QueltScore::Get(score.id);
      // One score away from its start value is enough to show the line, and then it names all that
      // qualify. With starts of 10 and 0, values of 10 and 0 hide it, while 10 and 2 show both.
      any |= value != score.start;
      all.push_back(QueltLoc::Get("common.labelValue", {score.Name(), UI::QueltNumbers::Say(value, "0.##")}));
    }
    node().Get<Label>()->SetText(Text::Join(all, Separator));
    node().SetActive(any && QueltScore::Visibility().own == ScoringSetup::Live);
  }
};

// The footer is cleared first because FillList comes here at each refill, and buttons would pile
// up. The button raises Closing rather than hiding the modal, so that the handler from Make
// decides.
void AddClose(CreatorModal& modal) {
  CreatorUI::Clear(*modal.footer);
  CreatorUI::Spring(*modal.footer);
  CloseButton(*modal.footer, {&modal, [&modal] { modal.RaiseClosing(); }});
}

// It comes by itself: a click that was meant for the room doesn't close it unread.
bool HasJustFinished(const CreatorModal& modal) {
  // Both spans have to pass before the window can be closed. Shown at second 20 and frame 600, it
  // closes from second 21 on, but not before frame 603. If frames take half a second each, it is
  // the frames that decide.
  constexpr double Unwanted = 1;  // seconds
  constexpr int64_t Seen = 3;     // frames: on a slow phone one of them takes as long
  return windows->finished.Get() == &modal &&
         (Clock::RealTime() < windows->finishedAt + Unwanted || Clock::Frame() < windows->finishedFrame + Seen);
}

Own<CreatorModal> Make(const char* name, std::string_view titleKey, float width, float height) {
  Own<CreatorModal> modal = CreatorUI::MakeModal(name, titleKey, width, height);
  PlayPaper::Under(*modal);
  modal->InPlay();
  // Whatever raises Closing is held back while the end is fresh. HideFinished calls Show itself
  // and so works at once. Closing only hides the modal; its Own keeps it for the next time.
  modal->Closing.Listen(Action<>(modal.Get(), [shown = modal.Get()] {
    if (!HasJustFinished(*shown)) shown->Show(false);
  }));
  return modal;
}

}  // namespace

// ---- all tasks of a list

void ObjectivesWindows::ShowList(QueltObjectives& list) {
  // Made at first use and kept, so the width for phones is chosen only once. It has no title key,
  // as FillList writes the title of the list.
  if (!windows->list) {
    windows->list = Make("QueltObjectivesList", {}, DeviceManager::IsMobile() ? 560 : 520, 620);
  }
  // Compared before shown is overwritten. The same list opens where the player left it; another
  // one starts at the top.
  if (windows->shown != &list) windows->list->body->SetAnchoredPosition({});  // not where another was left
  windows->shown = list;
  FillList(list);
  windows->list->Show(true);
}

// An open window is closed whichever list is passed, so changing from one list to another takes a
// second call. With no list, this can only close.
void ObjectivesWindows::ToggleList(QueltObjectives* list) {
  if (windows->list && windows->list->IsShown())
    windows->list->Show(false);
  else if (list)
    ShowList(*list);
}

void ObjectivesWindows::Follow() {
  if (windows->list && windows->list->IsShown() && windows->shown) FillList(*windows->shown);
}

// Expects windows->list to exist, which both callers see to. The body is emptied and built again,
// but its position is left alone here, since Follow may call this while somebody is reading.
void ObjectivesWindows::FillList(QueltObjectives& list) {
  CreatorModal& modal = *windows->list;
  const ObjectiveView& view = list.View();
  CreatorUI::Clear(*modal.body);
  modal.title->SetText(list.Title());
  std::string kicker = QueltLoc::Get("objectives.list.done", {view.DoneCount(), view.TaskCount()});
  if (list.block().IsShared())
    kicker = QueltLoc::Get("objectives.list.kicker." + list.block().scope) + std::string(Separator) + kicker;
  modal.Kicker(kicker);
  for (const TaskDef* task : view.tasks) {
    AddRow(*modal.body, list, *task, false);
    for (const TaskDef& step : task->steps) AddRow(*modal.body, list, step, true);
  }
  AddClose(modal);
  modal.Hug(260, 620);
}

void ObjectivesWindows::AddRow(Node& body, QueltObjectives& list, const TaskDef& task, bool isStep) {
  const ObjectiveView& view = list.View();
  const State state = view.StateOf(task);
  // The current task is known by its address, so the task has to come from the view itself or be a
  // step inside one of its tasks. A copy would never be current, nor be found among the open ones
  // below.
  const bool isCurrent = &task == view.Current(), isOpen = state == State::Open || state == State::Going;
  Box& row = ListRow(body, "Task_" + task.id);
  Factory::Row(row, 10, {isStep ? 36.0f : 12.0f, 12, 8, 8});
  if (isCurrent) ShowChosen(row);
  const Mark mark = isCurrent ? Mark{"flag", ColorRole::Accent} : MarkOf(state);
  CreatorUI::Icon(row, mark.icon, 20, mark.colour);
  Box& words = CreatorUI::Column(row, "Words", 2);
  Factory::Size(words, -1, -1, 1).SetMinWidth(0);
  const std::string optional = task.optional ? "  " + QueltLoc::Get("objectives.list.optional") : "";
  CreatorUI::Words(words, task.Title() + optional, isCurrent ? TextRole::BodyStrong : TextRole::Body,
                   isOpen ? ColorRole::TextPrimary : ColorRole::TextSecondary)
      .SetTags(false)
      .SetWrap(true);
  if (const std::string about = AboutTask(list, task, isCurrent); !about.empty())
    CreatorUI::Words(words, about, TextRole::Caption, ColorRole::TextSecondary).SetTags(false).SetWrap(true);
  if (!std::ranges::count(view.open, &task)) return;
  // The card has no room for all tasks of a long checklist, and people choose with which they begin.
  const ITaskCondition& kind = TaskConditions::Get(task.done.kind);
  if (const std::string key = kind.OpenKey(task.done); !key.empty()) {
    // The condition is copied into the button, which then doesn't depend on the TaskDef. The list
    // is hidden first, so that it doesn't stay over what opens.
    CreatorUI::Button(row, key, ButtonVariant::Secondary, kind.Icon(), Action<>([done = task.done] {
                        windows->list->Show(false);
                        TaskConditions::Get(done.kind).Open(done);
                      }),
                      ControlSize::Small)
        .node()
        .name = "Open";
  }
  // Only an open task that is optional gets this far and can be skipped. The button keeps its id,
  // not the task.
  if (!view.IsOptional(task)) return;
  CreatorUI::Button(row, "objectives.hud.skip", ButtonVariant::Ghost, "skip_next",
                    {&list, [&list, id = task.id] { list.Skip(id); }}, ControlSize::Small, "objectives.hud.skip.tip")
      .node()
      .name = "Skip";
}

std::string ObjectivesWindows::AboutTask(const QueltObjectives& list, const TaskDef& task, bool isCurrent) {
  const ObjectiveProgress& progress = list.Progress();
  std::string about;
  const auto add = [&](const std::string& words) {
    if (!words.empty()) about.append(about.empty() ? "" : Separator).append(words);
  };
  // Only the current task shows its detail, which keeps the other rows of a long list short.
  if (isCurrent) add(task.detail.Get());
  const auto who = progress.who.find(task.id);
  // Stays null for a list that isn't shared, for a task with nobody noted, and for a player whom
  // WhoIs doesn't find. The line then leaves out the name and still gives the time.
  const RoomPlayer* by = !list.block().IsShared() || who == progress.who.end() ? nullptr : Net::WhoIs(who->second);
  if (by) add(QueltLoc::Get("objectives.list.by", {Net::NameOf(by)}));
  add(TimeTaken(progress, task.id));
  if (progress.missed.contains(task.id)) add(SayMissed(task));
  return about;
}

// ---- how it went

bool ObjectivesWindows::FinishedIsOpen() { return windows->finished && windows->finished->IsShown(); }

void ObjectivesWindows::HideFinished() {
  if (windows->finished) windows->finished->Show(false);
}

void ObjectivesWindows::ShowFinished(const QueltObjectives& list) {
  const ObjectiveProgress& progress = list.Progress();
  if (progress.finished <= 0) return;  // it has begun anew before there was time for this
  const bool didAll = ObjectivesHud::DidAll(list);
  // Made anew because the title depends on whether all was done; a window from an earlier end is
  // replaced.
  windows->finished =
      Make("QueltObjectivesDone", didAll ? "objectives.finished.title" : "objectives.finished.titleOver", 820, 0);
  CreatorModal& modal = *windows->finished;
  modal.Kicker(list.Title());
  EndMoment::On(modal, EndMoment::Title::Speaks).Greet(didAll);
  const ObjectiveView& view = list.View();
  CreatorUI::Words(
      *modal.body,
      QueltLoc::Get("objectives.finished.total", {ObjectivesHud::Duration(progress.finished - progress.started)}),
      TextRole::Heading);
  CreatorUI::Words(*modal.body, "", TextRole::Heading).SetTags(false).node().Add<OwnScores>();
  if (!didAll) {  // else the title says it
    const auto done = static_cast<int>(progress.done.size()), missed = static_cast<int>(progress.missed.size());
    // Done and missed are counted against each other only if something was missed and nothing
    // lost. With 4 done and 1 missed, the line gives 4 and 1; if that one is a quiz that can't be
    // taken again, it says how many of all are done.
    const bool anyLost = std::ranges::any_of(
        view.leaves, [&](const TaskDef* task) { return view.StateOf(*task) == State::Missed && IsLost(*task); });
    CreatorUI::Words(*modal.body,
                     missed && !anyLost ? QueltLoc::Get("objectives.finished.counts", {done, missed})
                                        : QueltLoc::Get("objectives.list.done", {view.DoneCount(), view.TaskCount()}),
                     TextRole::BodyStrong, ColorRole::TextSecondary);
  }
  // Compares the written words, not the numbers: a time that reads just like zero is left out too.
  const auto timeOf = [&](const TaskDef& task) {
    std::string taken = TimeTaken(progress, task.id);
    return taken == ObjectivesHud::Duration(0) ? std::string() : taken;
  };
  // Where one task took all the time, the total says it.
  const bool compares =
      std::ranges::count_if(view.leaves, [&](const TaskDef* task) { return !timeOf(*task).empty(); }) > 1;
  for (const TaskDef* task : view.leaves) {
    const State state = view.StateOf(*task);
    // At the end, a task that is still open gets the mark of a skipped one. Its words further down
    // still say that it wasn't done.
    const Mark mark = MarkOf(state == State::Open ? State::Skipped : state);
    Box& row = CreatorUI::Row(*modal.body, "Task", 8);
    row.node().Need<LayoutSize>().SetMinHeight(26);
    CreatorUI::Icon(row, mark.icon, 18, mark.colour);
    Label& title = CreatorUI::Words(row, task->Title(), TextRole::BodySmall);
    title.SetWrap(true).SetMaxLines(2).SetTags(false).SetOverflow(Overflow::Ellipsis);
    Factory::FillWidth(title);
    // A done task shows its time only if at least two tasks have one to compare. Where the only
    // time is 42 seconds, the row has just its mark.
    const std::string result = state == State::Done      ? compares ? timeOf(*task) : ""
                               : state == State::Missed  ? SayMissed(*task)
                               : state == State::Skipped ? QueltLoc::Get("objectives.list.skipped")
                                                         : QueltLoc::Get("objectives.list.notDone");
    CreatorUI::Words(row, result, TextRole::BodyStrong,
                     state == State::Missed ? ColorRole::Danger
                     : state == State::Done ? ColorRole::TextPrimary
                                            : ColorRole::TextSecondary)
        .SetWrap(false)
        .SetAlign(AlignX::Right, AlignY::Middle);
  }
  AddClose(modal);
  // An end is left with the button that stands on its floor, on phones too, where other windows have only a cross.
  modal.close->node().SetActive(false);
  // Taken last, right before the window appears, so that the work of building it doesn't use up
  // the time in which it can't be closed.
  windows->finishedAt = Clock::RealTime();
  windows->finishedFrame = Clock::Frame();
  modal.Show(true);
}

}  // namespace Quelt::Creator
