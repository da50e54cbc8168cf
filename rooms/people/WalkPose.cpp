#include "rooms/people/WalkPose.h"

#include <algorithm>
#include <cmath>

namespace {

// Nobody runs or rises so fast: they were put there, and don't fly through what lies between.
bool Put(Vector3 from, Vector3 to, float seconds) {
  constexpr float Fastest = 15;  // metres a second
  return std::max(std::hypot(to.x - from.x, to.z - from.z), to.y - from.y) > Fastest * seconds;
}

}  // namespace

void WalkPose::Write(RoomList& to) const {
  to.emplace_back(position);
  to.emplace_back(Floats{heading, speed});
  to.emplace_back(static_cast<int32_t>(status * 4 + (grounded ? 1 : 0) + (falling ? 2 : 0)));
}

WalkPose WalkPose::Read(StreamReader& from) {
  WalkPose pose;
  pose.position = from.Next<Vector3>();
  Floats floats = from.Next<Floats>();
  if (floats.size() == 2) pose.heading = floats[0], pose.speed = floats[1];
  auto state = from.Next<int32_t>(1);
  pose.grounded = state & 1;
  pose.falling = state & 2;
  pose.status = state >> 2;
  return pose;
}

WalkPose WalkPose::Between(const WalkPose& a, const WalkPose& b, float share) {
  WalkPose pose = share < 0.5f ? a : b;
  pose.position = a.position + (b.position - a.position) * share;
  pose.heading = a.heading + ShorterTurn(b.heading - a.heading) * share;
  pose.speed = Lerp(a.speed, b.speed, share);
  return pose;
}

void WalkTrail::Add(double at, const WalkPose& pose) {
  // After a rest the last pose was true until just before this one.
  if (count_ > 0 && at - steps_[count_ - 1].at > 0.15) {
    WalkPose resting = steps_[count_ - 1].pose;
    count_ = 0;
    steps_[count_++] = {at - 0.05, resting};
  }
  if (count_ > 0 && at <= steps_[count_ - 1].at) return;
  if (count_ == steps_.size()) {
    std::move(steps_.begin() + 1, steps_.end(), steps_.begin());
    --count_;
  }
  steps_[count_++] = {at, pose};
}

WalkPose WalkTrail::At(double now) const {
  double at = now - Delay;
  if (count_ == 0) return {};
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
