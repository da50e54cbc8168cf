#include "engine/scene/Screen.h"

#include "base/PerRun.h"

namespace {
struct State {
  Vector2 size{1920, 1080};
  float dpi = 96;
};
PerRun<State> state;
}  // namespace

Vector2 Screen::Size() { return state->size; }
float Screen::Dpi() { return state->dpi; }

void Screen::Set(Vector2 size, float dpi) {
  *state = {{std::max(size.x, 1.0f), std::max(size.y, 1.0f)}, dpi > 0 ? dpi : 96};
}
