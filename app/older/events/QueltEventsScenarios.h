#pragma once
#include "app/older/events/QueltEventTrigger.h"
#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// An event that people have to bring about in time.
struct QueltEventTriggerTimed {
  std::string id;     // of the task: an event may be in the list more than once
  std::string event;  // the id of its event
  int time = 0;       // seconds; below 1: as long as it takes
  bool done = false;  // in this run of the list
  FIELDS(id, event, time, done)
  bool operator==(const QueltEventTriggerTimed&) const = default;
};

// The tasks of the scene, one after the other, against the clock. When the time of one runs out, the list stops. The
// device that decides keeps it for the whole room. What is done leaves the list until all is done: then it is again as
// its makers arranged it.
class QueltEventsScenarios {
 public:
  static std::vector<QueltEventTriggerTimed> queltOrderedEventsList();  // those that are still to be done
  static const std::vector<QueltEventTriggerTimed>& All();              // also the others: so it is saved
  static bool started();
  static bool failed();                       // the last run has stopped because time ran out, a moment ago
  static std::optional<int> remainingTime();  // whole seconds of the current task; none without a limit
  static int totaltasks();                    // of this run
  static int tasksDone();
  static std::string_view Current();  // the event whose turn it is; empty between two tasks
  static std::string_view Shown();    // the same, but it stays until the next one comes
  static bool ItemExistsById(std::string_view event);
  static inline PerRun<Event<>> Changed;  // the list, or how far it is

  // ---- asked of the device that decides, by those who may edit scenarios
  static void Add(std::string_view event, int time);
  static void Remove(std::string_view task);
  static void ChangeOrder(std::string_view task, bool up);
  static void StartEvents();
  static void StopEvents();

  // ---- by that device
  static void OnFinishTask(const std::string& event);
  static void RemoveItemsByID(std::string_view event);
  static void LookAtClock();
  static std::string Stored(const std::vector<QueltEventTriggerTimed>& tasks);  // as the room keeps a list that rests
  static std::vector<QueltEventTriggerTimed> TasksIn(std::string_view stored);  // also of one that runs
  static void Boot();
};

}  // namespace Quelt::Creator
