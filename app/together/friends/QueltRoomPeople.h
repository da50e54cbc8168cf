#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Social {

struct RoomPerson {
  int actor = 0, userId = 0;  // the account's; 0 while it isn't known
  std::string name, image;
  bool isLocal = false;  // also on one's other device
};

// Who is in the room: oneself first, then by name. Also shows the others the picture of one's account.
class QueltRoomPeople final : public Component {
 public:
  static inline Only<QueltRoomPeople> Instance;
  static inline PerRun<std::vector<RoomPerson>> People;
  static inline PerRun<Event<>> Changed;
  static int Count() { return static_cast<int>(People->size()); }
  static const RoomPerson* Find(int userId);
  static bool IsHere(int userId);  // and somebody else

  void OnCreate() override;
  void OnLateFrame() override;

 private:
  void MarkDirty() { dirty_ = true; }
  void OnProperties(RoomPlayer& player, const RoomTable& changes);
  static void PublishPicture();
  void Rebuild();
  bool dirty_ = false, wasInRoom_ = false;
};

}  // namespace Quelt::Social
