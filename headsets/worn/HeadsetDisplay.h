#pragma once
#include <string>
#include <vector>

#include "headsets/pictures/HeadsetLens.h"

namespace Quelt::HeadsetHub {

// Shows a flat picture as the display of a known headset would: once for each eye, bent so that the lenses make it
// straight again. For headsets that are played.
class HeadsetDisplay {
 public:
  static constexpr double FieldOfView = 80;  // degrees from below to above, of the flat picture

  // A part of the display, drawn that large.
  HeadsetDisplay(const HeadsetLens& lens, CropRect part, int width, int height);
  int width() const { return width_; }
  int height() const { return height_; }
  // Finds a place of that part on the flat picture, from -1 to 1 to the right and up; false where it stays black.
  static bool Find(const HeadsetLens& lens, double x, double y, double aspect, double& across, double& up);

  std::string Draw(const std::string& nv12, int width, int height);  // NV12 again

 private:
  void Prepare(int width, int height);
  const HeadsetLens& lens_;
  const CropRect part_;
  const int width_, height_;
  int fromWidth_ = 0, fromHeight_ = 0;
  std::vector<int> light_, color_;  // for each place where it comes from, or -1
};

}  // namespace Quelt::HeadsetHub
