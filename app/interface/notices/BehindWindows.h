#pragma once
#include "base/AnyOf.h"
#include "base/Math.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// While a window with a veil is open in a room, however small it is, all that lies over the room fades away together:
// bars, map, cards and marks. It comes back with the end of the last window. Their veils see to that: features don't
// decide it.
class BehindWindows final : public Component {
 public:
  static inline PerRun<AnyOf<>> IsRoom;     // people are in a room: elsewhere, what lies behind is the page itself
  static void FadeFor(Node& window);        // as long as it is seen; again and again
  static void StayFor(const Node& window);  // not for this one, in which people enter what they read there
  static bool IsOpen();                     // any of them, in a room
  static bool Hide(Vector2 place);          // the card of one lies there, in pixels
  // A studio, say, that fills the screen itself: what stays for the room doesn't lie on it. As long as it is shown.
  static void AddPage(Node& page);
  static bool HasPage();

  void OnLateFrame() override;

 private:
  float left_ = 1;
  int below_ = 0;
};

}  // namespace Quelt::UI
