#pragma once
#include "base/PerRun.h"

namespace Quelt::UI {

// While one of these lives, the notices that are shown (QueltToasts) speak of the room. If a window is open over it,
// they wait until that has closed.
//   const RoomNotice ofRoom;
//   QueltToasts::ShowIcon(QueltLoc::Get("world.joined", {name}), "person_add");
class RoomNotice {
 public:
  RoomNotice() { ++*alive; }
  ~RoomNotice() { --*alive; }
  RoomNotice(const RoomNotice&) = delete;
  static bool Now() { return *alive > 0; }

 private:
  static inline PerRun<int> alive{0};
};

}  // namespace Quelt::UI
