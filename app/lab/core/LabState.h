#pragma once
#include "app/lab/core/LabObject.h"
#include "base/Action.h"

namespace Quelt::Interactables {

// Keeps what stands in the lab beyond the session, and under names that its makers give.
class LabState {
 public:
  // Times in a state are by the clock of the room, which the next room doesn't have. This moves them by some seconds:
  // `LabState::HasTimes("pulse", [](Json& value, double by) { value = value.get<double>() + by; })`.
  using Shift = void (*)(Json& value, double by);
  static void HasTimes(std::string state, Shift shift);

  struct Snap {
    std::string id, name;
    int64_t at = 0;  // Unix seconds
    FIELDS(id, name, at)
  };
  using Done = Action<bool>;
  static void SaveSnapshot(const std::string& name, Done done = {});  // without a name: the time
  static void RestoreSnapshot(const std::string& idOrName, Done done = {});
  static void DeleteSnapshot(const std::string& id, Done done = {});
  static void List(Action<const std::vector<Snap>&> done);
  static void ClearKept();
  static inline PerRun<Event<>> Changed;  // the snapshots are others now

  static void Boot();
};

}  // namespace Quelt::Interactables
