/*
 * Holds the inner measures of each known glass and relates millilitres to the height of the
 * liquid. Lengths are in metres, hence the factors 1e6 and 1e-6. A round vessel is half a ball
 * with a cylinder on top.
 */
#include "app/lab/glass/LabVessel.h"

#include "base/Math.h"

namespace Quelt::Interactables {

const LabVessel& LabVessel::For(std::string_view kind, std::string_view capacity) {
  static const struct {
    std::string_view kind, capacity;
    LabVessel vessel;
  } known[]{{"tube", "10", {0.007f, 0.001f, 0.1f, 10, true}},
            {"tube", "50", {0.0115f, 0.001f, 0.15f, 50, true}},
            {"beaker", "50", {0.0198f, 0.0015f, 0.06f, 50, false}},
            {"beaker", "100", {0.0238f, 0.0015f, 0.07f, 100, false}},
            {"beaker", "250", {0.0338f, 0.0015f, 0.095f, 250, false}},
            {"beaker", "500", {0.0413f, 0.0015f, 0.12f, 500, false}},
            {"bottle", "30", {0.0144f, 0.0016f, 0.058f, 30, false}},
            {"bottle", "", {0.0144f, 0.0016f, 0.058f, 30, false}}};
  for (const auto& one : known) {
    if (one.kind == kind && one.capacity == capacity) return one.vessel;
  }
  // An unknown pair of kind and capacity gets the default measures.
  static const LabVessel tube;
  return tube;
}

double LabVessel::MaxMl() const {
  const double r = innerR, high = static_cast<double>(top) - bottom;
  return Pi * r * r * (round ? high - r / 3 : high) * 1e6;  // half a ball is a third smaller than its cylinder
}

float LabVessel::HeightFor(double ml) const {
  const double volume = ml * 1e-6, r = innerR, area = Pi * r * r;
  if (!round) return bottom + static_cast<float>(volume / area);
  // Volume of the half ball, 0.72 mL in the 10 mL tube; above it the height grows evenly.
  const double ball = 2.0 / 3 * area * r;
  if (volume >= ball) return bottom + innerR + static_cast<float>((volume - ball) / area);
  double low = 0, high = r;
  // Halves the range until the filled part of the ball matches the volume; 24 steps bring it far
  // below a micrometre.
  for (int step = 0; step < 24; ++step) {
    const double h = (low + high) / 2;
    (Pi * h * h * (3 * r - h) / 3 < volume ? low : high) = h;
  }
  return bottom + static_cast<float>((low + high) / 2);
}

}  // namespace Quelt::Interactables
