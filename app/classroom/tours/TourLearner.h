#pragma once
#include <string_view>

#include "base/Math.h"
#include "base/Object.h"

namespace Quelt::Tutorial {

// What somebody on the island has done, and where they are: by this, steps see that they are over.
class TourLearner final : public Object {
 public:
  void Listen();             // to what they write, and how they wave
  void Begin(float spoken);  // a step whose line takes so many seconds
  double Since() const;      // it began
  float spoken() const { return spoken_; }

  // ---- where they are
  static bool Near(std::string_view anchor, float radius);  // metres along the ground
  static bool OnPodium();
  static void JumpHigher(bool higher);  // than usual

  // ---- looking around and running
  void BeginLooking();
  void Look();  // each frame
  bool HasLooked() const { return turned_ > 100; }
  void BeginRunning();
  void Watch(float seconds);  // each frame
  bool HasRun() const { return ran_ > 1.2f; }

  // ---- the lantern and the lamp
  static bool LanternHeld();
  static bool LanternOnStand();
  static bool LampShown();

  // ---- talking and settings
  int reactions = 0, myMessages = 0;
  bool microphoneChosen = false, microphonesSeen = false;
  void ChooseMicrophone() { microphoneChosen = true; }
  double settingsOpenedAt = -1;  // -1: not in this step
  static int Microphones();

 private:
  void OnMessage(const std::string& words, bool mine) { myMessages += mine ? 1 : 0; }
  void OnReaction(int32_t which) { ++reactions; }
  static float Yaw();
  float turned_ = 0, yaw_ = 0, ran_ = 0, spoken_ = 0;
  Vector3 stood_;
  double began_ = 0;
};

}  // namespace Quelt::Tutorial
