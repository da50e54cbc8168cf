#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// The Home button of a loading screen: there once there is a home to go to.
class QueltLoadingHomeWatch final : public Component {
 public:
  static inline PerRun<Event<>> Pressed;
  static void Reach();  // the home screen has been seen in this run
  void OnCreate() override;
  void OnEnable() override { Refresh(); }

 private:
  void Refresh();
};

}  // namespace Quelt::UI
