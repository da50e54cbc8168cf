#pragma once
#include "app/interface/cover/RoomOpening.h"
#include "app/older/events/StoredEvents.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Events and tasks of scenes from before the scripts: reads what the backend has of them, gives it to the room, and
// writes it back. The device that decides reads; the others find everything in the room.
class LegacyEvents final : public Component {
 public:
  static bool Enabled();                  // the open scene has such events; elsewhere scripts do all of it
  static bool Ready();                    // all that was stored is in the room: only then it can be saved
  static bool Unsaved();                  // somebody changed events or tasks since they were saved
  static inline PerRun<Event<>> Changed;  // one of these

  // Empty when it is saved, else why it isn't, in the user's language.
  static Task<std::string> Save();

  static void Boot();
  void OnStart() override;

 private:
  void Begin();
  void Look();
  Routine Load();
  Routine Share(StoredEvents stored);
  void GiveUp(const std::string& why);

  RoomOpening::Wait cover_;
  bool loading_ = false;
};

}  // namespace Quelt::Creator
