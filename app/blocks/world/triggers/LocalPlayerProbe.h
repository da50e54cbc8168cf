#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

class RoomPlayer;

// Where the body of the player of this device is, measured against things of the space. Measured once a frame at most,
// however many ask.
class LocalPlayerProbe {
 public:
  static constexpr float TouchDistance = 0.08f;  // metres
  struct Body {
    Vector3 feet, head;  // the top of it
    float radius = 0.3f;
    Vector3 Centre() const { return Lerp(feet, head, 0.4f); }
  };
  static std::optional<Body> TryGetBody();  // none until there is an avatar
  // From the body to the thing, as far as that can be touched; infinite where there is no body. Never negative.
  static float DistanceTo(const Node* thing);
  static float DistanceTo(const Node* thing, const RoomPlayer* who);  // by where their avatar stands here
  static bool IsTouching(const Node& thing);
  static bool IsInside(const Node& thing);
  // Things that know themselves who is in them, as zones do: `LocalPlayerProbe::inside->Listen(&Zones::Answer)` fills
  // in whether the player is.
  static inline PerRun<Event<const Node&, std::optional<bool>&>> inside;
  static bool IsLookingAt(Node& thing, float furthest);
  static bool IsHolding(const Node& thing);
  static Bounds AreaOf(const Node& thing);  // of what can be touched, else of what is seen; empty without either
};
