#pragma once
#include "service/seed/SeedScene.h"

// Before the film one can buy something: things with prices, a counter that adds them up, one key for everybody, and
// three lost tickets that each finds for themselves.
class SnackBar {
 public:
  static std::map<std::string, Json> Kinds(SeedFiles& files);  // of items, as a library keeps them
  using Library = std::map<std::string, std::string>;          // the same, with their ids there
  static void Furnish(SeedScene& scene, const Library& kinds);
};
