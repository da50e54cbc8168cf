#pragma once
#include "app/activity/motions/MotionMix.h"
#include "engine/animation/BodyMotion.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

class CharacterMotion;

// One time that a motion is played on a body.
class MotionHandle final : public Object {
 public:
  std::string id;  // without "anim:"
  bool Playing() const { return playing_; }
  const Task<bool>& Finished() const { return finished_.task(); }  // false: stopped, replaced, or never begun
  void Stop();

 private:
  friend class CharacterMotion;
  Ref<CharacterMotion> owner_;
  bool playing_ = false;
  TaskSource<bool> finished_;
};

// Moves the body of a character. It stands, walks as fast as it is carried over the ground, talks, and plays one motion
// at a time over that.
//
//   CharacterMotion& motion = CharacterMotion::Of(body);
//   motion.SetBase(CharacterMotion::Standing, "anim:arms_crossed");
//   motion.speed = 1.2f;                                          // in each frame
//   motion.Play("anim:wave", {.start = CharacterMotion::Now()});
class CharacterMotion final : public Component {
 public:
  enum Slot { Standing, Walking, Running, Talking };
  struct Options {
    bool upperBody = false;            // arms and head alone
    std::optional<double> start = {};  // of the room's clock: it has begun elsewhere
    float speed = 1;
  };
  static CharacterMotion& Of(Node& body) { return body.Need<CharacterMotion>(); }
  static double Now();  // the clock that the room shares

  float speed = 0;  // over the ground, in metres a second
  float walkPace = 1.35f, runPace = 3;
  bool talking = false;
  bool onTheSpot = false;  // on a stage the ground moves, not the body

  void SetBase(Slot slot, const std::string& motion);
  Own<MotionHandle> Play(const std::string& motion, Options options);
  Own<MotionHandle> Play(QueltAnimations::Entry entry, Options options);
  void StopGesture();
  bool IsPlaying(std::string_view motion) const;

  // The time of the gesture that plays, in its own seconds; below 0 if none does.
  float GestureTime() const { return Plays() ? mix_->gesture.time : -1; }
  float GesturePlayed() const;  // over all rounds
  void Hold(bool held) { held_ = held; }
  void Seek(float time);

  void OnCreate() override;
  void OnFrame() override;
  void OnDestroy() override { StopGesture(); }
  HumanPose Pose(const BodyMotion::Moment& now);  // for the animator

 private:
  friend class MotionHandle;
  Task<> Load(Slot slot, std::string motion);
  Task<> Begin(Own<MotionHandle> handle, std::string motion, QueltAnimations::Entry entry, Options options);
  void End(MotionHandle& handle, bool completed);
  void StandWithFace();  // as no gesture brings another one
  bool Plays() const { return *current_ && (*current_)->playing_; }

  std::array<std::string, 4> bases_;
  Live<MotionMix> mix_;
  Live<Own<MotionHandle>> current_;
  float rate_ = 1, wentBy_ = 0;  // metres of ground
  int laps_ = 0;
  bool held_ = false;
};

}  // namespace Quelt::Creator
