/*
 * Holds the picture's size and density for the run, with bounds on what Set accepts.
 */
#include "engine/scene/Screen.h"

#include "base/PerRun.h"

namespace {
struct ScreenState {
  Vector2 size{1920, 1080};
  float dpi = 96;
};
PerRun<ScreenState> screen;
}  // namespace

Vector2 Screen::Size() { return screen->size; }
float Screen::Dpi() { return screen->dpi; }

// 96 dpi gives 11.52 pixels; below about 83 dpi the default `least` wins.
float Screen::Slip(float least) {
  constexpr float Inches = 0.12f;
  return std::max(least, screen->dpi * Inches);
}

void Screen::Set(Vector2 size, float dpi) {
  *screen = {{std::max(size.x, 1.0f), std::max(size.y, 1.0f)}, dpi > 0 ? dpi : 96};
}
