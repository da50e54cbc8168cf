/*
 * Turns the names of laser colours and materials into numbers, and works out what a surface does
 * to a ray. Index joins a medium's plain index with its dispersion to get the index for one
 * wavelength; two such results, for the near and the far side, can serve as `from` and `to` in
 * Refract and Reflected. Nothing here keeps state, so the calls need no order.
 */
#include "app/lab/core/LabLight.h"

namespace Quelt::Interactables {

namespace {

struct Medium {
  float index;       // at 589 nm
  float dispersion;  // how much it differs between colours, in square micrometres
};

constexpr Medium Glass{1.5f, 0.0042f};

Medium MediumOf(std::string_view material, float custom) {
  if (material == "air") return {1.0003f, 0};
  if (material == "water") return {1.333f, 0.0031f};
  if (material == "diamond") return {2.417f, 0.0125f};
  if (material != "custom") return Glass;
  // It splits colours like glass, but the less, the less it bends them: with an index of 1 there is nothing to split.
  const float index = std::clamp(custom, 1.0f, 3.0f);
  // A custom index of 2 gives 0.0042 * 1 / 0.5 = 0.0084, twice the dispersion of glass.
  return {index, Glass.dispersion * (index - 1) / (Glass.index - 1)};
}

}  // namespace

size_t LabLight::ColourOf(std::string_view name) {
  const auto found = std::ranges::find(Colours, name);
  return found == Colours.end() ? 0 : static_cast<size_t>(found - Colours.begin());
}

float LabLight::Wavelength(std::string_view colour) {
  if (colour == "green") return 532;
  if (colour == "blue") return 450;
  if (colour == "violet") return 405;
  return 650;
}

Color LabLight::Tint(std::string_view colour) {
  if (colour == "green") return {0.25f, 1, 0.3f, 1};
  if (colour == "blue") return {0.25f, 0.45f, 1, 1};
  if (colour == "violet") return {0.65f, 0.3f, 1, 1};
  return {1, 0.12f, 0.08f, 1};
}

float LabLight::IndexD(std::string_view material, float custom) { return MediumOf(material, custom).index; }

float LabLight::Index(std::string_view material, float custom, float wavelength) {
  constexpr float Reference = 2.8825006f;  // 1 / 0.589², so that it is the plain index at 589 nm
  const Medium medium = MediumOf(material, custom);
  const float micrometres = wavelength / 1000;
  // Shorter waves get the larger index: glass has about 1.4978 at 650 nm and 1.5135 at 405 nm.
  return medium.index + medium.dispersion * (1 / (micrometres * micrometres) - Reference);
}

LabLight::Bent LabLight::Refract(Vector3 direction, Vector3 normal, float from, float to) {
  const float ratio = from / to, across = Dot(direction, normal), sine = ratio * ratio * (1 - across * across);
  // `sine` is the square of the outgoing sine. From glass into air at 45 degrees it is about 1.12,
  // which no angle has.
  if (sine > 1) return {Mirrored(direction, normal), false};
  // `across` has to be negative here: with the normal on the far side, a ray that comes straight
  // on would be sent back.
  return {(direction * ratio + normal * (-across * ratio - std::sqrt(1 - sine))).Unit(), true};
}

float LabLight::Reflected(Vector3 direction, Vector3 normal, float from, float to) {
  const float in = std::abs(Dot(direction, normal)), ratio = from / to, sine = ratio * ratio * (1 - in * in);
  // The limit itself counts here, unlike in Refract: for a grazing ray between equal indices the
  // fractions below would be 0 / 0.
  if (sine >= 1) return 1;
  const float out = std::sqrt(1 - sine);
  const float upright = (from * in - to * out) / (from * in + to * out),
              level = (to * in - from * out) / (to * in + from * out);
  // The mean of both polarisations: straight from air into glass it is about 0.04.
  return (upright * upright + level * level) / 2;
}

float LabLight::AngleToNormal(Vector3 direction, Vector3 normal) {
  const float lengths = std::sqrt(direction.LengthSquared() * normal.LengthSquared());
  if (lengths < 1e-15f) return 0;
  // Either side of the surface gives the same angle. The cap keeps a rounding error above 1 from
  // making acos return NaN.
  return std::acos(std::min(std::abs(Dot(direction, normal)) / lengths, 1.0f)) * ToDegrees;
}

}  // namespace Quelt::Interactables
