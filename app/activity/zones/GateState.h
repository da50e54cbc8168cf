#pragma once
#include "app/network/hub/RoomEntries.h"

namespace Quelt::Creator {

// Whether doors, barriers and closed zones let people through: for everybody, or for single people by their account.
// The room keeps it under the id of the thing; where it says nothing, the thing is as its makers left it.
class GateState {
 public:
  static constexpr std::string_view OpenKey = "gt.", PersonalKey = "gp.";  // of the room's values
  static constexpr const char* AskKind = "gate.set";
  using Player = const RoomPlayer*;  // none: for everybody, or whoever plays here

  static bool IsOpenForAll(std::string_view id, bool startsOpen);
  static std::vector<std::string> OpenFor(std::string_view id);  // accounts, as they were let in
  static bool IsOpenFor(std::string_view id, Player player, bool startsOpen);
  // Whether a role or a script of this scene lets people through. It may be known by its name, too.
  static bool SomebodyOpens(const std::string& id, const std::string& name);
  static void Open(const std::string& id, Player player = nullptr) { Ask(id, true, player); }
  static void Close(const std::string& id, Player player = nullptr) { Ask(id, false, player); }
  static void Ask(const std::string& id, bool open, Player player);

  // ---- by the device that decides
  static void SetForAll(const std::string& id, bool open);
  static void SetFor(const std::string& id, const std::string& account, bool open);

  static inline PerRun<Event<const std::string&>> Changed;  // on every device
  static void Boot();
};

}  // namespace Quelt::Creator
