#pragma once
#include "engine/scene/Node.h"

// Remembers where a piece of a game stood at first. Games take it elsewhere, and back.
class ObjectReseter final : public Component {
 public:
  Vector3 originalPosition;
  Quaternion originalRotation;
  Ref<Node> parent;

  Action<> Arrived;  // where it last went

  void ResetObject();  // at once
  // Glides there, after a delay; without seconds it is there at once. On its way there already, it goes on.
  void GoTo(Vector3 position, Quaternion rotation, float seconds, float delay = 0);
  void OnCreate() override;

 private:
  Vector3 position_;  // where it is, or will be
  Quaternion rotation_;
};
