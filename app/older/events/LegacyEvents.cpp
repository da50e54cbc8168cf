/*
 * Brings the older events and tasks from the server into the room, and sends them back when
 * somebody saves. The deciding device reads them in Load and writes them to the room in Share,
 * while Look lifts the cover once the room is ready. From then on the room holds the current
 * state: a turn that differs from the saved one means unsaved work, and records under WasKey keep
 * what the server has. Save builds both states with ToSave, posts them, and lets Saved note in the
 * room what is stored now.
 */
#include "app/older/events/LegacyEvents.h"

#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/AlertSaver.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "app/older/events/EventRunner.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/older/events/StoredEvents.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "base/Numbers.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc, UI::QueltPopup;

namespace {

PerRun<std::vector<Own<RoomRecord<std::string>>>> marks;  // what is read, changed and saved

std::string SceneId() { return std::to_string(TPSaver::SceneId()); }
std::string SpaceId() { return TPSaver::Instance ? std::to_string(TPSaver::Instance->tpId) : ""; }

template <class R>
Task<Reading<R>> Post(std::string route, R question) {
  if (!UserData::Instance) co_return Reading<R>::Failed("Nobody is signed in.");
  co_return co_await QueltCreatorApi::Post<R>(std::move(route), question);
}

// One lost answer is no reason to send everybody home.
template <class R>
Task<Reading<R>> Get(std::string route, R question) {
  constexpr double Patience = 30;  // seconds
  const double until = Clock::RealTime() + Patience;
  // If each try fails at once, they come at 0, 1, 3, 7, 12, 17, 22 and 27 s. The next would come
  // at 32, beyond the 30, so the last failure is returned. An expired session is returned without
  // another try, since asking again can't renew it.
  for (float pause = 1;; pause = std::min(pause * 2, 5.0f)) {
    Reading<R> answer = co_await Post(route, question);
    if (answer || Clock::RealTime() + pause > until || ApiConnection::LooksExpired(answer.why)) co_return answer;
    Log::Warning("[Older] " + route + " failed, and is asked again: " + answer.why);
    co_await RealSeconds(pause);
  }
}

// News of a save: up to which turn, and the changed records by their keys in the room. An empty record is gone.
struct SavedWord {
  std::string turn;
  ByName<std::string> records;
  FIELDS(turn, records)
};

void Saved(RoomPlayer*, const SavedWord& word) {
  // This is the turn at which the save began, not the present one, so a change made meanwhile
  // still counts as unsaved.
  RoomTable changes{{OlderRoom::SavedKey, word.turn}};
  for (const auto& [key, text] : word.records) {
    // The entry is made in any case, and stays empty if the room still has what was saved, so the
    // old mark goes. If A was saved and the room has B by now, the mark becomes A, and the next
    // save sends A as before and B as now.
    RoomValue& was = changes[OlderRoom::WasKey + key];
    if (Net::RoomInfo(key) != text) was = text.empty() ? OlderRoom::None : text;  // changed again meanwhile
  }
  OlderRoom::Write(std::move(changes));
}

// All events and tasks as they are, and as they are stored as far as this room knows.
struct ToSave {
  StoredEvents before, now;
  SavedWord word;

  // before starts as a copy of now, then Find puts the stored form back for each record with a
  // mark. An unchanged event is the same in both, one marked None is only in now, and a deleted
  // one only in before.
  ToSave() {
    word.turn = Net::RoomInfo(OlderRoom::TurnKey);
    for (const auto& event : QueltTriggerEventManager::queltEventsList()) now.events.push_back(*event);
    now.tasks = QueltEventsScenarios::All();
    // These stay raw JSON and go into both states, so that a save doesn't make them look new or
    // deleted.
    const Json odd = ReadJson(Net::RoomInfo(OlderRoom::OddKey)).OrDefault();
    if (odd.is_object()) {
      now.oddEvents = odd.value("events", std::vector<Json>());
      now.oddTasks = odd.value("tasks", std::vector<Json>());
    }
    before = now;
    for (const auto& [name, was] : Net::RoomInfoStartingWith(OlderRoom::WasKey)) Find(name, was);
    // Find appends what it restores, so the order by number has to be made again.
    std::ranges::stable_sort(before.events, {}, &QueltEventTrigger::number);
  }

 private:
  void Find(const std::string& name, std::string_view was) {
    const std::string key = name.substr(std::strlen(OlderRoom::WasKey));
    // The text that is being saved, for Saved to compare with the room's later.
    word.records[key] = Net::RoomInfo(key);
    if (key == OlderRoom::TasksKey) {
      before.tasks = QueltEventsScenarios::TasksIn(was == OlderRoom::None ? "" : was);
      return;
    }
    std::erase_if(before.events, [&](const QueltEventTrigger& event) { return OlderRoom::EventKey + event.id == key; });
    if (was == OlderRoom::None) return;
    if (auto event = ::Record::Read<QueltEventTrigger>(was, ::Record::Blocks))
      before.events.push_back(std::move(*event));
  }
};

// One at most, however many events have changed, and 0 for somebody who may not save them.
size_t CountUnsaved() {
  const bool unsaved = LegacyEvents::Enabled() && LegacyEvents::Unsaved();
  return unsaved && ScenePermissionService::Instance().CanEditScenarios() ? 1 : 0;
}

Task<bool> SaveOrSay() {
  const std::string why = co_await LegacyEvents::Save();
  if (!why.empty()) QueltPopup::Notify(QueltLoc::Get("older.save.failed"), why);
  co_return why.empty();
}

}  // namespace

void LegacyEvents::Boot() {
  Net::OnRequest(OlderRoom::AskSaved, &Saved, &Net::Anybody);
  for (const char* key : {OlderRoom::ReadKey, OlderRoom::TurnKey, OlderRoom::SavedKey}) {
    marks->push_back(Make<RoomRecord<std::string>>(key));
    marks->back()->Changed.Listen(Action<>([] { (*Changed)(); }));
  }
  UnsavedWork::Add({.name = "older events", .count = &CountUnsaved, .save = &SaveOrSay});
}

bool LegacyEvents::Enabled() {
  const SceneMaker* maker = SceneMaker::Instance.Get();
  return maker && maker->myTP && maker->myTP->OlderEvents;
}
bool LegacyEvents::Ready() { return OlderRoom::Ready(); }
bool LegacyEvents::Unsaved() { return Net::RoomInfo(OlderRoom::TurnKey) != Net::RoomInfo(OlderRoom::SavedKey); }

// ---- reading

void LegacyEvents::OnStart() {
  SceneMaker* maker = SceneMaker::Instance.Get();
  if (!maker) return;
  maker->OnAPIDataReady.Listen(this, &LegacyEvents::Begin);
  // The data may have been ready before this listened, and then no signal would come.
  if (maker->IsAPIDataReady) Begin();
}

void LegacyEvents::Begin() {
  // The device that decides asks for them 30 s at most. One that never brings them keeps nobody out for good.
  constexpr double Patience = 40;  // seconds
  if (!Enabled() || cover_.waiting()) return;
  cover_.Begin("the events", Patience);
  Changed->Listen(this, &LegacyEvents::Look);
  Net::MasterChanged->Listen(this, &LegacyEvents::Look);
  // Somebody who joins later may find the events in the room already, with no change to tell of
  // it.
  Look();
}

// Runs at each change of the marks and when another device begins to decide, so that the next one
// loads if the first has gone. loading_ keeps a second Load from starting beside the first.
void LegacyEvents::Look() {
  if (Ready())
    cover_.End();
  else if (Net::Decides() && !loading_)
    Run(Load());
}

void LegacyEvents::GiveUp(const std::string& why) {
  Log::Error("[Older] The events can't be loaded: " + why);
  AlertSaver::setAlertForMainMenu(true, QueltLoc::Get("older.load.failed", {why}));
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
}

Routine LegacyEvents::Load() {
  // It stays true after GiveUp, so that Look starts nothing new while the room is being left.
  loading_ = true;
  StoredEvents stored;
  // The count of pages is known only from an answer, so page 0 is asked in any case. A total that
  // is missing or unreadable counts as 1 and ends the loop.
  for (int page = 0, pages = 1; page < pages; ++page) {
    const auto answer =
        co_await Get("/unityevents/get", PostEvents{SceneId(), SpaceId(), std::nullopt, std::to_string(page)});
    if (!answer) co_return GiveUp(answer.why);
    stored.AddEvents(answer->events.value_or(std::vector<Json>()));
    pages = Numbers::ParseInt(answer->totalPages.value_or("")).value_or(1);
    SceneMaker& maker = *SceneMaker::Instance;
    // Only from the Animations phase on, so that this text doesn't replace that of an earlier
    // phase.
    if (page + 1 < pages && maker.currentLoadPhase >= LoadingStatus::LoadPhase::Animations) {
      const int read = static_cast<int>(stored.events.size());
      // The second number estimates the total in whole numbers: 45 events after 2 of 5 pages give
      // 45 / 2 = 22, times 5 = 110.
      maker.SetLoadingStatus(LoadingStatus::LoadPhase::Events,
                             QueltLoc::Get("older.loading", {read, read / (page + 1) * pages}));
    }
  }
  const auto tasks = co_await Get("/unitytasks/get", PostTasks{SceneId(), SpaceId()});
  if (!tasks) co_return GiveUp(tasks.why);
  stored.AddTasks(tasks->tasks.value_or(std::vector<Json>()));
  co_await Share(std::move(stored));
  loading_ = false;
  Look();
}

// Things that an event hides at its start may still be on their way.
Routine LegacyEvents::Share(StoredEvents stored) {
  constexpr double AtMost = 20;               // seconds
  constexpr size_t InOneMessage = 200 << 10;  // bytes
  const auto missing = [&] {
    return std::ranges::any_of(stored.events, [](const QueltEventTrigger& event) {
      return event.isStarted && event.hideOnStart &&
             std::ranges::any_of(event.targetObjects, [](const DoubleTarget& step) {
               // Only things that the scene's data knows are waited for. A target that is no
               // longer part of the scene would cost the full 20 s.
               return SceneMaker::Instance->FindObjectDataByApiID(step.target) &&
                      !RuntimeMadeObject::WithId(step.target);
             });
    });
  };
  for (const double until = Clock::RealTime() + AtMost; missing() && Clock::RealTime() < until;)
    co_await RealSeconds(0.1f);
  // During the waits another device may have taken over or filled the room, and writing now would
  // overwrite its state.
  if (!Net::Decides() || Ready()) co_return;

  RoomTable changes;
  size_t bytes = 0;
  for (const QueltEventTrigger& event : stored.events) {
    std::string record = ::Record::Write(event, ::Record::Blocks);
    bytes += record.size();
    changes[OlderRoom::EventKey + event.id] = std::move(record);
    // Checked after adding, so a message can go over the limit by its last record: two of 150,000
    // bytes go out together as 300,000.
    if (bytes < InOneMessage) continue;
    Net::SetRoomInfo(std::exchange(changes, {}));
    bytes = 0;
  }
  if (!stored.oddEvents.empty() || !stored.oddTasks.empty())
    changes[OlderRoom::OddKey] = WriteJson(Json{{"events", stored.oddEvents}, {"tasks", stored.oddTasks}});
  changes[OlderRoom::TasksKey] = QueltEventsScenarios::Stored(stored.tasks);
  // Part of the last message, after all events: if the device goes between two messages, a
  // half-filled room isn't marked as read.
  changes[OlderRoom::ReadKey] = "1";
  Net::SetRoomInfo(changes);
  // Comes after the tasks are written, because MayBegin asks them whether it is this event's turn.
  for (const QueltEventTrigger& event : stored.events) {
    if (EventRunner::MayBegin(event)) EventRunner::HideAllTargets(event);
  }
}

// ---- writing

Task<std::string> LegacyEvents::Save() {
  if (!ScenePermissionService::Instance().CanEditScenarios()) co_return QueltLoc::Get("older.save.forbidden");
  if (!Ready()) co_return QueltLoc::Get("older.save.notRead");
  // Taken before the first wait, so that events, tasks and turn are of one moment, whatever others
  // change during the posts.
  const ToSave unsaved;
  const auto events =
      co_await Post("/unityevents/save", PostEvents{SceneId(), SpaceId(), std::nullopt, std::nullopt,
                                                    unsaved.now.EventRecords(), unsaved.before.EventRecords()});
  if (!events) co_return events.why;
  const auto tasks = co_await Post(
      "/unitytasks/save", PostTasks{SceneId(), SpaceId(), unsaved.now.TaskRecords(), unsaved.before.TaskRecords()});
  if (!tasks) co_return tasks.why;
  // Sent only after both posts have succeeded. If one fails, the marks stay as they are and the
  // next Save sends events and tasks again.
  Net::Request(OlderRoom::AskSaved, unsaved.word);
  co_return "";
}

}  // namespace Quelt::Creator
