#pragma once
#include "app/people/pointing/QueltWorldClicks.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/physics/WorldPointer.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"

class RuntimeMadeObject;

namespace Quelt::Tutorial {

// The switch on the island: its button goes in and chimes, and turns the lamp on or off for everybody. On a computer,
// where one learns to write scripts, it leaves that to the learner's script, if there is one.
class QueltTourSwitch final : public Component, public PointerTarget, public WorldClickable {
 public:
  static constexpr double Pause = 0.4;  // seconds between two presses
  static inline PerRun<Event<>> Pressed;
  static inline PerRun<bool> SelfToggle{false};  // on a computer: the lesson about scripts is over

  Ref<Node> knob;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Press; }
  bool ClickWouldOpen() override { return true; }
  static void ToggleLamp();

 private:
  void Animate();
  Routine AnswerUnlessScriptDoes(double press);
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
