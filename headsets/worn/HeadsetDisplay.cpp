#include "headsets/worn/HeadsetDisplay.h"

#include <cmath>
#include <numbers>

#include "base/Workers.h"

namespace Quelt::HeadsetHub {

HeadsetDisplay::HeadsetDisplay(const HeadsetLens& lens, CropRect part, int width, int height)
    : lens_(lens), part_(part), width_(width), height_(height) {}

bool HeadsetDisplay::Find(const HeadsetLens& lens, double x, double y, double aspect, double& across, double& up) {
  const bool isLeft = x < lens.Left.HalfWidth;
  const EyeLens& eye = isLeft ? lens.Left : lens.Right;
  if (!isLeft) x -= lens.Left.HalfWidth;
  if (eye.Inside(x, y) <= 0) return false;
  const double dx = (x - eye.Cx) / eye.Scale, dy = (eye.Cy - y) / (eye.Scale * eye.Aspect);
  const double away = std::hypot(dx, dy);
  // The lens gives the distance for an angle; here the angle for a distance is needed.
  double angle = away;
  for (int step = 0; step < 12; ++step) {
    const double square = angle * angle;
    const double miss = angle * (1 + square * (eye.K1 + square * (eye.K2 + square * eye.K3))) - away;
    const double slope = 1 + square * (3 * eye.K1 + square * (5 * eye.K2 + square * 7 * eye.K3));
    if (slope <= 0.05) return false;
    angle -= miss / slope;
  }
  const double side = away > 0 ? std::sin(angle) / away : 0;
  const double seen[3] = {dx * side, dy * side, std::cos(angle)};
  double way[3];  // back into the wearer's frame
  for (size_t i = 0; i < 3; ++i) {
    way[i] = eye.Rotation[i] * seen[0] + eye.Rotation[i + 3] * seen[1] + eye.Rotation[i + 6] * seen[2];
  }
  if (way[2] <= 0) return false;
  const double tangent = std::tan(FieldOfView / 2 * std::numbers::pi / 180);
  across = way[0] / way[2] / (tangent * aspect);
  up = way[1] / way[2] / tangent;
  return std::abs(across) < 1 && std::abs(up) < 1;
}

void HeadsetDisplay::Prepare(int width, int height) {
  fromWidth_ = width;
  fromHeight_ = height;
  const auto fill = [&](std::vector<int>& places, int across, int down, int fromAcross, int fromDown) {
    places.assign(static_cast<size_t>(across) * static_cast<size_t>(down), -1);
    Workers::Each(static_cast<size_t>(down), [&](size_t row) {
      for (int column = 0; column < across; ++column) {
        const double x = part_.X + (column + 0.5) * part_.Width / across;
        const double y = part_.Y + (static_cast<double>(row) + 0.5) * part_.Height / down;
        double right, up;
        if (!Find(lens_, x, y, static_cast<double>(width) / height, right, up)) continue;
        const int fromX = static_cast<int>((right + 1) / 2 * fromAcross),
                  fromY = static_cast<int>((1 - up) / 2 * fromDown);
        places[row * static_cast<size_t>(across) + static_cast<size_t>(column)] = fromY * fromAcross + fromX;
      }
    });
  };
  fill(light_, width_, height_, width, height);
  fill(color_, width_ / 2, height_ / 2, width / 2, height / 2);
}

std::string HeadsetDisplay::Draw(const std::string& nv12, int width, int height) {
  if (width != fromWidth_ || height != fromHeight_) Prepare(width, height);
  constexpr char Black = 16, Grey = static_cast<char>(128);
  std::string drawn(light_.size() + color_.size() * 2, Black);
  for (size_t i = 0; i < light_.size(); ++i) {
    if (light_[i] >= 0) drawn[i] = nv12[static_cast<size_t>(light_[i])];
  }
  const size_t colors = static_cast<size_t>(width) * static_cast<size_t>(height);
  for (size_t i = 0; i < color_.size(); ++i) {
    for (size_t part = 0; part < 2; ++part) {
      drawn[light_.size() + 2 * i + part] =
          color_[i] < 0 ? Grey : nv12[colors + 2 * static_cast<size_t>(color_[i]) + part];
    }
  }
  return drawn;
}

}  // namespace Quelt::HeadsetHub
