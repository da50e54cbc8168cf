/*
 * Translates events and tasks between the form in which they are used and the JSON records in
 * which they are stored. AddEvents and AddTasks read records and set aside those that fail;
 * EventRecords and TaskRecords write the readable ones first and append the others unchanged. The
 * order is made anew from positions: events are numbered when read, tasks when written.
 */
#include "app/older/events/StoredEvents.h"

#include <set>

#include "base/Log.h"
#include "base/Random.h"

namespace Quelt::Creator {

PostEvent PostEvent::Of(const QueltEventTrigger& event) {
  PostEvent stored{event.id, event.eventName, event.groupName, event.description, event.trigger, event.mainObject};
  stored.deleteOnTrigger = event.deleteOnTrigger;
  stored.hideOnStart = event.hideOnStart;
  stored.isStarted = event.isStarted;
  // Each step fills both lists, so the same index in targetObjects and isEvent means the same
  // step.
  for (const DoubleTarget& step : event.targetObjects) {
    stored.targetObjects.push_back({step.kind, step.target, step.AdditionalTarget, step.AdditionalTargetName});
    stored.isEvent.push_back(step.isEvent);
  }
  return stored;
}

QueltEventTrigger PostEvent::Live() const {
  // Filled by position, with description before groupName, the other way round than in PostEvent.
  // All are strings, so a mix-up would still compile.
  QueltEventTrigger event{id, eventName, description, groupName, trigger, mainObjectId};
  if (event.id.empty()) event.id = QueltEventTrigger::NewId();
  event.hideOnStart = hideOnStart;
  event.deleteOnTrigger = deleteOnTrigger;
  event.isStarted = isStarted;
  for (size_t i = 0; i < targetObjects.size(); ++i) {
    const TargetObject& step = targetObjects[i];
    // With three steps and one entry in isEvent, the second and third become conditions. A stored
    // "-1" becomes an empty AdditionalTarget, and Of later writes it as empty.
    event.targetObjects.push_back({i < isEvent.size() && isEvent[i], step.targetEvent, step.targetId,
                                   step.AdditionalTarget == "-1" ? "" : step.AdditionalTarget,
                                   step.AdditionalTargetName});
  }
  return event;
}

void StoredEvents::AddEvents(const std::vector<Json>& records) {
  // The first record of an id wins, also over several calls. Records without an id all come in,
  // since Live gives each a new one.
  std::set<std::string, std::less<>> known;
  for (const QueltEventTrigger& event : events) known.insert(event.id);
  for (const Json& record : records) {
    const Reading<PostEvent> read = Record::Read<PostEvent>(record);
    if (!read) {
      Log::Warning("[Older] A stored event can't be read: " + read.why);
      oddEvents.push_back(record);
    } else if (known.insert(read->id).second || read->id.empty()) {
      events.push_back(read->Live());
      events.back().number = static_cast<int>(events.size());
    }
  }
}

void StoredEvents::AddTasks(const std::vector<Json>& records) {
  std::vector<PostTask> read;
  for (const Json& record : records) {
    Reading<PostTask> task = Record::Read<PostTask>(record);
    if (task)
      read.push_back(std::move(*task));
    else
      oddTasks.push_back(record);
  }
  // Tasks with equal order stay as they came.
  std::ranges::stable_sort(read, {}, &PostTask::order);
  for (const PostTask& task : read) tasks.push_back({Secure::HexId(), task.eventid, task.duration});
}

std::vector<Json> StoredEvents::EventRecords() const {
  std::vector<Json> records;
  for (const QueltEventTrigger& event : events) records.push_back(Record::ToTree(PostEvent::Of(event)));
  records.insert(records.end(), oddEvents.begin(), oddEvents.end());
  return records;
}

std::vector<Json> StoredEvents::TaskRecords() const {
  std::vector<Json> records;
  // The order is the count so far: tasks read with 5 and 9 are written with 0 and 1.
  for (const QueltEventTriggerTimed& task : tasks)
    records.push_back(Record::ToTree(PostTask{task.event, static_cast<int>(records.size()), task.time}));
  records.insert(records.end(), oddTasks.begin(), oddTasks.end());
  return records;
}

}  // namespace Quelt::Creator
