#include "tests/support/headsets/ChequeredWall.h"

#include <cmath>

#include "headsets/worn/HeadsetDisplay.h"

using namespace Quelt::HeadsetHub;

namespace {
constexpr double Squares = 5;  // in a length of 1
}

bool ChequeredWall::IsWhite(double across, double up) {
  return (static_cast<int>(std::floor(across * Squares)) + static_cast<int>(std::floor(up * Squares))) & 1;
}

bool ChequeredWall::NearEdge(double across, double up) {
  const auto near = [](double place) { return std::abs(place * Squares - std::round(place * Squares)) < 0.08; };
  return near(across) || near(up);
}

VideoPicture ChequeredWall::OnDisplay(const CropRect& part, int coarse) {
  VideoPicture picture{part.Width / coarse, part.Height / coarse, {}, 0};
  const double tangent = std::tan(HeadsetDisplay::FieldOfView / 2 * std::acos(-1) / 180);
  for (int row = 0; row < picture.height; ++row) {
    for (int column = 0; column < picture.width; ++column) {
      double across, up;
      const bool seen = HeadsetDisplay::Find(HeadsetLens::Quest3, part.X + (column + 0.5) * coarse,
                                             part.Y + (row + 0.5) * coarse, 1.6, across, up);
      const uint8_t light = !seen ? 0 : IsWhite(across * tangent * 1.6, up * tangent) ? 240 : 40;
      for (uint8_t value : {light, light, light, uint8_t{255}}) picture.rgba.push_back(value);
    }
  }
  return picture;
}
