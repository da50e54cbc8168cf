#pragma once
#include "app/files/downloads/QueltObjectKinds.h"
#include "base/Task.h"
#include "engine/device/Device.h"
#include "engine/scene/Node.h"

// The ghost of a thing while it is dragged to its place: see-through, without a shadow, and in nobody's way. Each
// answers its box in the holder's own axes, in metres.
class QueltGhostBody {
 public:
  static constexpr float Alpha = 0.45f, MarkerMetres = 0.35f;
  // The model itself. Says nothing if it can't be read, or when the holder has gone meanwhile.
  static Task<> Fill(Ref<Node> holder, std::string path, float target, Action<const Bounds&> measured);
  static Bounds Panel(Node& holder, const Own<Texture>& picture, Color tint, float target);
  static Bounds Solid(Node& holder, Quelt::UI::QueltObjectKinds::Shape shape, Color tint, float target);
  static Bounds Marker(Node& holder, Color tint);
};
