#pragma once
#include "service/seed/SeedScene.h"

// The evening of the film club begins with a film of the room itself: its title, a little music, and Lou, who greets.
// A click on the sign shows it to everybody.
class FilmOpening {
 public:
  static Json Host(SeedFiles& files);  // as a library keeps characters
  static SeedPage Furnish(SeedScene& scene, SeedFiles& files, const std::string& host, const std::string& sign);
};
