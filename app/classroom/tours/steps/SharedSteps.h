#pragma once
#include "app/classroom/tours/TourLearner.h"
#include "app/classroom/tours/steps/TourStep.h"

namespace Quelt::Tutorial {

// Steps of the island. What they remember is the learner's, who must outlive them.
class SharedSteps {
 public:
  static std::vector<TourStep> Computer(TourLearner& learner);
  static std::vector<TourStep> Phone(TourLearner& learner);
  static std::vector<TourStep> Headset(TourLearner& learner);

  static void AddEditing(std::vector<TourStep>& steps);
  static void AddBlocks(std::vector<TourStep>& steps);  // a first script, and the lamp that it lights
  static KeyCap WalkKeys();

  // With mouse and keyboard; phones say them in their own words.
  static void AddMoving(TourLearner& learner, std::vector<TourStep>& steps);
  static void AddThings(std::vector<TourStep>& steps);
  static void AddTalking(TourLearner& learner, std::vector<TourStep>& steps);

  // For all devices.
  static void AddButtons(TourLearner& learner, std::vector<TourStep>& steps);  // waving, the way back, settings
  static TourStep MicrophonePick(TourLearner& learner, std::string line);
  static TourStep Jump(std::string line);  // onto the lookout
  static TourStep Lamp(std::string line);  // and its switch
  static TourStep Gate();                  // the last one
};

}  // namespace Quelt::Tutorial
