#pragma once
#include <functional>

#include "engine/scene/Node.h"

class QueltSceneProp;
struct SpaceWalk;

// A piece of a game that people carry. The game says when it may be taken, and puts it where it stays.
class CarriedPiece final : public Component {
 public:
  static CarriedPiece& Make(Node& piece);
  static void Share(SpaceWalk& walk);  // all there are, once a game has made them
  std::function<bool()> mayTake;       // always, if none is set

  QueltSceneProp& Prop() const { return *prop_; }
  bool HeldHere() const;
  void Fix(Vector3 position, Quaternion rotation);  // nobody takes it any more
  void ResetObject();                               // where it stood at first, to be taken again

 private:
  Ref<QueltSceneProp> prop_;
  Vector3 originalPosition_;
  Quaternion originalRotation_;
};
