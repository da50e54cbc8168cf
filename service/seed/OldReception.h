#pragma once
#include "service/seed/SeedScene.h"

// A reception in the evening, from before the scripts: a bell that rings, a lantern that wakes when somebody comes
// near, and three tasks against the clock.
struct OldReception {
  Json events = Json::array(), tasks = Json::array();
  static OldReception Furnish(SeedScene& scene);

 private:
  struct Step {
    const char* what;
    std::string target;
  };
  void Add(const char* name, const char* group, const char* about, const char* trigger, const std::string& main,
           std::initializer_list<Step> steps, int seconds = -1);
};
