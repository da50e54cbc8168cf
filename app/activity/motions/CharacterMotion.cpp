/*
 * Gives the animator of a body its poses and runs the one gesture that may play over the base
 * motions. The animator's plan finds the CharacterMotion above it and asks Pose, which hands the
 * public fields to the MotionMix. Motions load asynchronously, so Load and Begin check after each
 * wait whether the result is still wanted. A gesture is known by its handle in `current_`, and End
 * is where that handle is finished.
 */
#include "app/activity/motions/CharacterMotion.h"

#include "app/network/Multiplayer.h"
#include "base/PerRun.h"
#include "content/people/FaceExpression.h"
#include "engine/animation/Animator.h"
#include "engine/scene/AskWhileWanted.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr float FadeSeconds = 0.25f;

// Asks the character whose body it is.
struct OfCharacter final : BodyMotion {
  struct Mine final : Memory {
    Ref<CharacterMotion> motion;
  };
  std::unique_ptr<Memory> Begin(const Animator& animator) const override {
    auto mine = std::make_unique<Mine>();
    mine->motion = animator.node().Above<CharacterMotion>();
    return mine;
  }
  // The Ref may have lost its character while the animator still asks; the pose is then a default
  // one.
  HumanPose At(const Moment& now, Memory* memory) const override {
    CharacterMotion* motion = static_cast<Mine*>(memory)->motion.Get();
    return motion ? motion->Pose(now) : HumanPose();
  }
};

// Characters can share one plan because OfCharacter has no fields of its own: what belongs to one
// body lies in its Memory.
const Own<AnimatorPlan>& Plan() {
  static PerRun<Own<AnimatorPlan>> plan;
  if (*plan) return *plan;
  *plan = Make<AnimatorPlan>();
  (*plan)->name = "Character";
  (*plan)->AddLayer("Body").Add("Moves", Make<OfCharacter>());
  return *plan;
}

Task<std::shared_ptr<const MotionPiece>> FetchPiece(std::string motion) {
  co_return co_await MotionPiece::Load(co_await QueltAnimations::Resolve(motion));
}

}  // namespace

void MotionHandle::Stop() {
  if (owner_) owner_->End(*this, false);
}

double CharacterMotion::Now() { return Multiplayer::Client().Seconds(); }

void CharacterMotion::OnCreate() {
  if (auto* animator = node().Below<Animator>()) animator->SetPlan(Plan());
  for (int slot = Standing; slot <= Talking; ++slot) {
    const std::string& motion = bases_[static_cast<size_t>(slot)];
    if (!motion.empty()) Load(static_cast<Slot>(slot), motion).Forget();
  }
}

void CharacterMotion::SetBase(Slot slot, const std::string& motion) {
  // The new name is stored before Load runs, since Load compares its motion with it.
  if (std::exchange(bases_[slot], motion) != motion) Load(slot, motion).Forget();
}

// If the motion can't be had, the body stays as it was, until the line is back.
Task<> CharacterMotion::Load(Slot slot, std::string motion) {
  // Another motion may be set for the slot during the wait; the older answer is then dropped,
  // whichever arrives first.
  const auto wanted = [&] { return !Ended() && bases_[slot] == motion; };
  const auto piece =
      co_await AskWhileWanted([&] { return FetchPiece(motion); }, [&] { return !motion.empty() && wanted(); });
  if (!piece || !wanted()) co_return;
  mix_->bases[slot] = piece;
  // While a gesture plays the face belongs to it, and End brings the standing one back.
  if (!Plays()) StandWithFace();
}

// The gesture before it is stopped first, so its handle finishes with false. The new handle is
// returned at once and may not be playing yet, as Begin still has to load the motion.
Own<MotionHandle> CharacterMotion::Play(const std::string& motion, Options options) {
  StopGesture();
  auto handle = Make<MotionHandle>();
  handle->id = QueltAnimations::Bare(motion);
  handle->owner_ = this;
  // Has to be set before Begin, which gives up if `current_` holds another handle.
  current_ = handle;
  Begin(handle, motion, nullptr, options).Forget();
  return handle;
}

Own<MotionHandle> CharacterMotion::Play(QueltAnimations::Entry entry, Options options) {
  StopGesture();
  auto handle = Make<MotionHandle>();
  if (!entry) return handle;
  handle->id = entry->id;
  handle->owner_ = this;
  current_ = handle;
  Begin(handle, "", std::move(entry), options).Forget();
  return handle;
}

Task<> CharacterMotion::Begin(Own<MotionHandle> handle, std::string motion, QueltAnimations::Entry entry,
                              Options options) {
  constexpr double TooLate = 1;  // seconds, for what just answers the moment
  const double asked = Clock::RealTime();
  if (!entry) entry = co_await QueltAnimations::Resolve(motion);
  const auto piece = co_await MotionPiece::Load(entry);
  // Whatever replaced or stopped this gesture has finished its handle already.
  if (Ended() || *current_ != handle) co_return;
  // A wave without a start time that took 1.5 seconds to load is dropped. Loops still begin, and a
  // gesture with a start time is joined further on instead.
  const bool late = piece && !options.start && !entry->loop && Clock::RealTime() - asked > TooLate;
  if (!piece || late) co_return End(*handle, false);

  // Each factor is limited by itself, so the rate lies between 0.0625 and 4.
  rate_ = std::clamp(options.speed, 0.25f, 2.0f) * std::clamp(entry->speed, 0.25f, 2.0f);
  const float span = std::max(piece->end - piece->start, 0.01f);
  // Joins a gesture where it should be by now. A piece of 2 seconds that began 5 seconds ago at
  // rate 1 has 2 rounds behind it and stands at 1 second; with a repeat of 2 it would be over.
  const float elapsed = options.start ? static_cast<float>(std::max(Now() - *options.start, 0.0)) * rate_ : 0;
  laps_ = static_cast<int>(elapsed / span);
  if (!entry->loop && laps_ >= std::max(entry->repeat, 1)) co_return End(*handle, false);
  held_ = false;
  mix_->gesture = {piece, mix_->gesture.number + 1, piece->start + std::fmod(elapsed, span), options.upperBody};
  handle->playing_ = true;
  FaceExpression::GoWith(node(), handle->id);
}

void CharacterMotion::StandWithFace() { FaceExpression::GoWith(node(), QueltAnimations::Bare(bases_[Standing])); }

void CharacterMotion::End(MotionHandle& handle, bool completed) {
  // A handle finishes once, so stopping it again changes nothing.
  if (handle.finished_.task().Done()) return;
  if (*current_ == &handle) {
    current_ = nullptr;
    mix_->gesture.piece = nullptr;
    StandWithFace();
  }
  handle.playing_ = false;
  // Comes last, so that whoever waits for the handle finds this gesture put away and can play the
  // next one.
  handle.finished_.Complete(completed);
}

void CharacterMotion::StopGesture() {
  // The local copy keeps the handle alive while End empties `current_`.
  if (const Own<MotionHandle> handle = *current_) End(*handle, false);
}

bool CharacterMotion::IsPlaying(std::string_view motion) const {
  return Plays() && (*current_)->id == QueltAnimations::Bare(motion);
}

float CharacterMotion::GesturePlayed() const {
  if (!Plays()) return -1;
  const MotionPiece& piece = *mix_->gesture.piece;
  // Two full rounds of 2 seconds and half a second of the third give 4.5, in the motion's own
  // time, not the clock's.
  return std::max(mix_->gesture.time - piece.start, 0.0f) +
         std::max(piece.end - piece.start, 0.01f) * static_cast<float>(laps_);
}

void CharacterMotion::Seek(float time) {
  // Moves within the present round; the count of rounds stays.
  if (Plays()) mix_->gesture.time = std::clamp(time, mix_->gesture.piece->start, mix_->gesture.piece->end);
}

void CharacterMotion::OnFrame() {
  if (!Plays()) return;
  MotionMix::Playing& gesture = mix_->gesture;
  const MotionPiece& piece = *gesture.piece;
  // Holding stops the time but not the checks below, so a Seek close to the end of the last round
  // still finishes a held gesture.
  if (!held_) gesture.time += Clock::Delta() * rate_;
  // With a repeat of 3, rounds 0 and 1 go on and round 2 is the last. A repeat below 1 counts as
  // 1.
  const bool goesOn = piece.entry->loop || laps_ + 1 < std::max(piece.entry->repeat, 1);
  const Own<MotionHandle> handle = *current_;
  if (goesOn) {
    if (gesture.time < piece.end) return;
    ++laps_;
    // What ran past the end is carried into the next round, so a loop keeps its beat: 0.03 seconds
    // over begin it at 0.03.
    gesture.time = piece.start + std::fmod(gesture.time - piece.end, std::max(piece.end - piece.start, 0.01f));
  } else if ((piece.end - gesture.time) / std::max(rate_, 0.05f) <= FadeSeconds) {
    // The time left is divided by the rate: at rate 2 the gesture ends with half a second of
    // motion to go, which takes 0.25 seconds.
    End(*handle, true);  // the rest of it passes while it fades
  }
}

HumanPose CharacterMotion::Pose(const BodyMotion::Moment& now) {
  mix_->speed = std::max(speed, 0.0f);
  mix_->walkPace = walkPace;
  mix_->runPace = runPace;
  mix_->talking = talking;
  Footing object = now.object;
  if (onTheSpot) {
    // The distance adds up over the frames, because `object` is a fresh copy of the real place
    // each time. At 1.2 metres a second, half a second moves the copy 0.6 metres ahead, and the
    // node itself stays put.
    wentBy_ += mix_->speed * now.delta;
    object.place += Quaternion::Around(Up, object.heading) * Forward * wentBy_;
  }
  return mix_->Next(now.body, object, now.delta);
}

}  // namespace Quelt::Creator
