/*
 * Computes the overlap and the hull of two areas, and limits drawing to a part of the screen for a
 * scope.
 */
#include "engine/device/ScreenPart.h"

// Areas that lie apart give size 0: from 0 to 10 and from 20 to 30 the width is max(10 - 20, 0).
PixelRect Common(const PixelRect& a, const PixelRect& b) {
  const int left = std::max(a.x, b.x), below = std::max(a.y, b.y);
  return {left, below, std::max(std::min(a.x + a.width, b.x + b.width) - left, 0),
          std::max(std::min(a.y + a.height, b.y + b.height) - below, 0)};
}

PixelRect Around(const PixelRect& a, const PixelRect& b) {
  if (Empty(a)) return b;
  if (Empty(b)) return a;
  const int left = std::min(a.x, b.x), below = std::min(a.y, b.y);
  return {left, below, std::max(a.x + a.width, b.x + b.width) - left, std::max(a.y + a.height, b.y + b.height) - below};
}

ScreenPart::ScreenPart(const PixelRect& part) {
  now = part;
  // The clip is set to itself only after `now` has changed, so that the device takes it up with
  // the new part.
  Device::SetClip(Device::Clip());
}

ScreenPart::~ScreenPart() {
  now.reset();
  Device::SetClip(Device::Clip());
}
