#pragma once
#include "engine/device/Device.h"

inline bool Empty(const PixelRect& area) { return area.width <= 0 || area.height <= 0; }
PixelRect Common(const PixelRect& a, const PixelRect& b);
PixelRect Around(const PixelRect& a, const PixelRect& b);  // both; empty ones don't count

// As long as it lives, only this part of the screen is drawn into; what is there besides stays.
class ScreenPart {
 public:
  explicit ScreenPart(const PixelRect& part);
  ~ScreenPart();
  ScreenPart(const ScreenPart&) = delete;
  static const std::optional<PixelRect>& Now() { return now; }

 private:
  static inline std::optional<PixelRect> now;
};
