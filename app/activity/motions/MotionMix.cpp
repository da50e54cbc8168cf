/*
 * Builds a body's pose for each frame in layers. Next first takes a stance and lets the walker
 * place the feet with it, then lays recorded steps, sitting or whole-body standing, and gestures
 * over that, in this order. Two kinds of fading keep it smooth: a share says how strongly a layer
 * covers what is below, and a Passing blends from one source to another within a layer. The caller
 * sets the bases, speed and gesture beforehand; Next doesn't advance the gesture's time.
 */
#include "app/activity/motions/MotionMix.h"

#include "base/Random.h"
#include "content/motions/Seat.h"

namespace Quelt::Creator {

namespace {

constexpr float Fade = 0.25f, StanceFade = 0.4f;  // seconds

constexpr BodyMask UpperBody{BodyPart::Head,         BodyPart::LeftArm,      BodyPart::RightArm,
                             BodyPart::LeftFingers,  BodyPart::RightFingers, BodyPart::LeftHandGoal,
                             BodyPart::RightHandGoal};

// Moves by at most delta / Fade and doesn't overshoot: with 0.05 seconds a frame the share goes up
// by 0.2, and from 0 to 1 in 0.25 seconds.
void Approach(float& share, float wanted, float delta) {
  share += std::clamp(wanted - share, -delta / Fade, delta / Fade);
}

Posing Mixed(const Posing& from, const Posing& to, float share) {
  Posing mixed = from;
  mixed.Mix(to, share);
  return mixed;
}
HumanPose Mixed(const HumanPose& from, const HumanPose& to, float share) { return Blend(from, to, share); }

GaitStyle StyleOf(const MotionMix::Piece& piece) { return piece && piece->gait ? *piece->gait : GaitStyle(); }

}  // namespace

template <class T>
const T& MotionMix::Passing<T>::To(uintptr_t from, T now, float seconds, float delta) {
  // `from` is a key for the source. When it changes, the pose last shown is frozen in `left` and
  // the fade starts again, so even a change in the middle of a fade makes no jump. With `seconds`
  // at 0 the new pose shows at once.
  if (std::exchange(source, from) != from) {
    left = last;
    since = 0;
    lasts = seconds;
  }
  since += delta;
  last = since < lasts ? Mixed(left, now, SmoothStep(0, lasts, since)) : std::move(now);
  return last;
}

MotionMix::MotionMix()
    : time_(Random::Shared().Between(0, IdleSeconds)),
      tempo_(Random::Shared().Between(0.94f, 1.06f)),
      mirrored_(Random::Shared().Below(2) == 1) {}

// Such a gesture takes over the stance itself, so Gesticulate leaves it out; otherwise it would be
// laid on twice.
bool MotionMix::GestureStands() const {
  return gesture.piece && !gesture.upperBody && gesture.piece->Stands() && Still() && !Sits();
}
const Gesture* MotionMix::GestureSits() const { return gesture.piece && Sits() ? gesture.piece->ForSeated() : nullptr; }

HumanPose MotionMix::Next(const Humanoid& body, const Footing& object, float delta) {
  time_ += delta * tempo_;
  // With paces of 1.35 and 3, a speed of 2.175 gives 0.5. The lower bound avoids dividing by zero
  // when both paces are equal.
  const float run = Clamp01((speed - walkPace) / std::max(runPace - walkPace, 0.1f));
  walker_.style = Between(StyleOf(bases[Walking]), StyleOf(bases[Running]), run);
  const Posing& stance = Stance(delta);
  HumanPose pose = walker_.Next(body, object, speed, delta, &stance);
  // Reads the time since the stance changed, so Stance has to run earlier in the same frame.
  if (GestureStands() && !gesture.piece->entry->mirror)
    gesture.piece->gesture->Complete(gesture.time, body, pose, SmoothStep(0, StanceFade, stance_.since));
  Go(pose, body, body.size * object.scale, delta);
  Settle(pose, body, delta);
  Gesticulate(pose, body, delta);
  first_ = false;
  return pose;
}

// The pose of the feet and hips while the body stays in its place.
const Posing& MotionMix::Stance(float delta) {
  const float fade = first_ ? 0 : StanceFade;
  if (GestureStands())
    return stance_.To(static_cast<uintptr_t>(gesture.number) * 2 + 1, gesture.piece->PosingAt(gesture.time), fade,
                      delta);
  const Piece& piece = talking && bases[Talking] && bases[Talking]->Stands() ? bases[Talking] : bases[Standing];
  const bool ours = piece && piece->Stands();
  const Posing posing = ours ? piece->PosingAt(piece->Around(time_)) : Idle(time_);
  return stance_.To(ours ? reinterpret_cast<uintptr_t>(piece.get()) : 0, mirrored_ ? posing.Mirrored() : posing, fade,
                    delta);
}

// Recorded walking and running, as fast as the ground goes by.
void MotionMix::Go(HumanPose& pose, const Humanoid& body, float size, float delta) {
  // Recorded walking counts fully from half the walking pace on: at a pace of 1.35, from 0.675.
  const float walk = Clamp01(speed / (0.5f * std::max(walkPace, 0.1f))),
              run = Clamp01((speed - walkPace) / std::max(runPace - walkPace, 0.1f));
  const auto recorded = [this](Slot slot) { return bases[slot] && bases[slot]->HasOwnSteps(); };
  // If the running base has no steps of its own, recorded walking gives way as running grows, and
  // the walker's steps show again.
  const bool otherRun = bases[Running] && !recorded(Running);
  const auto lay = [&](Recorded& played, Slot slot, float share, float usual) {
    Approach(played.share, recorded(slot) ? share : 0, delta);
    if (played.share <= 0 || !recorded(slot)) return;
    const MotionPiece& piece = *bases[slot];
    const float pace = piece.Pace(size);
    // Plays as fast as the ground goes by: a piece with a pace of 1.5 runs twice as fast at a
    // speed of 3. The floor of 0.3 keeps the legs moving while the layer fades out after a stop.
    played.time += delta * std::max(speed, 0.3f) / (pace > 0 ? pace : usual);
    pose = Blend(pose, piece.At(piece.Around(played.time / piece.entry->speed), body, true),
                 SmoothStep(0, 1, played.share));
  };
  lay(walks_, Walking, otherRun ? Clamp01(walk - run) : walk, 1.35f);
  lay(runs_, Running, run, 3);
}

// Sitting, and recorded ways of standing. Whoever sits down or stands up does it with their legs.
void MotionMix::Settle(HumanPose& pose, const Humanoid& body, float delta) {
  const Piece& piece = bases[Standing];
  const bool whole = Still() && piece && piece->Whole(), sits = Sits();
  if (std::exchange(sat_, sits) != sits && !first_) changing_ = 0;
  // Has to follow the line above: walking off from a seat also ends the sitting, but must not
  // start the motion of standing up.
  if (!Still()) changing_ = -1;
  if (changing_ >= 0) changing_ += delta;
  if (changing_ > (sits ? SitSeconds : StandUpSeconds)) changing_ = -1;

  const bool shows = whole || changing_ >= 0;
  // Passing Fade as the time fills the share in one step, so a body that starts out seated is
  // seated in its first frame.
  Approach(settledShare_, shows ? 1 : 0, first_ ? Fade : delta);
  if (settledShare_ <= 0) return;
  // While the layer fades out none of these cases may hold; `settled_` then keeps its last pose,
  // and that is what fades.
  if (changing_ >= 0) {
    settled_.To(sits ? 1 : 3, sits ? SittingDown(changing_, body) : StandingUp(changing_, body), Fade, delta);
  } else if (const Gesture* seated = GestureSits()) {
    settled_.To(static_cast<uintptr_t>(gesture.number) * 2 + 5, seated->At(gesture.time, body), StanceFade, delta);
  } else if (sits && talking) {
    static const Gesture* const talk = Gesture::Named("sit_talk");
    settled_.To(reinterpret_cast<uintptr_t>(talk), talk->At(time_, body), StanceFade, delta);
  } else if (whole) {
    settled_.To(reinterpret_cast<uintptr_t>(piece.get()), piece->At(piece->Around(time_), body, true),
                first_ ? 0 : StanceFade, delta);
  }
  pose = Blend(pose, settled_.last, SmoothStep(0, 1, settledShare_));
}

// Adds gestures of hands and head, or a recorded motion of the whole body.
void MotionMix::Gesticulate(HumanPose& pose, const Humanoid& body, float delta) {
  const bool lies = gesture.piece && !GestureStands() && !GestureSits();
  const float before = overShare_;
  Approach(overShare_, lies ? 1 : 0, delta);
  if (overShare_ <= 0) return;
  if (lies) {
    const bool whole = !gesture.upperBody && Still() && !Sits() && gesture.piece->Whole();
    overMask_ = whole ? BodyMask() : UpperBody;
    // If nothing was showing, the pose starts without a blend from an old gesture; the share alone
    // fades it in. When the gesture ends, the last pose and mask stay for the fade out.
    over_.To(static_cast<uintptr_t>(gesture.number), gesture.piece->At(gesture.time, body, false),
             before > 0 ? Fade : 0, delta);
  }
  Overlay(pose, over_.last, overMask_, SmoothStep(0, 1, overShare_));
}

}  // namespace Quelt::Creator
