#pragma once
#include <array>
#include <optional>
#include <span>
#include <vector>

#include "headsets/pictures/ScrcpyProtocol.h"

namespace Quelt::HeadsetHub {

// How one lens of a headset bends what is behind it: from a direction to a pixel of that eye's half of the display.
// Directions have x to the right, y up and z ahead; pixels count from the top left.
struct EyeLens {
  double Cx, Cy;  // the optical centre
  double Scale;   // pixels per radian
  double Aspect;  // of the heights
  double K1, K2, K3;
  std::array<double, 9> Rotation;  // turns a direction into the eye's frame; by rows
  double EdgeCx, EdgeCy;           // the middle of what can be seen through the lens
  std::array<int, 72> EdgeRadii;   // in pixels, every 5 degrees from the x axis on, counter-clockwise
  int HalfWidth, Height;           // of the eye's half

  bool Project(double x, double y, double z, double& px, double& py) const;  // false: the lens doesn't reach there
  double Inside(double px, double py) const;  // pixels to the edge of what can be seen; below 0 beyond it
};

// Both eyes of a known model.
struct HeadsetLens {
  int DisplayWidth, DisplayHeight;
  EyeLens Left, Right;
  static const HeadsetLens Quest3;
  static const HeadsetLens* For(int displayWidth, int displayHeight);
};

// Looks at a headset's raw picture through a flat camera, so that straight things are straight. Says which part of the
// picture that takes, and for each pixel where it lies in both eyes.
class LensView {
 public:
  static constexpr double Ramp = 48;  // pixels from an eye's edge inwards over which it gains its full weight
  struct Spot {
    double LeftX, LeftY, LeftWeight, RightX, RightY, RightWeight;  // in the whole picture
  };

  const HeadsetLens* Lens = nullptr;
  double HFov = 0, VFov = 0, Yaw = 0, Pitch = 0;  // degrees; to the right and upwards
  CropRect Crop;                                  // empty if neither eye sees anything of it
  bool OneEye = false;                            // the left one alone
  float Aspect() const;

  static std::optional<LensView> Build(const HeadsetLens* lens, double hFov, double vFov, double yaw, double pitch,
                                       bool oneEye);
  static std::optional<LensView> BuildOneEye(const HeadsetLens* lens) { return Build(lens, 74, 74, -9, -6, true); }
  Spot Sample(double u, double v) const;  // 0 to 1, from the top left

  // Four numbers for each pixel say where it lies in the crop for either eye, two how much each eye counts. The lowest
  // row comes first.
  void FillLookup(int width, int height, std::span<float> uv, std::span<float> weights) const;

 private:
  friend class LensSeam;
  struct Turn;
  Spot Sample(const Turn& turn, double u, double v) const;
};

// The column in each row at which the picture changes from the left eye to the right, so that nothing is seen twice.
class LensSeam {
 public:
  static constexpr double Across = 0.75;
  LensSeam(const LensView& view, int rows, int columns);
  int Rows() const { return static_cast<int>(seam_.size()); }
  const std::vector<float>& Seam() const { return seam_; }  // from the top, as shares of the width; 1: left alone

 private:
  std::vector<float> seam_;
};

}  // namespace Quelt::HeadsetHub
