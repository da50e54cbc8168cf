#pragma once
#include "app/space/surroundings/RoomLight.h"
#include "app/space/surroundings/SceneLookBlock.h"

class Camera;
class Material;

// The sky, the sun, the haze and the soft light over open ground, as the look of the scene says.
class QueltAtmosphere {
 public:
  static void Apply(const SceneLookBlock& look);
  // The same as a wish of somebody else's. Its sky is drawn below that node. `height`: of its sun or moon, in degrees,
  // where it stands higher or lower than this sky has it.
  static RoomLight::Wish Wish(const SceneLookBlock& look, Node& under, std::optional<float> height = {});
  // Draws its sky once, small: so it can come later without holding up the picture.
  static void Rehearse(const SceneLookBlock& look, Camera& eye);
  static void Colour(Material& ground);  // how the ground shares that light, and what of the sky it mirrors
};
