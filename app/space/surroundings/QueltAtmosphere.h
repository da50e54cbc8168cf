#pragma once
#include "app/space/surroundings/SceneLookBlock.h"

class Material;

// The sky, the sun, the haze and the soft light over open ground, as the look of the scene says.
class QueltAtmosphere {
 public:
  static void Apply(const SceneLookBlock& look);
  static void Colour(Material& ground);  // how the ground shares that light, and what of the sky it mirrors
};
