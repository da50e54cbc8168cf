/*
 * Moves the small things of the hall frame by frame: clock hands, a wavering lamp, a floating
 * object and a globe. They don't depend on each other. The clock, the lamp and the floating object
 * remember a rest pose before their first frame and work from it, so that swaying doesn't add up
 * to a drift. The globe instead adds to its rotation and carries its speed from frame to frame.
 */
#include "app/home/lounge/QueltLoungeProps.h"

#include <ctime>

#include "app/home/lounge/Noise.h"
#include "app/home/lounge/QueltLoungeSounds.h"
#include "app/people/headset/QueltXRPointerBridge.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"

// ---- the clock

void QueltLoungeClock::OnStart() {
  if (hourHand) hourRest_ = hourHand->localRotation();
  if (minuteHand) minuteRest_ = minuteHand->localRotation();
  if (pendulum) pendulumRest_ = pendulum->localRotation();
}

void QueltLoungeClock::OnFrame() {
  timespec now{};
  std::timespec_get(&now, TIME_UTC);
  tm local{};
  localtime_r(&now.tv_sec, &local);
  Show(local.tm_hour, local.tm_min, local.tm_sec + static_cast<double>(now.tv_nsec) * 1e-9);
}

// At 15:20:30 minutes is 20.5, which turns the minute hand by -123 degrees; hours is 3 + 20.5 /
// 60, about 3.342, or -100.25 degrees. The pendulum needs the fraction of the second as well and
// swings once in two seconds.
void QueltLoungeClock::Show(int hour, int minute, double second) {
  const int whole = static_cast<int>(second);
  const float minutes = static_cast<float>(minute) + static_cast<float>(whole) / 60;
  if (hourHand) {
    const float hours = static_cast<float>(hour % 12) + minutes / 60;
    hourHand->SetLocalRotation(hourRest_ * Quaternion::Around(Forward, -30 * hours));
  }
  if (minuteHand) minuteHand->SetLocalRotation(minuteRest_ * Quaternion::Around(Forward, -6 * minutes));
  if (pendulum) {
    const auto swing = static_cast<float>(std::fmod(second, 2.0));
    pendulum->SetLocalRotation(pendulumRest_ * Quaternion::Around(Forward, 6 * std::sin(Pi * swing)));
  }
  // The exchange comes first, so the second is noted even without a ticker, and many frames in one
  // second give one tick.
  if (std::exchange(lastSecond_, whole) == whole || !ticker) return;
  ticker->pitch = whole % 2 ? 0.93f : 1;
  ticker->PlayOnce(*QueltLoungeSounds::Tick(), 0.35f);
}

// ---- light

void QueltLoungeFlicker::OnCreate() {
  home_ = node().localPosition();
  seed_ = Random::Shared().Between(0, 100);
}

void QueltLoungeFlicker::OnFrame() {
  const float t = static_cast<float>(Clock::Time()) + seed_;
  if (auto* lamp = node().Get<Light>()) {
    // Overwrites the lamp's own intensity, so whoever dims it must change this component's
    // intensity, as QueltLoungeToggle does.
    lamp->intensity = intensity * (1 + swing * ((Noise(5 * t, seed_) - 0.5f) * 0.5f + 0.45f * std::sin(1.7f * t) +
                                                0.3f * std::sin(3.1f * t + 1.3f)));
  }
  node().SetLocalPosition(home_ + Vector3{Noise(1.3f * t, 0) - 0.5f, Noise(0, 1.1f * t) - 0.5f, 0} * 0.04f);
}

// ---- what turns

void QueltLoungeFloat::OnFrame() {
  const Vector3 up = node().parent() ? node().parent()->rotation() * Up : Up;
  const auto time = static_cast<float>(Clock::Time());
  node().SetLocalPosition(home_ + up * (bob * std::sin(0.9f * time)));
  node().SetRotation(Quaternion::Around(Up, turnDegreesPerSecond * Clock::Delta()) * node().rotation());
}

void QueltLoungeGlobe::OnPointer(Message message) {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const auto* bridge = rig ? rig->node().Get<QueltXRPointerBridge>() : nullptr;
  Hold(message == Press && bridge ? rig->HandOf(bridge->active()) : nullptr);
}

void QueltLoungeGlobe::Hold(Node* hand) {
  hand_ = Ref<Node>(hand);
  // Measured at the grab, or the first frame would turn the globe by the whole angle of the hand.
  if (hand) lastAngle_ = AngleOf(hand->position());
}

// The signed angle of a point around the globe's axis. It counts from Forward, or from Right where
// the axis lies close to Forward and would leave almost nothing to measure from. On the axis there
// is no angle, hence 0.
float QueltLoungeGlobe::AngleOf(Vector3 point) const {
  const Vector3 up = node().rotation() * Up;
  const auto flat = [&](Vector3 way) { return way - up * Dot(way, up); };
  const Vector3 from = flat(std::abs(Dot(up, Forward)) < 0.9f ? Forward : Right), to = flat(point - node().position());
  const float lengths = std::sqrt(from.LengthSquared() * to.LengthSquared());
  if (lengths < 1e-15f) return 0;
  const float angle = std::acos(std::clamp(Dot(from, to) / lengths, -1.0f, 1.0f)) * ToDegrees;
  return Dot(up, Cross(from, to)) < 0 ? -angle : angle;
}

void QueltLoungeGlobe::Spin(float degrees) {
  node().SetLocalRotation(node().localRotation() * Quaternion::Around(Up, degrees));
}

void QueltLoungeGlobe::OnFrame() {
  const float time = Clock::Delta();
  if (hand_) {
    // Wrapping keeps a step from 179 to -179 at 2 degrees instead of -358.
    const float angle = AngleOf(hand_->position()), moved = WrapDegrees(angle - std::exchange(lastAngle_, angle));
    velocity += (moved / std::max(time, 0.0001f) - velocity) * 0.5f;
    return Spin(moved);
  }
  // The exponential makes the slowing independent of the frame rate: after one second about 58
  // percent of the distance to Idle is left.
  velocity += (Idle - velocity) * std::clamp(1 - std::exp(-Friction * time), 0.0f, 1.0f);
  Spin(velocity * time);
}
