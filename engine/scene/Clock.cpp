/*
 * Keeps game time and real time in one state that moves only in Advance, so that reads within a
 * frame agree. SinceStart and Ticks read the steady clock instead.
 */
#include "engine/scene/Clock.h"

#include <algorithm>
#include <chrono>

#include "base/PerRun.h"

namespace {
struct State {
  double time = 0, realTime = 0;
  float delta = 0, realDelta = 0, scale = 1;
  int64_t frame = 0;
  std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
};
PerRun<State> state;
constexpr double LongestDelta = 1.0 / 3;  // seconds
}  // namespace

double Clock::Time() { return state->time; }
float Clock::Delta() { return state->delta; }
double Clock::RealTime() { return state->realTime; }
float Clock::RealDelta() { return state->realDelta; }
double Clock::SinceStart() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - state->start).count();
}
int64_t Clock::Frame() { return state->frame; }
float Clock::Step() { return 0.02f; }
int32_t Clock::Ticks() {
  // Goes through the wider integer because casting too large a double straight to 32 bits is
  // undefined. The count turns negative after about 24.8 days.
  return static_cast<int32_t>(static_cast<uint32_t>(static_cast<int64_t>(SinceStart() * 1000)));
}
float Clock::Scale() { return state->scale; }
void Clock::SetScale(float scale) { state->scale = std::max(scale, 0.0f); }

void Clock::Advance(double realDelta) {
  State& now = state;
  ++now.frame;
  now.realTime += realDelta;
  now.realDelta = static_cast<float>(realDelta);
  // The cap comes before the scale: a frame of 2 s at scale 0.5 adds 1/6 s to game time, but the
  // full 2 s to real time.
  double delta = std::min(realDelta, LongestDelta) * now.scale;
  now.time += delta;
  now.delta = static_cast<float>(delta);
}
