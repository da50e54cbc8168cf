#pragma once
#include "service/seed/SeedScene.h"

// The laboratory that newcomers find: a maze of mirrors for a team, five rays through a half disc, three colours
// through one prism, and a bench on which water boils.
class SeedLaboratory {
 public:
  static void Furnish(SeedScene& scene);
};
