#pragma once
#include <array>
#include <string_view>

#include "base/Math.h"

namespace Quelt::Interactables {

// Colours of laser light, and how fast light is in water or glass. Every name that isn't known means red, or glass.
class LabLight {
 public:
  static constexpr std::array<std::string_view, 4> Colours{"red", "green", "blue", "violet"};

  static size_t ColourOf(std::string_view name);     // its place among them
  static float Wavelength(std::string_view colour);  // nanometres
  static Color Tint(std::string_view colour);

  // `custom` is the index that somebody has chosen for the material "custom".
  static float IndexD(std::string_view material, float custom);  // in yellow light, at 589 nm
  static float Index(std::string_view material, float custom, float wavelength);

  // What happens to a ray at a surface, from a medium with the index `from` into one with the index `to`. Directions
  // have length one; the normal stands on the side from which the ray comes.
  struct Bent {
    Vector3 direction;
    bool passes = true;  // or it is reflected totally, and this is its way back
  };
  static Bent Refract(Vector3 direction, Vector3 normal, float from, float to);
  // The share of unpolarised light that the surface throws back.
  static float Reflected(Vector3 direction, Vector3 normal, float from, float to);
  static Vector3 Mirrored(Vector3 direction, Vector3 normal) {
    return direction - normal * (2 * Dot(direction, normal));
  }

  static float AngleToNormal(Vector3 direction, Vector3 normal);  // 0 to 90 degrees
};

}  // namespace Quelt::Interactables
