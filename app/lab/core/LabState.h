#pragma once
#include "app/lab/core/LabObject.h"
#include "base/Action.h"

namespace Quelt::Interactables {

// Keeps what stands in the lab beyond the session: as it was left, where the scene says so, and under names that its
// makers give. The device that decides does it for the room.
class LabState {
 public:
  static constexpr double KeepEvery = 30, KeepSoon = 4;  // seconds; the latter after a keeper's own change

  // Times in a state are by the clock of the room, which the next room doesn't have. This moves them by some seconds:
  // `LabState::HasTimes("pulse", [](Json& value, double by) { value = value.get<double>() + by; })`.
  using Shift = void (*)(Json& value, double by);
  static void HasTimes(std::string state, Shift shift);

  // What else is kept of the lab as it was left, under a name of its own, also where the lab itself isn't. A null
  // where nothing in this scene asks for that.
  struct Keeper {
    Json (*capture)();
    void (*restore)(const Json& kept);
    size_t (*version)() = nullptr;  // another one after each change that is worth being kept soon; looked at often
  };
  static void Keep(std::string name, Keeper keeper);

  // ---- by name
  struct Snap {
    std::string id, name;
    int64_t at = 0;  // Unix seconds
    FIELDS(id, name, at)
  };
  using Done = Action<bool>;
  static void SaveSnapshot(const std::string& name, Done done = {});  // without a name: the time
  static void RestoreSnapshot(const std::string& idOrName, Done done = {});
  static void DeleteSnapshot(const std::string& id, Done done = {});
  static void List(Action<const std::vector<Snap>*> done);  // the newest first; none: it can't be read now
  static void ClearKept();
  static inline PerRun<Event<>> Changed;  // the snapshots are others now

  static void Boot();
};

}  // namespace Quelt::Interactables
