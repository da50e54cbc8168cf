#pragma once
#include "engine/scene/Node.h"

// Light that comes from a node: a sun shines along its forward axis, a lamp all around, a spot in a cone.
class Light final : public Component {
 public:
  enum class Kind : uint8_t { Sun, Lamp, Spot };
  Kind kind = Kind::Lamp;
  Color color{1, 1, 1};
  float intensity = 1;
  float range = 10;      // metres, lamps and spots
  float angle = 30;      // degrees across a spot
  float soft = 0.33f;    // how much of that fades
  bool shadows = false;  // the brightest sun that has them throws them
  float shadowStrength = 1;
  uint32_t layers = ~0u;  // that it lights

  Vector3 Linear() const;  // its colour as linear light
  void OnCreate() override;
  void OnDestroy() override;
  void OnEnable() override;
  void OnDisable() override;
  static std::span<Light* const> All();  // that are on
  static bool AnyLamp();                 // on or off
};
