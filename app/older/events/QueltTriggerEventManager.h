#pragma once
#include <map>
#include <memory>

#include "app/older/events/QueltEventTrigger.h"
#include "base/Event.h"
#include "base/PerRun.h"

class RoomPlayer;

namespace Quelt::Creator {

// The events of the scene as the room has them. Whoever may edit scenarios changes them here, for everybody: the device
// that decides does it, and each device then hears `Changed`.
class QueltTriggerEventManager {
 public:
  // ---- what there is. Pointers are good until the next change
  using List = std::vector<std::shared_ptr<const QueltEventTrigger>>;
  static const List& queltEventsList();  // in the order in which they were made
  static std::shared_ptr<const QueltEventTrigger> Find(std::string_view id);
  static std::vector<std::string> GetAllGroups();  // in the order in which they first appear
  static List GetEventsByGroup(std::string_view name);
  static bool IsRunning(std::string_view id);  // its steps are being done

  static inline PerRun<Event<const std::string&>> Changed;  // one event came, changed or went: its id
  static inline PerRun<Event<>> Refilled;                   // all of them are others now: another room

  // ---- asked of the device that decides
  static std::string Create(QueltEventTrigger event);  // with a new id if it has none, which it returns
  static void Update(const QueltEventTrigger& event);  // the one of this id; what runs of it is ended
  static void Delete(std::string_view id);             // with its tasks
  static void Start(std::string_view id) { Start(std::vector<std::string>{std::string(id)}); }
  static void Stop(std::string_view id) { Stop(std::vector<std::string>{std::string(id)}); }
  static void Start(const std::vector<std::string>& ids);  // from now on they begin whenever their trigger happens
  static void Stop(const std::vector<std::string>& ids);

  static void Boot();
};

}  // namespace Quelt::Creator
