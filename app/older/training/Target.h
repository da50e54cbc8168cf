#pragma once
#include "base/data/Record.h"

// A step of a learner on the way to a target.
struct TargetsStep {
  std::string title, description, picture;
  float estimatedTime = 0;  // minutes
  FIELDS(title, description, picture, estimatedTime)
};

// A goal that an administrator has written for a scene: one line of its file.
struct Target {
  std::string title;
  float time = 0;                  // minutes
  std::vector<std::string> steps;  // each the JSON of a TargetsStep
  FIELDS(title, time, steps)
};
