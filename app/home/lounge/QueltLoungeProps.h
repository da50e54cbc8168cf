#pragma once
#include "engine/physics/WorldPointer.h"
#include "engine/render/Light.h"
#include "engine/sound/SoundSource.h"

// Shows this device's time and ticks. Its hands turn about their forward axis, which points into the wall.
class QueltLoungeClock final : public Component {
 public:
  Ref<Node> hourHand, minuteHand, pendulum;
  Ref<SoundSource> ticker;
  void Show(int hour, int minute, double second);
  void OnStart() override;
  void OnFrame() override;

 private:
  Quaternion hourRest_, minuteRest_, pendulumRest_;
  int lastSecond_ = -1;
};

// A light that wavers like a flame.
class QueltLoungeFlicker final : public Component {
 public:
  float intensity = 1.2f, swing = 0.22f;
  void OnCreate() override;
  void OnFrame() override;

 private:
  Vector3 home_;
  float seed_ = 0;
};

// Floats up and down and turns slowly.
class QueltLoungeFloat final : public Component {
 public:
  float bob = 0.035f, turnDegreesPerSecond = 14;
  void OnCreate() override { home_ = node().localPosition(); }
  void OnFrame() override;

 private:
  Vector3 home_;
};

// A globe that one spins by moving a hand around it. Left alone it keeps turning slowly.
class QueltLoungeGlobe final : public Component, public PointerTarget {
 public:
  static constexpr float Friction = 0.55f, Idle = 4;  // a second, degrees a second
  float velocity = 0;                                 // degrees a second
  void Hold(Node* hand);                              // none lets go
  void OnFrame() override;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Press || message == Release; }

 private:
  float AngleOf(Vector3 point) const;
  void Spin(float degrees);
  Ref<Node> hand_;
  float lastAngle_ = 0;
};
