#include "app/activity/objectives/ObjectivesNews.h"

#include "app/activity/dialogues/DialogueTalk.h"
#include "app/activity/objectives/ObjectivesHud.h"
#include "app/activity/objectives/ObjectivesWindows.h"
#include "app/activity/quizzes/QuizPlayer.h"
#include "app/interface/focus/ScreenBusy.h"
#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/sound/QueltUISound.h"
#include "base/Text.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::ScreenNews, UI::ScreenPlaces;

namespace {

// A banner and the card never say the same at once: whoever could read the task on its card for that long, in seconds,
// needs no banner, and for a banner that comes sooner, the card waits.
constexpr double ReadIn = 0.3;

struct Waiting {
  Ref<QueltObjectives> list;
  std::string task;  // or WholeList
  double since = 0;
  double onCard = 0;  // seconds in which people could read it there
  bool IsPatient() const { return list && list->block().busy == ObjectiveBlock::BusyAfter; }
};
struct News {
  std::optional<Waiting> task;  // the newest: who missed two needs only the last
  double freeSince = -1;
  double forgottenAt = -1e6;
  Ref<QueltObjectives> forCard;  // on a phone
  std::string fresh;             // "17/task_1", for a while
  double freshUntil = 0;
  struct {
    Ref<QueltObjectives> list;
    std::string task;  // or WholeList
    double since = 0;
    Ref<Node> plate;
  } told;
};
PerRun<News> news;

// To talk to somebody is a task that is done before they say a word.
bool IsBusy() { return ScreenBusy::Now() || DialogueTalk::Begins(); }

const TaskDef* TaskOf(const QueltObjectives& list, const std::string& task) { return list.View().Find(task); }

bool StillHolds(const Ref<QueltObjectives>& list, const std::string& task, double since) {
  const TaskDef* current = list ? list->View().Current() : nullptr;
  if (!current || (task != ObjectivesNews::WholeList && current->id != task)) return false;
  const QueltObjectives* pinned = QueltObjectives::Pinned();
  return !pinned || list == pinned || QueltObjectives::PinnedAt() <= since;
}

void MarkFresh(const QueltObjectives& list, const std::string& task) {
  news->fresh = list.Id() + "/" + task;
  news->freshUntil = Clock::RealTime() + ObjectivesNews::FreshSeconds;
  if (list.Showing()) QueltObjectives::Pin(list.Id());
}

// A banner in the middle of the upper edge, which then flies to the card.
void Fill(Node& plate, const Ref<QueltObjectives>& list, const std::string& id) {
  if (!list) return;
  news->told.plate = plate;
  PlayPaper::Under(plate);  // as light as the card that it becomes
  const TaskDef* task = TaskOf(*list, id);
  const int count = list->View().TaskCount();
  Box& head = CreatorUI::Row(plate, "Head", 10, 28);
  Image& tag = Factory::Panel(head, "Tag", ColorRole::Accent, 14);
  Factory::Row(tag.node(), 6, {10, 12, 3, 3});
  Factory::Size(tag, -1, 28);
  CreatorUI::Icon(tag, "flag", 18, ColorRole::TextOnAccent);
  CreatorUI::Words(tag, Text::Upper(QueltLoc::Get(task ? "objectives.banner.new" : "objectives.banner.newList")),
                   TextRole::Overline, ColorRole::TextOnAccent)
      .SetWrap(false);
  if (task) Factory::Size(head, -1, -1, 0);  // no wider than its words
  if (!task) {                               // the list of a task stands on the card
    Label& beside = CreatorUI::Words(head, QueltLoc::Plural("objectives.banner.items", count, {count}),
                                     TextRole::Caption, ColorRole::TextSecondary);
    beside.SetWrap(false).SetTags(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Right, AlignY::Middle);
    Factory::Size(beside, 110, 20, 1);  // the tag keeps its words
  }
  CreatorUI::Words(plate, ObjectivesHud::KeepWords(task ? task->Title() : list->Title()), TextRole::Title)
      .SetTags(false)
      .SetWrap(true)
      .SetMaxLines(2)
      .SetOverflow(Overflow::Ellipsis);
  UI::QueltUISound::Play(UI::QueltUICue::Notify);
  MarkFresh(*list, id);
}

// The card alone tells it where other news or a conversation have kept the banner waiting, and where that would hide
// what one reads in the room.
bool IsForCard(const QueltObjectives& list, const std::string& task, double since) {
  if (news->told.plate) return false;
  const bool wasRead = Clock::RealTime() >= since + ReadIn && ObjectivesHud::CanBeRead(list);
  if (!wasRead && !(ScreenNews::CanShow(ScreenNews::Task) && ScreenPlaces::NewsHideWords())) return false;
  if (!wasRead) UI::QueltUISound::Play(UI::QueltUICue::Notify);
  news->told = {};
  MarkFresh(list, task);
  return true;
}

void Play(const Ref<QueltObjectives>& list, const std::string& task, bool atOnce) {
  if (DeviceManager::IsMobile()) {
    news->forCard = list;
    UI::QueltUISound::Play(UI::QueltUICue::Notify);
    return MarkFresh(*list, task);
  }
  news->told = {list, task, Clock::RealTime(), nullptr};
  ScreenNews::Show(
      atOnce ? ScreenNews::TaskNow : ScreenNews::Task, [list, task](Node& plate) { Fill(plate, list, task); },
      [list, task, since = Clock::RealTime()] {
        return StillHolds(list, task, since) && !IsForCard(*list, task, since);
      });
}

// People first read what the last task has opened: this window would close it.
Task<> ShowFinishedLater(Ref<QueltObjectives> list) {
  co_await ScreenBusy::UntilFree();
  if (!list) co_return;
  ScreenTurns::Ask({ScreenTurns::AllDone,
                    {list.Get(), [list] { ObjectivesWindows::ShowFinished(*list); }},
                    &ObjectivesWindows::FinishedIsOpen,
                    [id = list->Id()] {  // they may have begun again meanwhile
                      const QueltObjectives* still = QueltObjectives::Find(id);
                      return still && still->Progress().finished > 0;
                    }});
}

}  // namespace

bool ObjectivesNews::Announce(QueltObjectives& list, const TaskDef* task) {
  if (DeviceManager::IsHeadset()) return false;
  constexpr double EndOfSession = 8;  // seconds in which people hear that it is over, and see their results
  const std::string& busy = list.block().busy;
  const std::string id = task ? task->id : WholeList;
  if (Clock::RealTime() < news->forgottenAt + EndOfSession) {
    MarkFresh(list, id);
    return true;
  }
  const bool isBusy = IsBusy();
  if (busy == ObjectiveBlock::BusyAfter ||
      (isBusy && busy != ObjectiveBlock::BusyNow && busy != ObjectiveBlock::BusySkip)) {
    if (task && isBusy && busy == ObjectiveBlock::BusyCard) QuizPlayer::ShowNextTask(list.Title(), task->Title());
    news->task = Waiting{Ref<QueltObjectives>(list), id, Clock::RealTime()};
    news->freeSince = -1;
  } else if (isBusy && busy == ObjectiveBlock::BusySkip) {
    MarkFresh(list, id);
  } else {
    Play(Ref<QueltObjectives>(list), id, busy == ObjectiveBlock::BusyNow);
  }
  return true;
}

void ObjectivesNews::Forgotten() { news->forgottenAt = Clock::RealTime(); }

void ObjectivesNews::Finished(QueltObjectives& list) {
  const std::string& ending = list.block().ending;
  if (ending == ObjectiveBlock::EndNone) return;
  if (DeviceManager::IsHeadset() || ending == ObjectiveBlock::EndToast)
    return UI::PlayNotice::ShowIcon(
        QueltLoc::Get(ObjectivesHud::DidAll(list) ? "objectives.finished.toast" : "objectives.finished.toastOver",
                      {list.Title()}),
        ObjectivesHud::DidAll(list) ? "check_circle" : "flag");
  if (list.block().busy == ObjectiveBlock::BusyNow) return ObjectivesWindows::ShowFinished(list);
  ShowFinishedLater(Ref<QueltObjectives>(list)).Forget();
}

bool ObjectivesNews::Holds(const QueltObjectives& list) { return news->task && news->task->list == &list; }

bool ObjectivesNews::IsFresh(const QueltObjectives& list, const TaskDef& task) {
  if (news->fresh.empty() || Clock::RealTime() >= news->freshUntil) return false;
  const auto place = QueltObjectives::Split(news->fresh);
  return place && place->list == list.Id() && place->task == task.id;
}

bool ObjectivesNews::OpensCard(const QueltObjectives& list) {
  const bool opens = news->forCard == &list;
  if (opens) news->forCard = nullptr;
  return opens;
}

bool ObjectivesNews::Tells(const QueltObjectives& list, const TaskDef& task) {
  if (DeviceManager::IsMobile()) return false;
  const auto is = [&](const std::string& id) { return id == task.id || id == WholeList; };
  const auto comesSoon = [] { return ScreenNews::CanShow(ScreenNews::Task); };  // not while somebody talks
  const auto& waiting = news->task;  // once the screen is free, it comes in a moment
  if (waiting && waiting->list == &list && is(waiting->task) && news->freeSince >= 0 && !waiting->IsPatient())
    return waiting->onCard < ReadIn && comesSoon();
  const auto& told = news->told;
  if (told.list != &list || !is(told.task)) return false;
  if (!told.plate) return Clock::RealTime() < told.since + ReadIn && comesSoon();
  return !told.plate->Above<UI::ScreenCard>()->node().Get<Box>()->offstage();  // a window may cover it
}

// Waiting news come once the screen has been free for a moment.
void ObjectivesNews::OnFrame() {
  constexpr double Soon = 0.35;  // seconds
  News& now = news.Get();
  if (!now.task) return;
  // Meanwhile the card names the next task, not that all is done.
  const QueltObjectives *pinned = QueltObjectives::Pinned(), *next = now.task->list.Get();
  if (pinned && next && pinned != next && pinned->Progress().finished > 0 && next->Showing())
    QueltObjectives::Pin(next->Id());
  if (IsBusy()) {
    now.freeSince = -1;
    if (next && ObjectivesHud::CanBeRead(*next)) now.task->onCard += Clock::RealDelta();
    return;
  }
  if (now.freeSince < 0) {
    now.freeSince = Clock::RealTime();
    (*QueltObjectives::Progressed)();  // the card waits for the banner
  }
  const bool patient = now.task->IsPatient();
  if (Clock::RealTime() - now.freeSince < (patient ? AfterQuiet : Soon)) return;
  now.freeSince = -1;
  const Waiting waiting = *std::exchange(now.task, std::nullopt);
  if (StillHolds(waiting.list, waiting.task, waiting.since)) {
    if (patient || waiting.onCard < ReadIn)
      Play(waiting.list, waiting.task, false);
    else
      MarkFresh(*waiting.list, waiting.task);
  }
  (*QueltObjectives::Progressed)();
}

}  // namespace Quelt::Creator
