#pragma once
#include <string>

// How far the loading of a world has come, for the cover. Phases never go back, nor does the fraction.
class LoadingStatus {
 public:
  enum class LoadPhase { None, Spawn, Animations, Events, Finishing };
  LoadPhase currentLoadPhase = LoadPhase::None;
  std::string LoadMessage;
  float LoadFraction = -1;  // of the whole way; below 0 before the first message
  void SetLoadingStatus(LoadPhase phase, std::string message, int done = -1, int total = -1);
  static float BandStart(LoadPhase phase);
  static float BandEnd(LoadPhase phase);
};
