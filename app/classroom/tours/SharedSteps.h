#pragma once
#include "app/classroom/tours/TourLearner.h"
#include "app/classroom/tours/TourStep.h"

namespace Quelt::Tutorial {

// Steps of the island. What they remember is the learner's, who must outlive them.
class SharedSteps {
 public:
  static std::vector<TourStep> Computer(TourLearner& learner);

  static void AddEditing(std::vector<TourStep>& steps);
  static KeyCap WalkKeys();

  // For all devices.
  static void AddButtons(TourLearner& learner, std::vector<TourStep>& steps);  // waving, the way back, settings
  static TourStep MicrophonePick(TourLearner& learner, std::string line);
  static TourStep Lamp();  // and its switch
  static TourStep Gate();  // the last one
};

}  // namespace Quelt::Tutorial
