#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Node.h"

// Hides an element that only keeps data of its scene: `QueltHiddenRecord::On(*this)` in its feature. What the element
// shows may come late, so this looks again and again.
class QueltHiddenRecord final : public Component {
 public:
  static constexpr double CheckSeconds = 0.5;
  static void On(const Component& feature);
  static inline PerRun<Event<Node&>> Hidden;  // an element that is no thing for people, from now on
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void Hide();
  Live<double> nextCheck_;
};
