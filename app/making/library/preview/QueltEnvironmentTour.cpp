/*
 * Moves a camera among the views of a place. Tick drives it: while it goes on by itself, it rests
 * at a view, lets a LegFinder search the way to the next in slices, then sets off in Depart and
 * moves in Travel. If no way is found in time, it fades there instead, and Stand changes the place
 * when the picture is darkest. at_ names the goal from the moment of leaving, and path_ holds
 * points only while the camera is under way.
 */
#include "app/making/library/preview/QueltEnvironmentTour.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double SearchBudget = 3;                    // milliseconds a frame
constexpr float LongestRest = 6.4f, Longest = 0.1f;   // seconds: at a view, and of a frame
constexpr float Sensitivity = 0.18f, MostPitch = 70;  // degrees
constexpr float Narrowest = 25, Widest = 80;          // degrees

// Speeds up, goes on evenly and slows down; `ramp` is the share of the time that either takes.
float Ease(float time, float ramp) {
  // Makes the whole way come to 1. With a ramp of 0.25 the even speed is 1.33, either ramp covers
  // 1/6 of the way and the middle 2/3.
  const float speed = 1 / (1 - ramp);
  if (time < ramp) return speed * time * time / (2 * ramp);
  if (time > 1 - ramp) return 1 - speed * (1 - time) * (1 - time) / (2 * ramp);
  return speed * (time - ramp / 2);
}

float Soft(float share) { return share * share * (3 - 2 * share); }
// The share of the rest to cover in this frame; being exponential, it makes two short frames reach
// as far as one long one.
float Towards(float delta, float haste) { return 1 - std::exp(-delta * haste); }

// Takes the edge off its corners.
std::vector<Vector3> Rounded(std::vector<Vector3> path) {
  // Each round replaces a corner by two points on the lines beside it and keeps both ends: three
  // points become four, then six, then ten.
  for (int again = 0; again < 3 && path.size() > 2; ++again) {
    std::vector<Vector3> softer{path.front()};
    for (size_t i = 0; i + 1 < path.size(); ++i) {
      if (i > 0) softer.push_back(Lerp(path[i], path[i + 1], 0.25f));
      if (i + 2 < path.size()) softer.push_back(Lerp(path[i], path[i + 1], 0.75f));
    }
    softer.push_back(path.back());
    path = std::move(softer);
  }
  return path;
}

}  // namespace

QueltEnvironmentTour::QueltEnvironmentTour(const std::vector<Ref<Node>>& views, int layer) : layers_(1u << layer) {
  for (const Ref<Node>& view : views) {
    if (!view) continue;
    views_.push_back({view->position(), view->rotation()});
    centre_ = centre_ + view->position();
  }
  if (views_.empty()) return;
  centre_ = centre_ / static_cast<float>(views_.size());
  Stand(0);
}

int QueltEnvironmentTour::Wrapped(int view) const {
  const int count = static_cast<int>(views_.size());
  // The remainder of a negative number is negative, so count is added first: of 5 views, -1 gives
  // 4.
  return count ? (count + view % count) % count : 0;
}

// ---- standing and changing places

void QueltEnvironmentTour::Stand(int view) {
  if (views_.empty()) return;
  at_ = std::clamp(view, 0, static_cast<int>(views_.size()) - 1);
  position_ = views_[static_cast<size_t>(at_)].position;
  turn_ = views_[static_cast<size_t>(at_)].rotation;
  path_.clear();
  pitch_ = rest_ = settling_ = 0;
}

void QueltEnvironmentTour::FadeTo(int view) {
  fading_ = dark_ * FadeSeconds;  // from as dark as it is
  fadeTo_ = view;
}

void QueltEnvironmentTour::Jump(int view) {
  if (views_.empty()) return;
  path_.clear();
  finder_.reset();
  at_ = Wrapped(view);
  FadeTo(at_);
}

void QueltEnvironmentTour::Fade(float delta) {
  fading_ += delta;
  // fading_ runs from 0 to twice FadeSeconds. At the half the camera changes place, and the
  // exchange sets fadeTo_ to -1, which marks the brightening half and keeps Stand from running
  // again.
  if (fadeTo_ >= 0 && fading_ >= FadeSeconds) Stand(std::exchange(fadeTo_, -1));
  dark_ = Clamp01(fadeTo_ >= 0 ? fading_ / FadeSeconds : 2 - fading_ / FadeSeconds);
  if (fading_ < 2 * FadeSeconds) return;
  dark_ = 0;
  fading_ = -1;
}

void QueltEnvironmentTour::Run(bool on) {
  smooth_ = on;
  // Half of the rest counts as done, so the first departure can come after 1.2 s.
  rest_ = on ? RestSeconds / 2 : 0;
  if (!on) {
    path_.clear();
    finder_.reset();
  } else if (!views_.empty() && Distance(position_, views_[static_cast<size_t>(at_)].position) > 0.5f) {
    // Stopped on its way, the camera may be far from at_, where the next path begins, so it first
    // fades to that view.
    FadeTo(at_);
  }
}

void QueltEnvironmentTour::Look(Vector2 by) {
  if (smooth_) Run(false);
  settling_ = 0;
  turn_ = Quaternion::Around(Up, by.x * Sensitivity) * turn_;
  pitch_ = std::clamp(pitch_ - by.y * Sensitivity, -MostPitch, MostPitch);
}

void QueltEnvironmentTour::Zoom(float step) { field_ = std::clamp(field_ - step * 20, Narrowest, Widest); }

void QueltEnvironmentTour::Recentre() {
  field_ = UsualField;
  Stand(at_);
}

// ---- going on by itself

void QueltEnvironmentTour::Tick(float delta) {
  // After a long frame the camera goes on as if 0.1 s had passed and doesn't leap.
  delta = std::min(delta, Longest);
  if (fading_ >= 0) Fade(delta);
  if (smooth_ && views_.size() > 1) {
    // The next way is looked for while this one is still walked.
    if (!finder_ || finderFrom_ != at_) {
      finderFrom_ = at_;
      finder_ = std::make_unique<LegFinder>(views_[static_cast<size_t>(at_)].position,
                                            views_[static_cast<size_t>(Wrapped(at_ + 1))].position, centre_, layers_);
    }
    finder_->Work(SearchBudget);
    if (!path_.empty()) {
      Travel(delta);
    } else if (fading_ < 0) {
      rest_ += delta;
      turn_ = Quaternion::Around(Up, delta * 1.4f * std::sin(0.7f * rest_)) * turn_;
      // A search that isn't done gets until 6.4 s; after that, Depart fades.
      if (rest_ >= RestSeconds && (finder_->Done || rest_ >= LongestRest)) Depart();
    }
  }
  if (settling_ > 0 && path_.empty() && fading_ < 0) {
    settling_ -= delta;
    turn_ = Slerp(turn_, settle_, Towards(delta, 5));
  }
}

void QueltEnvironmentTour::Depart() {
  const int next = Wrapped(at_ + 1);
  settling_ = 0;
  if (!finder_->Done || finder_->Path.empty()) {
    finder_.reset();
    rest_ = 0;
    return FadeTo(next);
  }
  walking_ = finder_->Walks;
  // The finder is left without its path. As at_ changes below, the next Tick sees that finderFrom_
  // differs and makes a new one.
  path_ = std::move(finder_->Path);
  // Run lets the camera start up to 0.5 m away from its view, so the path begins where it really
  // is.
  path_.front() = position_;
  path_ = Rounded(std::move(path_));
  distances_ = {0};
  for (size_t i = 1; i < path_.size(); ++i) distances_.push_back(distances_.back() + Distance(path_[i - 1], path_[i]));
  const float length = distances_.back();
  duration_ = walking_ ? std::max(length / WalkSpeed, 1.6f) : std::clamp(length / FlySpeed, 2.5f, 9.0f);
  // Time beyond 18 s counts for 0.4: a walk of 63 m would take 30 s and gets 22.8.
  if (walking_ && duration_ > 18) duration_ = 18 + (duration_ - 18) * 0.4f;
  travelled_ = 0;
  // Rotation() includes the pitch, so the picture doesn't jerk when pitch_ goes to 0.
  turn_ = leaving_ = Rotation();
  pitch_ = 0;
  at_ = next;
}

Vector3 QueltEnvironmentTour::Along(float distance) const {
  for (size_t i = 1; i < path_.size(); ++i) {
    if (distances_[i] < distance) continue;
    const float piece = distances_[i] - distances_[i - 1];
    // Points that nearly coincide would mean a division by almost 0.
    return piece < 0.0001f ? path_[i] : Lerp(path_[i - 1], path_[i], Clamp01((distance - distances_[i - 1]) / piece));
  }
  return path_.back();
}

void QueltEnvironmentTour::Travel(float delta) {
  travelled_ += delta;
  const float length = distances_.back(), time = Clamp01(travelled_ / duration_);
  // A ramp lasts 1.1 s, or 35% of the time on ways under about 3.1 s. Staying below a half keeps
  // the two ramps of Ease apart.
  const float done = length * Ease(time, std::min(1.1f / duration_, 0.35f));
  const View& goal = views_[static_cast<size_t>(at_)];
  position_ = Along(done);
  if (walking_ && length > 2.5f) {
    // One looks where one goes, and in the last metres at what one came for.
    Vector3 ahead = Along(std::min(length, done + 2.2f)) - position_;
    ahead.y *= 0.35f;
    const Quaternion way = ahead.LengthSquared() > 0.04f ? Quaternion::Looking(ahead) : goal.rotation;
    // Is 0 until 3.2 m before the end and 1 at the goal, and also quickens the turn.
    const float near = Clamp01(1 - (length - done) / 3.2f);
    turn_ = Slerp(turn_, Slerp(way, goal.rotation, Soft(near)), Towards(delta, 2.4f + 3.6f * near));
  } else {
    turn_ = Slerp(leaving_, goal.rotation, Soft(time));
  }
  if (time < 1) {
    if (time > 0.97f) turn_ = Slerp(turn_, goal.rotation, Towards(delta, 8));
    return;
  }
  path_.clear();
  rest_ = 0;
  position_ = goal.position;
  settle_ = goal.rotation;
  // turn_ may still lag behind the goal here, and Tick brings it closer for another 0.6 s.
  settling_ = 0.6f;
}
