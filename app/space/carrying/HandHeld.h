#pragma once
#include "engine/input/Controllers.h"
#include "engine/scene/Node.h"

// What a hand of a headset can take beside the things that makers have placed: a ball, a pen. The hand moves it until
// it lets go; all else is up to the thing. A component of its node derives from this.
class HandHeld {
 public:
  static constexpr float Touch = 0.16f, Far = 8;  // metres to its surface: so near a hand takes it, or points at it

  virtual Node& HeldNode() = 0;
  virtual bool MayTake() = 0;  // a hand of who plays here, now
  // The point that comes to the hand, in the space of its node; none: it stays as it was when it was taken.
  virtual const Node* Grip() { return nullptr; }
  // True: it stays where it is, and gives the hand something else in a moment.
  virtual bool GivesInstead(Hand) { return false; }
  virtual void OnTaken(Hand hand) = 0;
  virtual void OnLetGo() = 0;
  virtual void OnTrigger() {}  // pulled while it is in the hand

  static void Release(const Node& thing);  // whoever holds it here lets go

 protected:
  ~HandHeld() = default;
};
