#pragma once
#include "app/people/pointing/QueltWorldClicks.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

class RuntimeMadeObject;

namespace Quelt::Tutorial {

// The switch on the island: its button goes in and chimes, and turns the lamp on or off for everybody, unless a script
// of the learner is to do that.
class QueltTourSwitch final : public Component, public PointerTarget, public WorldClickable {
 public:
  static constexpr double Pause = 0.4;  // seconds between two presses
  static inline PerRun<Event<>> Pressed;
  static inline PerRun<bool> SelfToggle{false};

  Ref<Node> knob;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Press; }
  bool ClickWouldOpen() override { return true; }
  static void ToggleLamp();

 private:
  void Animate();
  double lastPress_ = -Pause;
};

// The light of a lamp that comes and goes with what is seen of it.
class QueltTourLampLight final : public Component {
 public:
  Ref<Light> lamp;
  Ref<RuntimeMadeObject> shape;
  float intensity = 2.6f;
  void OnFrame() override;
};

}  // namespace Quelt::Tutorial
