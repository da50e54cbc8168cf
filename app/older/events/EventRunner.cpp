#include "app/older/events/EventRunner.h"

#include "app/blocks/world/PutBack.h"
#include "app/older/events/EventSteps.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltEventsScenarios.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Manager = QueltTriggerEventManager;

namespace {

// An event that waits for one of its steps to end.
struct EventRun {
  int step = 0;
  std::string animation;  // see EventSteps::Awaited
  double since = 0;       // by the room's clock
  FIELDS(step, animation, since)
  bool operator==(const EventRun&) const = default;
};
PerRun<Own<RoomEntries<EventRun>>> runs;

void Note(const std::string& id, const EventRun* run) {
  RoomTable changes;
  if (run)
    (*runs)->Put(changes, id, *run);
  else
    (*runs)->Remove(changes, id);
  Net::SetRoomInfo(changes);
}

// All steps from this one on, up to one that takes time, or a condition that doesn't hold.
void GoOn(const std::string& id, size_t from) {
  const auto event = Manager::Find(id);
  if (!event) return EventRunner::End(id);
  for (size_t i = from; i < event->targetObjects.size(); ++i) {
    const DoubleTarget& step = event->targetObjects[i];
    if (!step.isEvent && !EventSteps::Holds(step)) break;
    if (const auto awaited = step.isEvent ? EventSteps::Do(step) : std::nullopt) {
      const EventRun run{static_cast<int>(i), awaited->animation, OlderRoom::Now()};
      return Note(id, &run);
    }
  }
  EventRunner::End(id);
  QueltEventsScenarios::OnFinishTask(id);
}

// An event that can begin keeps its targets hidden until it does.
bool HidesAtStart(const RuntimeMadeObject& element) {
  return std::ranges::any_of(Manager::queltEventsList(), [&](const auto& event) {
    return event->hideOnStart && event->mainObject != element.objectApiID && EventRunner::MayBegin(*event) &&
           std::ranges::count(event->targetObjects, element.objectApiID, &DoubleTarget::target);
  });
}

// The sender only names a trigger: whether the event may begin is checked here.
void Fire(RoomPlayer*, const std::string& id) { EventRunner::PlayEvents(id); }

}  // namespace

void EventRunner::Boot() {
  runs = Make<RoomEntries<EventRun>>(OlderRoom::RunKey);
  (*runs)->Changed.Listen(
      Action<const std::string&, const std::shared_ptr<const EventRun>&, const std::shared_ptr<const EventRun>&>(
          [](const std::string& id, const auto&, const auto&) { (*Manager::Changed)(id); }));
  Net::OnRequest(OlderRoom::AskFire, &Fire, &Net::Anybody);
  PutBack::BeginsHidden->Add(&HidesAtStart);
  Scenes::Kept().Add("QueltEventRunner").Add<EventRunner>();
}

bool EventRunner::IsRunning(std::string_view id) { return !(*runs)->all().empty() && (*runs)->Find(id); }

bool EventRunner::MayBegin(const QueltEventTrigger& event) {
  if (QueltEventsScenarios::ItemExistsById(event.id)) return QueltEventsScenarios::Current() == event.id;
  return event.isStarted;
}

void EventRunner::PlayEvents(const std::string& id) {
  const auto event = Manager::Find(id);
  if (!event || !OlderRoom::Ready() || !MayBegin(*event) || IsRunning(id)) return;
  // Two people may have clicked what only one of them can take.
  if (EventSteps::IsThere(event->mainObject)) GoOn(id, 0);
}

void EventRunner::End(std::string_view id) {
  if (IsRunning(id)) Note(std::string(id), nullptr);
}

void EventRunner::HideAllTargets(const QueltEventTrigger& event) {
  if (!event.hideOnStart) return;
  for (const DoubleTarget& step : event.targetObjects) {
    if (step.target != event.mainObject) EventSteps::Show(step.target, false);
  }
}

void EventRunner::OnFrame() {
  if (!Net::Decides()) return;
  QueltEventsScenarios::LookAtClock();
  EventSteps::Confirm();
  if ((*runs)->all().empty()) return;
  const auto waiting = (*runs)->all();  // going on changes them
  for (const auto& [id, run] : waiting) {
    const auto event = Manager::Find(id);
    const auto step = static_cast<size_t>(run->step);
    if (!event || step >= event->targetObjects.size())
      End(id);
    else if (EventSteps::IsOver(event->targetObjects[step], {run->animation}, OlderRoom::Now() - run->since))
      GoOn(id, step + 1);
  }
}

}  // namespace Quelt::Creator
