/*
 * Keeps a sorted local list of the room's events and turns calls such as Create, Delete and Start
 * into requests. Put, RemoveEvent and ArmEvents answer those requests: they end what runs of an
 * event and write the change to the room. KnownEvents hears the entries change and brings its list
 * up to date before it raises Changed, so a listener that reads the list finds the new state. Boot
 * has to run first, because it makes the object that the readers and the handlers share.
 */
#include "app/older/events/QueltTriggerEventManager.h"

#include "app/older/events/EventRunner.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltEventsScenarios.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using Manager = QueltTriggerEventManager;
using Shared = std::shared_ptr<const QueltEventTrigger>;

namespace {

// What Start and Stop both send; `on` tells them apart.
struct Arming {
  std::vector<std::string> ids;
  bool on = true;
  FIELDS(ids, on)
};

// The events in their order.
class KnownEvents final : public Object {
 public:
  KnownEvents() {
    entries->Changed.Listen(this, &KnownEvents::Hear);
    entries->Refilled.Listen(this, &KnownEvents::Refill);
  }
  const Own<RoomEntries<QueltEventTrigger>> entries = Make<RoomEntries<QueltEventTrigger>>(OlderRoom::EventKey);
  Manager::List list;

 private:
  // The empty id in Changed stands for no single event: it is raised if the entries are gone while
  // the list still held some. Otherwise the list stays as it is and Refilled alone is raised.
  void Refill() {
    if (entries->all().empty() && !std::exchange(list, {}).empty()) (*Manager::Changed)("");
    (*Manager::Refilled)();
  }
  // Without `before` the event is new, without `now` it is gone. With both it is taken out and put
  // in again, which also moves it if its number changed.
  void Hear(const std::string& id, const Shared& before, const Shared& now) {
    if (before) std::erase(list, before);
    if (now) {
      const auto number = [](const Shared& one) { return one->number; };
      // Behind those with the same or a lower number: 2 goes between 1 and 3, and a second 2 after
      // the first.
      list.insert(std::ranges::upper_bound(list, now->number, {}, number), now);
    }
    (*Manager::Changed)(id);
  }
};
PerRun<Own<KnownEvents>> knownEvents;

// The list is sorted, so its last event has the highest number: 1, 2, 5 gives 6. Gaps aren't
// filled.
int NextNumber() { return knownEvents->Get()->list.empty() ? 1 : knownEvents->Get()->list.back()->number + 1; }

// ---- decided for all

// A new one, or the one of this id as it is now. If that could begin, it still can.
void Put(RoomPlayer*, const QueltEventTrigger& wanted) {
  if (!OlderRoom::Ready() || wanted.id.empty()) return;
  QueltEventTrigger event = wanted;
  const Shared before = Manager::Find(event.id);
  // What the request itself says about isStarted and number doesn't count. A new event isn't
  // started and goes to the end.
  event.isStarted = before && before->isStarted;
  event.number = before ? before->number : NextNumber();
  EventRunner::End(event.id);
  // The turn is in the same table as the entry, so that one write carries both.
  RoomTable changes{{OlderRoom::TurnKey, OlderRoom::NextTurn()}};
  (*knownEvents)->entries->Put(changes, event.id, event);
  OlderRoom::Write(std::move(changes));
}

void RemoveEvent(RoomPlayer*, const std::string& id) {
  if (!OlderRoom::Ready() || !Manager::Find(id)) return;
  EventRunner::End(id);
  QueltEventsScenarios::RemoveItemsByID(id);
  RoomTable changes{{OlderRoom::TurnKey, OlderRoom::NextTurn()}};
  (*knownEvents)->entries->Remove(changes, id);
  OlderRoom::Write(std::move(changes));
}

// Events with a task begin when it is their turn.
void ArmEvents(RoomPlayer*, const Arming& wanted) {
  if (!OlderRoom::Ready()) return;
  RoomTable changes;
  for (const std::string& id : wanted.ids) {
    const Shared event = Manager::Find(id);
    // Skips ids that are unknown or already as wanted. A task keeps an event from being started
    // here but not from being stopped.
    if (!event || event->isStarted == wanted.on || (wanted.on && QueltEventsScenarios::ItemExistsById(id))) continue;
    // A copy, as the kept events are shared and const.
    QueltEventTrigger next = *event;
    next.isStarted = wanted.on;
    (*knownEvents)->entries->Put(changes, id, next);
    if (wanted.on)
      EventRunner::HideAllTargets(*event);
    else
      EventRunner::End(id);
  }
  // If each id was skipped, no turn is used up and nothing is written.
  if (changes.empty()) return;
  changes[OlderRoom::TurnKey] = OlderRoom::NextTurn();
  OlderRoom::Write(std::move(changes));
}

}  // namespace

void Manager::Boot() {
  // Before the handlers, which reach the entries through it.
  knownEvents = Make<KnownEvents>();
  Net::OnRequest(OlderRoom::AskPut, &Put, &Net::Anybody);
  Net::OnRequest(OlderRoom::AskDelete, &RemoveEvent, &Net::Anybody);
  Net::OnRequest(OlderRoom::AskArm, &ArmEvents, &Net::Anybody);
}

const Manager::List& Manager::queltEventsList() { return (*knownEvents)->list; }
Shared Manager::Find(std::string_view id) { return (*knownEvents)->entries->Find(id); }

std::vector<std::string> Manager::GetAllGroups() {
  std::vector<std::string> groups;
  for (const Shared& event : queltEventsList()) {
    if (!std::ranges::count(groups, event->Group())) groups.push_back(event->Group());
  }
  return groups;
}

Manager::List Manager::GetEventsByGroup(std::string_view name) {
  List events;
  std::ranges::copy_if(queltEventsList(), std::back_inserter(events),
                       [&](const Shared& event) { return event->Group() == name; });
  return events;
}

bool Manager::IsRunning(std::string_view id) { return EventRunner::IsRunning(id); }

std::string Manager::Create(QueltEventTrigger event) {
  // The id is chosen before the request goes out, so the caller has it at once. It doesn't tell
  // whether the event was kept, and Find may not know it yet.
  if (event.id.empty()) event.id = QueltEventTrigger::NewId();
  Net::Request(OlderRoom::AskPut, event);
  return event.id;
}
void Manager::Update(const QueltEventTrigger& event) { Net::Request(OlderRoom::AskPut, event); }
void Manager::Delete(std::string_view id) { Net::Request(OlderRoom::AskDelete, id); }
void Manager::Start(const std::vector<std::string>& ids) { Net::Request(OlderRoom::AskArm, Arming{ids, true}); }
void Manager::Stop(const std::vector<std::string>& ids) { Net::Request(OlderRoom::AskArm, Arming{ids, false}); }

}  // namespace Quelt::Creator
