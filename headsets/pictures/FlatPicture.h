#pragma once
#include "headsets/pictures/HeadsetLens.h"
#include "headsets/pictures/VideoDecoder.h"

namespace Quelt::HeadsetHub {

// Makes a flat picture of what a headset's display shows: straight, upright, and of both eyes in one.
class FlatPicture {
 public:
  static constexpr double HFov = 90, VFov = 64, Yaw = 0, Pitch = 0;  // degrees; upright things stay upright
  FlatPicture(const LensView& view, int width, int height);
  // `raw` shows the view's crop, in any size.
  VideoPicture Draw(const VideoPicture& raw) const;

 private:
  const int width_, height_;
  std::vector<float> uv_, weights_;
  LensSeam seam_;
};

}  // namespace Quelt::HeadsetHub
