#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

class BundleLoader;

namespace Quelt::UI {

// The way back from a loading screen: stops whatever the entry had begun, and brings the person home.
class QueltLoadingHome {
 public:
  static constexpr double JustNow = 20;  // seconds
  static inline PerRun<double> LeftAt{-1000.0};
  static inline PerRun<Event<>> Stays;  // at home: whoever had begun to enter from there can choose again
  static bool LeftJustNow();
  static void Leave();

 private:
  static void Stop();
  static bool StillInLobby();
  static void StayInLobby();
  static void GoHome();
  static Routine HomeOnceLoaded(BundleLoader& loader);
};

}  // namespace Quelt::UI
