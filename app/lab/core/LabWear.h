#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Interactables {

// What people wear in the lab, each thing a letter.
class LabWear {
 public:
  using Player = const RoomPlayer*;  // none: who plays here
  static constexpr char Goggles = 'g', Coat = 'c', Gloves = 'v', Tongs = 't';
  static constexpr const char* Key = "lw";

  static std::string Of(Player player = nullptr);  // all their letters
  static bool Wears(char letter, Player player = nullptr);
  static void Set(char letter, bool on);  // for who plays here
  static void Toggle(char letter) { Set(letter, !Wears(letter)); }
  static inline PerRun<Event<Player, char, bool>> Changed;  // here: who plays here has put it on or taken it off

  // Whether they have on what the lab asks for; its maker needs nothing, and neither do scripts.
  static bool Ready(char letter, Player player = nullptr);
  // Whether the lab forbids them to handle that without goggles; if so, it says why.
  static bool Blocks(bool corrosive);
};

}  // namespace Quelt::Interactables
