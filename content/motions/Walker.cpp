/*
 * Moves a body's feet and trunk to suit the way its object really moves. Next is the one entry for
 * each frame: Measure turns the change of place into speed and turning, then either WalkFeet or
 * KeepFeet decides where the feet are, and the pose is finished. Feet are remembered as spots in
 * the world, and ToBody and ToWorld change between these and the body's own measure. Both read
 * `object_`, `body_` and `size_`, so these must be current before a foot is touched.
 */
#include "content/motions/Walker.h"

#include "content/motions/Standing.h"
#include "engine/animation/RotationVector.h"

namespace {

constexpr float StepSeconds = 0.26f;

// Moves a value towards another, most of the way within `seconds`.
template <class T>
T Follow(T from, T to, float seconds, float delta) {
  // The share depends on the time passed, not on the number of frames: with delta equal to
  // `seconds` 63% of the way is done, and a long frame never overshoots.
  return from + (to - from) * (1 - std::exp(-delta / seconds));
}

// Whether a leg reaches that far. After a long frame the body may be a metre further on: then the foot comes along.
bool Reaches(const Posing::Foot& foot) {
  constexpr float Farthest = 0.7f;  // sizes
  return std::hypot(foot.x, foot.z) <= Farthest;
}

size_t FootOf(int side) { return static_cast<size_t>(side ? HumanBone::RightFoot : HumanBone::LeftFoot); }

}  // namespace

Walker::Spot Walker::ToWorld(const Posing::Foot& foot, int side) const {
  // A foot's x and yaw count outward, so `out` mirrors them for the left. The figure's own x grows
  // to its left, hence the minus at the ankle. At heading 90, ahead is the world's +x.
  const float out = side ? 1.0f : -1.0f, turn = object_.heading * ToRadians;
  Vector3 ankle = body_->PlaceOf(static_cast<HumanBone>(FootOf(side)));
  float right = -ankle.x * object_.scale + out * foot.x * size_, ahead = ankle.z * object_.scale + foot.z * size_;
  return {object_.place.x + right * std::cos(turn) + ahead * std::sin(turn),
          object_.place.z - right * std::sin(turn) + ahead * std::cos(turn), object_.heading + out * foot.yaw};
}

// The inverse of ToWorld for the same object. A spot knows nothing of height, so lift and pitch
// come back as 0.
Posing::Foot Walker::ToBody(Spot spot, int side) const {
  const float out = side ? 1.0f : -1.0f, turn = object_.heading * ToRadians;
  Vector3 ankle = body_->PlaceOf(static_cast<HumanBone>(FootOf(side)));
  float x = spot.x - object_.place.x, z = spot.z - object_.place.z;
  float right = x * std::cos(turn) - z * std::sin(turn), ahead = x * std::sin(turn) + z * std::cos(turn);
  return {out * (right + ankle.x * object_.scale) / size_, (ahead - ankle.z * object_.scale) / size_,
          out * WrapDegrees(spot.heading - object_.heading)};
}

void Walker::Measure(const Footing& object, float wished, float delta) {
  const bool going = wished > 0.05f;
  Vector2 moved{object.place.x - object_.place.x, object.place.z - object_.place.z};
  float turned = WrapDegrees(object.heading - object_.heading);
  // A leap is no speed: at 60 frames a second, more than 1.25 metres in one frame sets the
  // velocity to 0. A frame without time keeps the old values, as there is nothing to divide by.
  if (!known_ || moved.Length() > 1 + 15 * delta || delta <= 0) {
    if (delta > 0 || !known_) {
      velocity_ = {};
      turning_ = 0;
    }
  } else {
    constexpr float Fastest = 9;  // metres a second that legs can run
    const float pace = moved.Length() / delta;
    // Shorter jerks count, but at no more than 9 metres a second: 0.3 metres in a sixtieth would
    // be 18 and is halved.
    velocity_ = Follow(velocity_, moved / delta * (pace > Fastest ? Fastest / pace : 1), 0.05f, delta);
    still_ = moved.Length() < 0.1f * delta ? still_ + delta : 0;
    turning_ = Follow(turning_, -turned / delta, 0.09f, delta);
  }
  // A standing body that is carried, or leaps to another place, takes its feet along.
  if (known_ && !walking_ && !going && (velocity_.Length() > 0.5f || moved.Length() > 0.5f)) {
    const Footing before = object_;
    for (int side = 0; side < 2; ++side) {
      Foot& foot = feet_[static_cast<size_t>(side)];
      Posing::Foot at = ToBody(foot.spot, side), from = ToBody(foot.from, side);
      // Read against the old place and written against the new one, the foot keeps its place under
      // the body. `object_` is put back for the other foot.
      object_ = object;
      foot.spot = ToWorld(at, side);
      foot.from = ToWorld(from, side);
      object_ = before;
    }
  }
  object_ = object;
  speed_ = velocity_.Length();
}

HumanPose Walker::Next(const Humanoid& body, const Footing& object, float wished, float delta, const Posing* stance) {
  body_ = &body;
  size_ = body.size * object.scale;
  // Measure must see `known_` as it was, and Begin needs the new `object_` to place the feet;
  // hence this order.
  Measure(object, wished, delta);
  idle_ += delta;
  sinceChange_ += delta;
  Posing stand = Standing(0, RestingWeight);
  if (!std::exchange(known_, true)) Begin(stand);

  // Setting off takes more speed than going on, so a body near the limit does not flicker between
  // the two. `still_` ends the walk after 0.03 seconds without movement, before the smoothed speed
  // has died away.
  const bool walks = wished > 0.05f && speed_ > (walking_ ? 0.12f : 0.2f) && still_ < 0.03f;
  if (walks != walking_) {
    walking_ = walks;
    // The blend goes on from where it was: a walk broken off at a share of 0.4 fades from 0.4, not
    // from 1.
    shareBefore_ = walkShare_;
    sinceChange_ = 0;
    idle_ = 0;
    if (walks) SetOff(wished);
    for (Foot& foot : feet_) {
      if (walks) break;
      foot.from = foot.spot;
      foot.step = foot.planted ? -1 : 0.0f;  // one in the air comes down
      foot.impatience = 0;
    }
  }

  // Standing: idle, or turning on the spot.
  const float lead = std::clamp(turning_ / 260, -1.2f, 1.2f), most = std::abs(lead);
  const bool busy = most > 0.06f || feet_[0].step >= 0 || feet_[1].step >= 0;
  turnShare_ = Follow(turnShare_, busy ? 1.0f : 0.0f, busy ? 0.1f : 0.4f, delta);
  Posing posing = stance ? *stance : Idle(idle_);
  Posing turning = Standing(idle_, -0.2f);
  // With a stance both sides of the mix have the same muscles, so turning changes only hips and
  // feet.
  if (stance) turning.muscles = stance->muscles;
  posing.Mix(turning, turnShare_);
  if (walking_) {
    walkShare_ = Lerp(shareBefore_, 1, Glide(0, 0.28f, sinceChange_));
  } else {
    walkShare_ = shareBefore_ * (1 - Glide(0, 0.38f, sinceChange_));
  }
  // After a stop the walk still fades out, but its phase stands still. The least speed of 0.3
  // keeps the gait from being built for almost none.
  if (walking_ || walkShare_ > 0) {
    Gait gait(std::max(speed_, 0.3f), size_, style);
    if (walking_) {
      // Backwards, the same steps run the other way.
      float way = std::atan2(velocity_.x, velocity_.y) * ToDegrees - object_.heading;
      course_ = WrapDegrees(way);
      float forward = std::abs(course_) > 100 ? -1.0f : 1.0f;
      phase_ += forward * gait.cyclesPerSecond * delta;
    }
    Posing walk = gait.At(phase_);
    posing.Mix(walk, walkShare_);
    if (walking_) WalkFeet(posing, walk, delta);
  }
  if (!walking_) {
    KeepFeet(posing, stand, stance, delta);
    if (sinceChange_ < 0.42f && shareBefore_ > 0) {  // the way of the body goes on a little
      float x = std::sin(Pi * sinceChange_ / 0.42f) * shareBefore_;
      posing.hips.y -= 0.012f * x;
      posing.hips.z += 0.02f * x;
      posing.Trunk(3 * x, 0, 0);
    }
    // Both yaws count outward, so half their difference is how far the feet are turned against the
    // body. After 20 degrees to the left over planted feet it is about -20: the hips stay up to 10
    // behind with the feet, and the trunk makes up 7.
    float twist = std::clamp((posing.feet[0].yaw - posing.feet[1].yaw) / 2, -60.0f, 60.0f) * turnShare_;
    posing.hips.yaw -= 0.5f * twist;
    posing.hips.y -= 0.02f * most;
    posing.Trunk(3 * most, 0, 0.35f * twist - 6 * lead);
    posing.Head(2 * most, 0, -22 * lead);
    for (int side = 0; side < 2; ++side) {
      posing.Arm(side, ArmMuscle::ArmUp) += 0.07f * most;
      posing.Arm(side, ArmMuscle::ElbowBend) += 0.08f * most;
    }
  }
  return posing.Finish(body);
}

// The left foot is on the floor already, just where the gait has it; the right one leaves for its first step.
void Walker::SetOff(float wished) {
  // Next calls this only above 0.2 metres a second, so the division holds. Without it the first
  // step would be timed for the slow start.
  if (speed_ < wished) {
    velocity_ = velocity_ * (wished / speed_);
    speed_ = wished;
  }  // it will be that fast in a moment
  Gait gait(speed_, size_, style);
  phase_ = gait.StartPhase();
  Posing first = gait.At(phase_);
  for (size_t side = 0; side < 2; ++side) {
    Foot& foot = feet_[side];
    foot.off = {};
    foot.planted = first.feet[side].lift <= 0;
    foot.step = -1;
    if (foot.planted) continue;
    foot.from = foot.spot;
    foot.step = 0;
    // The time until this foot's cycle ends; the right one is half a cycle ahead. With phase 0.1
    // and one cycle a second, the right foot has 0.4 seconds.
    foot.stepLength = (1 - (phase_ + (side ? 0.5f : 0))) / gait.cyclesPerSecond;
  }
}

void Walker::Begin(const Posing& stand) {
  walking_ = false;
  walkShare_ = shareBefore_ = turnShare_ = 0;
  for (int side = 0; side < 2; ++side) {
    Foot& foot = feet_[static_cast<size_t>(side)];
    foot = {};
    foot.spot = foot.from = ToWorld(stand.feet[static_cast<size_t>(side)], side);
  }
}

// The worse foot goes first, and only while the other one stands.
void Walker::KeepFeet(Posing& posing, const Posing& stand, const Posing* stance, float delta) {
  float wrong[2];
  Spot wanted[2];
  for (int side = 0; side < 2; ++side) {
    Foot& foot = feet_[static_cast<size_t>(side)];
    wanted[side] = ToWorld(stand.feet[static_cast<size_t>(side)], side);
    if (!Reaches(ToBody(foot.spot, side))) {
      foot.spot = foot.from = wanted[side];
      foot.step = -1;
    }
    // 1 is reached by 0.1 sizes of distance, by 32 degrees, or by a mixture such as 0.05 sizes and
    // 16 degrees. Above 1 a foot steps at once; above 0.3 it does so after 0.22 seconds.
    wrong[side] = std::hypot(foot.spot.x - wanted[side].x, foot.spot.z - wanted[side].z) / (0.1f * size_) +
                  std::abs(WrapDegrees(foot.spot.heading - wanted[side].heading)) / 32;
    foot.impatience = foot.step < 0 && wrong[side] > 0.3f ? foot.impatience + delta : 0;
  }
  for (int side : {wrong[1] > wrong[0] ? 1 : 0, wrong[1] > wrong[0] ? 0 : 1}) {
    Foot &foot = feet_[static_cast<size_t>(side)], &other = feet_[static_cast<size_t>(1 - side)];
    // The next foot may leave once the other is 0.19 seconds into its 0.26, so quick turning does
    // not wait for each landing.
    bool free = other.step < 0 || other.step > 0.72f * StepSeconds;
    if (foot.step < 0 && free && (wrong[side] > 1 || foot.impatience > 0.22f)) {
      foot.step = 0;
      foot.from = foot.spot;
    }
  }
  for (int side = 0; side < 2; ++side) {
    Foot& foot = feet_[static_cast<size_t>(side)];
    Posing::Foot& shown = posing.feet[static_cast<size_t>(side)];
    float high = 0;
    if (foot.step >= 0) {
      foot.step += delta;
      float share = Glide(0, StepSeconds, foot.step);
      high = std::sin(Pi * share);
      // The goal is taken anew each frame, so the foot lands where it is wanted now, even if the
      // body turned meanwhile.
      foot.spot = {Lerp(foot.from.x, wanted[side].x, share), Lerp(foot.from.z, wanted[side].z, share),
                   foot.from.heading + WrapDegrees(wanted[side].heading - foot.from.heading) * share};
      if (foot.step >= StepSeconds) foot.step = -1;
    }
    // WalkFeet left its last lift and pitch in the foot; fading them over 0.12 seconds keeps it
    // from snapping to the floor.
    float old = shareBefore_ > 0 ? 1 - SmoothStep(0, 0.12f, sinceChange_) : 0;  // of the walk that just ended
    shown = ToBody(foot.spot, side);
    shown.lift = 0.045f * high * high + foot.lift * old;
    shown.pitch = 20 * high * (1 - 0.6f * high) + foot.pitch * old;
    if (stance) shown.pitch += stance->feet[static_cast<size_t>(side)].pitch * (1 - high) * (1 - turnShare_);
    foot.planted = foot.step < 0;
  }
}

void Walker::WalkFeet(Posing& posing, const Posing& gait, float delta) {
  // Steps lead where the body goes, not where it looks.
  const float course = (std::abs(course_) > 100 ? WrapDegrees(course_ + 180) : course_) * ToRadians;
  for (int side = 0; side < 2; ++side) {
    Foot& foot = feet_[static_cast<size_t>(side)];
    Posing::Foot to = gait.feet[static_cast<size_t>(side)];
    const float out = side ? 1.0f : -1.0f;
    // Turns the stride towards the course. At 30 degrees, 0.2 ahead becomes 0.17 ahead and 0.1 to
    // the right, which is inward for the left foot.
    to.x += out * to.z * std::sin(course);
    to.z *= std::cos(course);
    Posing::Foot shown = to;
    if (!Reaches(ToBody(foot.spot, side))) {
      foot.step = -1;
      foot.off = {};
      foot.spot = ToWorld(to, side);
    }
    if (foot.step >= 0 && foot.step < foot.stepLength) {  // the first step, from where it stood
      foot.step += delta;
      float share = Glide(0, foot.stepLength, foot.step), high = std::sin(Pi * share);
      Spot end = ToWorld(to, side);
      Spot now{Lerp(foot.from.x, end.x, share), Lerp(foot.from.z, end.z, share),
               foot.from.heading + WrapDegrees(end.heading - foot.from.heading) * share};
      shown = ToBody(now, side);
      shown.lift = to.lift * share + 0.035f * high * high;
      shown.pitch = to.pitch * share + 15 * high * (1 - share);
      shown.toe = to.toe;
      foot.planted = false;
    } else if (to.lift > 0) {
      foot.planted = false;
      // In the air the foot drifts back to the gait's path, so the next landing starts with little
      // to correct.
      for (float* off : {&foot.off.x, &foot.off.z, &foot.off.yaw}) *off = Follow(*off, 0.0f, 0.07f, delta);
    } else if (!std::exchange(foot.planted, true)) {
      foot.step = -1;
      Posing::Foot at = ToBody(foot.spot, side);  // it comes down where it was about to
      foot.off.yaw = std::clamp(at.yaw - to.yaw, -35.0f, 35.0f);
    } else {
      // It stands where it stands, as far as the leg allows.
      Posing::Foot at = ToBody(foot.spot, side);
      // While the foot is down the gait slides it back under the body, and the offset cancels
      // that. Past these limits the foot is dragged along.
      foot.off = {std::clamp(at.x - to.x, -0.12f, 0.12f), std::clamp(at.z - to.z, -0.25f, 0.25f),
                  std::clamp(at.yaw - to.yaw, -35.0f, 35.0f)};
    }
    if (foot.step < 0 || foot.step >= foot.stepLength) {
      shown.x += foot.off.x;
      shown.z += foot.off.z;
      shown.yaw += foot.off.yaw;
    }
    // Remembered as shown, so a planted foot keeps its spot unless a limit moved it, and KeepFeet
    // can take over from here.
    foot.spot = ToWorld(shown, side);
    foot.lift = shown.lift;
    foot.pitch = shown.pitch;
    posing.feet[static_cast<size_t>(side)] = shown;
  }
}
