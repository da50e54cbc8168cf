/*
 * Picks where the view stands round a person's head and glides there. Move is the step for a
 * frame: it may change the shoulder through ChooseShoulder, sets the goal, and now and then calls
 * Look, where Find tries places in order and measures the free way to each. The goal is where the
 * view should be, place_ is how far the glide has got, and side_ is the preferred shoulder. An
 * offset asked for through StandAt is kept while the head stays within half a metre.
 */
#include "app/people/moving/ViewStand.h"

#include "app/people/moving/CameraOrbit.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Lower = 8;  // degrees: it then passes below the top of a doorway

// Way is built from the orbit's distance, so it is scaled to the desired one: half as long for 2
// metres instead of 4.
float LengthOf(const CameraOrbit& orbit, const ViewStand::Place& place) {
  return ViewStand::Way(orbit, place).Length() * orbit.DesiredDistance() / orbit.distance;
}

float RoomTo(const CameraOrbit& orbit, Vector3 head, const ViewStand::Place& place) {
  return orbit.ClearDistance(head, ViewStand::Way(orbit, place), LengthOf(orbit, place), CameraOrbit::CameraRadius,
                             CameraOrbit::SmallestBlocker);
}

constexpr float FarEnough = 2.2f;  // metres: what is further away hides little

// Metres before the view that are free along that edge of the picture.
float FreeAlongEdge(const CameraOrbit& orbit, Vector3 eye, Vector3 out) {
  constexpr float Outwards = 0.55f, Down = 0.35f;  // for each metre ahead
  const auto clear = [&](Vector3 from, Vector3 way, float wanted) {
    return orbit.ClearDistance(from, way, wanted, CameraOrbit::EyeRadius, CameraOrbit::SmallestBlocker);
  };
  if (clear(eye, out, orbit.aside) < orbit.aside) return 0;
  const Vector3 ahead = Quaternion::Around(Up, orbit.xDeg) * Forward;
  return clear(eye + out * orbit.aside, (ahead + out * Outwards - Up * Down).Unit(), FarEnough);
}

}  // namespace

// With `lower` at 8, a pitch of 20 becomes 12, one of 5 becomes 0, and one of -10 stays.
Vector3 ViewStand::Way(const CameraOrbit& orbit, const Place& place) {
  // But not lower than their head, or the view would see less of them.
  const float pitch = std::max(orbit.yDeg - place.lower, std::min(orbit.yDeg, 0.0f));
  const Vector3 back = Quaternion::Around(Right, pitch) * (-Forward * orbit.distance);
  // The height over the head fades out as the view sinks: at the full 8 degrees nothing of it is
  // left.
  const Vector3 over = Up * (orbit.overHead * (1 - place.lower / Lower) + place.higher);
  return Quaternion::Around(Up, orbit.xDeg - place.round) * (back + over + Right * place.aside);
}

// The one before whose side of the picture nothing stands. It stays there until something does, so that the view is
// calm.
void ViewStand::ChooseShoulder(const CameraOrbit& orbit, Vector3 head) {
  constexpr double Every = 0.25, Stays = 2;  // seconds
  constexpr float ClearlyMore = 0.8f;        // metres
  constexpr float Elsewhere = 0.5f;
  const double now = Clock::Time();
  if (now < nextShoulder_ || (chosenFor_ && Distance(*chosenFor_, head) < Elsewhere)) return;
  chosenFor_.reset();
  other_ = {1, 0};
  nextShoulder_ = now + Every;
  const Vector3 eye = head + Way(orbit, {}), right = Quaternion::Around(Up, orbit.xDeg) * Right;
  // With 1 metre free on this side, the other one needs 1.8. From more than 1.4 metres on, the sum
  // exceeds FarEnough and the side is kept.
  const float least = FreeAlongEdge(orbit, eye, right * side_) + ClearlyMore;
  if (least > FarEnough || FreeAlongEdge(orbit, eye, right * -side_) < least) return;
  side_ = -side_;
  nextShoulder_ = now + Stays;
}

bool ViewStand::IsUsual() const { return goal_.round == 0 && goal_.lower == 0; }

bool ViewStand::StandAt(const CameraOrbit& orbit, Vector3 head, const Other& other) {
  constexpr float Less = 0.3f;  // metres: one hardly sees that it is nearer
  const Place there{.aside = side_ * orbit.aside * other.aside, .higher = other.higher};
  if (!IsUsual() || orbit.aside <= 0 || RoomTo(orbit, head, there) < RoomTo(orbit, head, goal_) - Less) return false;
  chosenFor_ = head;
  // The sign goes into side_ and only the size into other_, so that their product in Move leads to
  // this same place. From the right shoulder, -1.5 becomes side -1 and 1.5 times as far.
  side_ = std::copysign(side_, there.aside);
  other_ = {std::abs(other.aside), other.higher};
  return true;
}

// The first place with enough room, or else the one with the most: so many metres.
float ViewStand::Find(const CameraOrbit& orbit, Vector3 head, float aside) {
  constexpr float Whole = 2.5f, Slack = 0.2f, ClearlyMore = 0.35f;  // metres: from there, one sees half of a person
  constexpr float Step = 20, Farthest = 80;                         // degrees
  const bool isUsual = IsUsual();
  const float wanted = std::min(Whole, orbit.DesiredDistance());
  goal_ = {.aside = aside, .higher = other_.higher};
  float most = RoomTo(orbit, head, goal_);
  if (most >= wanted + (isUsual ? 0 : Slack)) return most;
  const auto isEnough = [&](const Place& place, float room, float more) {
    // A later place has to beat the best one so far by more than `more`, so among equals the
    // earlier one stays the goal.
    if (room > most + more) {
      goal_ = place;
      most = room;
    }
    return most >= wanted;
  };
  for (const Place& place : {Place{.aside = -aside}, Place{.aside = aside, .lower = Lower},
                             Place{.aside = -aside, .lower = Lower}, Place{.lower = Lower}}) {
    if (isEnough(place, RoomTo(orbit, head, place), ClearlyMore)) return most;
  }
  for (const float side : {side_, -side_}) {
    const auto at = [&](float round) { return Place{.aside = side * orbit.aside, .round = side * round}; };
    float before = 0;
    for (float round = 0; round <= Farthest; round += Step) {
      const float room = RoomTo(orbit, head, at(round));
      if (room >= wanted && round > 0) {  // no further than it has to
        // The angle that is just enough is estimated between two steps: with 1.5 metres free at 40
        // degrees, 3 at 60 and 2.5 wanted, it is about 53. The room there is measured again, since
        // it needn't grow evenly.
        const Place nearer = at(round - Step * (room - wanted) / (room - before));
        const float there = RoomTo(orbit, head, nearer);
        if (there > std::max(wanted - Slack, most)) {
          goal_ = nearer;
          return there;
        }
      }
      // Round the other side, it has to be clearly better, or the view would swing across for
      // little.
      if (isEnough(at(round), room, side == side_ ? 0 : ClearlyMore)) return most;
      before = room;
    }
  }
  return most;
}

void ViewStand::Look(const CameraOrbit& orbit, Vector3 head, float aside) {
  constexpr float Least = 1.65f, ClearlyMore = 0.35f;  // metres: from nearer, one's own body fades
  constexpr double Stays = 0.4;                        // seconds
  const float room = Find(orbit, head, aside);
  // Kept as a share of the way: 2 metres of room on a way of 4 give 0.5.
  free_ = room / LengthOf(orbit, goal_);
  const double now = Clock::Time();
  // Where the desired distance is long enough, it gets cramped below 1.65 metres but is over only
  // from 2 on, so that the state doesn't flicker at the limit.
  const bool isCramped = room < std::min(Least, orbit.DesiredDistance()) + (isNowhere_ ? ClearlyMore : 0);
  // The time starts again whenever the look agrees with the present state, so only a disagreement
  // that lasts longer than 0.4 seconds changes it.
  if (isCramped == isNowhere_) sinceWhen_ = now;
  if (hasJustCome_ || now - sinceWhen_ > Stays) isNowhere_ = isCramped;
}

void ViewStand::Move(const CameraOrbit& orbit, Vector3 head, std::optional<float> aside) {
  constexpr double Every = 0.12, AtRest = 0.6;   // seconds: things may come
  constexpr float Elsewhere = 2, Moved = 0.02f;  // metres
  constexpr float Calm = 0.35f, Quick = 0.25f;   // seconds
  const Vector3 angles{orbit.xDeg, orbit.yDeg, orbit.DesiredDistance()};
  const double since = Clock::Time() - lookedAt_;
  hasJustCome_ = Distance(head, head_) > Elsewhere;
  const bool isUsual = IsUsual();
  if (!aside && isUsual) ChooseShoulder(orbit, head);
  const float wanted = aside.value_or(side_ * orbit.aside * other_.aside);
  if (isUsual) goal_ = {.aside = wanted, .higher = other_.higher};
  const bool isAtRest = Distance(head, head_) < Moved && angles == angles_;
  if (hasJustCome_ || since > (isAtRest ? AtRest : Every)) {
    Look(orbit, head, wanted);
    // When Find chose the other shoulder, the side has to follow, or the next frame would set the
    // goal back to the old one.
    if (!aside && goal_.aside * side_ < 0) side_ = -side_;
    lookedAt_ = Clock::Time();
    head_ = head;
    angles_ = angles;
  }
  if (hasJustCome_) {
    place_ = goal_;
    speed_ = {};
    return;
  }
  const float time = Clock::Delta();
  place_.aside = Pursue(place_.aside, goal_.aside, speed_.aside, Calm, time);
  place_.round = Pursue(place_.round, goal_.round, speed_.round, Quick, time);
  place_.lower = Pursue(place_.lower, goal_.lower, speed_.lower, Quick, time);
  place_.higher = Pursue(place_.higher, goal_.higher, speed_.higher, Calm, time);
}

void ViewStand::Stay(float aside) {
  place_ = goal_ = {.aside = aside};
  isNowhere_ = hasJustCome_ = false;
}
