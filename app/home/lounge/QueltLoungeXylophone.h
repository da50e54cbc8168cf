#pragma once
#include "engine/physics/Contacts.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/ParticleRenderer.h"
#include "engine/sound/SoundSource.h"

// A bar of the xylophone: rings when a mallet strikes it, or when somebody points at it and presses.
class QueltLoungeXyloBar final : public Component, public PointerTarget {
 public:
  int note = 0;  // 0 is the lowest
  Ref<SoundSource> voice;
  Ref<ParticleRenderer> spark;
  void Ring(float strength);  // 0 to 1

  void OnCreate() override { rest_ = node().localPosition(); }
  void OnFrame() override;
  void OnPointer(Message) override { Ring(0.7f); }
  bool Hears(Message message) const override { return message == Press; }

 private:
  Vector3 rest_;
  float bounce_ = 0;
  double lastRung_ = -1;
};

// Strikes bars as hard as it moves.
class QueltLoungeMallet final : public Component {
 public:
  float speed() const { return speed_; }
  void OnCreate() override;
  void OnStart() override { before_ = node().position(); }
  void OnStep() override;

 private:
  void Touches(const Contact& contact);
  Vector3 before_;
  float speed_ = 0;  // metres a second
};
