#pragma once
#include <array>
#include <string_view>

#include "base/Event.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

class QueltZone;

// Switches zones and what they do on and off while people play, for everybody in the room. What the zone itself says
// counts where nobody has. With a zone everything it does is off.
class ZoneState {
 public:
  static constexpr std::string_view Voice = "voice", Message = "message", Ambient = "ambient", KeepOut = "keepOut";
  static constexpr std::array Effects{Voice, Message, Ambient, KeepOut};
  static constexpr std::string_view Key = "zo.";  // of the room's values

  static bool IsOn(const QueltZone* zone);
  static bool EffectOn(const QueltZone* zone, std::string_view effect);
  static bool Saved(const QueltZone& zone, std::string_view effect);
  static void SetOn(QueltZone* zone, bool on);
  static void SetEffect(QueltZone* zone, std::string_view effect, bool on);

  static inline PerRun<Event<>> Changed;  // somebody in play has switched one, or the room is another

  static void Read(QueltZone& zone);  // it is another now
  static void Boot();

  // As a zone remembers it, for those who ask in each frame.
  struct Switches {
    bool on = false;
    std::array<bool, Effects.size()> effects{};
  };
};

}  // namespace Quelt::Creator
