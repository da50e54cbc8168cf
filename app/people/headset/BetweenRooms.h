#pragma once
#include <functional>

#include "base/Only.h"
#include "engine/scene/Component.h"

// Where people with a headset stand while they are in no room. Without one they have a plain floor, and enter rooms at
// once.
class BetweenRooms : public Component {
 public:
  static inline Only<BetweenRooms> Here;
  static bool AreThere() { return Here && Here->Shown(); }

  virtual bool Shown() const = 0;
  // Takes over who has come into a room: `enter` is called once the room is ready, as long as `stillWanted` says so.
  // False: nobody stands here, they enter by themselves.
  virtual bool Enter(std::function<bool()> stillWanted, std::function<void()> enter) = 0;
};
