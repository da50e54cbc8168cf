#include "rooms/people/WalkPose.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Nobody runs or rises so fast: they were put there, and don't fly through what lies between.
bool Put(Vector3 from, Vector3 to, float seconds) {
  constexpr float Fastest = 15;  // metres a second
  return std::max(std::hypot(to.x - from.x, to.z - from.z), to.y - from.y) > Fastest * seconds;
}

constexpr int32_t HandUp = 1 << 24;  // above all that a body can do

}  // namespace

void WalkPose::Write(RoomList& to) const {
  to.emplace_back(position);
  to.emplace_back(Floats{heading, speed});
  to.emplace_back(static_cast<int32_t>(status * 4 + (grounded ? 1 : 0) + (falling ? 2 : 0) + (handUp ? HandUp : 0)));
}

WalkPose WalkPose::Read(StreamReader& from) {
  WalkPose pose;
  pose.position = from.Next<Vector3>();
  Floats floats = from.Next<Floats>();
  if (floats.size() == 2) {
    pose.heading = floats[0];
    pose.speed = floats[1];
  }
  auto state = from.Next<int32_t>(1);
  pose.handUp = state & HandUp;
  state &= HandUp - 1;
  pose.grounded = state & 1;
  pose.falling = state & 2;
  pose.status = state >> 2;
  return pose;
}

WalkPose WalkPose::Between(const WalkPose& a, const WalkPose& b, float share) {
  WalkPose pose = share < 0.5f ? a : b;
  pose.position = a.position + (b.position - a.position) * share;
  pose.heading = a.heading + WrapDegrees(b.heading - a.heading) * share;
  pose.speed = Lerp(a.speed, b.speed, share);
  return pose;
}

void WalkTrail::Add(double said, const WalkPose& pose, double heard) {
  constexpr double Apart = 0.05, Pause = 0.15, LongPause = 1, Spare = 0.02, Forgets = 0.02;  // seconds, but Forgets
  double since = count_ > 0 ? said - steps_[count_ - 1].at : Apart;
  const float sound = pose.position.x + pose.position.y + pose.position.z + pose.heading + pose.speed;
  if (since <= 0 || !std::isfinite(sound)) return;
  // After a rest the last pose was true until just before this one.
  if (since > LongPause || (since > Pause && steps_[count_ - 1].pose.speed == 0)) {
    WalkPose resting = steps_[count_ - 1].pose;
    count_ = 0;
    steps_[count_++] = {said - Apart, resting};
    since = Apart;
  }
  const double needed = std::clamp(heard - said + since + Spare, Delay, MostDelay);
  needed_ = needed > needed_ ? needed : std::lerp(needed_, needed, Forgets);
  if (count_ == 0) delay_ = needed_;
  if (count_ == steps_.size()) {
    std::move(steps_.begin() + 1, steps_.end(), steps_.begin());
    --count_;
  }
  steps_[count_++] = {said, pose};
}

WalkPose WalkTrail::At(double now) {
  // The delay follows what the line needs so gently that nobody is seen to stop or hurry.
  const double passed = std::clamp(now - std::exchange(asked_, now), 0.0, 0.1);
  delay_ += std::clamp(needed_ - delay_, -0.1 * passed, 0.3 * passed);
  const double at = now - delay_;
  if (count_ == 0) return {};
  shown_ = std::clamp(at, steps_[0].at, steps_[count_ - 1].at);
  if (at <= steps_[0].at) return steps_[0].pose;
  for (size_t i = 1; i < count_; ++i) {
    const Step &before = steps_[i - 1], &after = steps_[i];
    if (at >= after.at) continue;
    const float lasts = static_cast<float>(after.at - before.at);
    if (Put(before.pose.position, after.pose.position, lasts)) return before.pose;
    return WalkPose::Between(before.pose, after.pose, static_cast<float>(at - before.at) / lasts);
  }
  return steps_[count_ - 1].pose;
}
