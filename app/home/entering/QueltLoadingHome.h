#pragma once
#include <optional>

#include "base/PerRun.h"
#include "engine/scene/Component.h"

class BundleLoader;

namespace Quelt::UI {

// The way back from a loading screen: stops whatever the entry had begun, and brings the person home.
class QueltLoadingHome {
 public:
  static constexpr double JustNow = 20;  // seconds
  static inline PerRun<double> LeftAt{-1000.0};
  static inline PerRun<bool> Reachable{false};  // the home screen has been seen in this run
  static bool LeftJustNow();
  static void Leave();
  static void Watch();

 private:
  static void Stop();
  static bool StillInLobby();
  static void StayInLobby();
  static void GoHome();
  static Routine HomeOnceLoaded(BundleLoader& loader);
};

// Shows the Home button of a loading screen once there is a home to go to.
class QueltLoadingHomeWatch final : public Component {
 public:
  void OnEnable() override;
  void OnFrame() override;

 private:
  std::optional<bool> shown_;
};

}  // namespace Quelt::UI
