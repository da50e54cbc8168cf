#pragma once
#include "base/Event.h"
#include "engine/scene/Node.h"

class Body;
class Collider;

// Two colliders that touch, as one of them sees it.
struct Contact {
  Collider& own;
  Collider& other;        // it may have ended meanwhile, and is then only a name
  Body* otherBody;        // none if it has none, or has ended
  bool trigger;           // one of the two is a trigger
  Vector3 point, normal;  // of solid contacts; the normal points away from the other
};

// Hears what touches the colliders of its node, and, on a body, those below that belong to it. Told for each pair
// of colliders after a physics step: once when they begin and when they end, and each step in between.
// Nothing is told to what is hidden or has ended; the one that is left hears the end at the next step.
class Contacts final : public Component {
 public:
  Event<const Contact&> began, stays, ended;
  void OnEnable() override;
  void OnDisable() override;
};
