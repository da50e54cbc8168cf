#pragma once
#include "app/activity/motions/MotionPiece.h"
#include "content/motions/Walker.h"
#include "engine/animation/BodyPart.h"

namespace Quelt::Creator {

// Mixes all motions of a body into one pose: it stands, walks or sits, it talks, and a gesture lies over that. Whatever
// changes, it goes on from where it is, and feet keep their place.
class MotionMix {
 public:
  using Piece = std::shared_ptr<const MotionPiece>;
  enum Slot { Standing, Walking, Running, Talking };

  std::array<Piece, 4> bases;
  float speed = 0, walkPace = 1.35f, runPace = 3;  // metres a second
  bool talking = false;
  struct Playing {
    Piece piece;     // none: no gesture
    int number = 0;  // another for each time that one begins
    float time = 0;
    bool upperBody = false;
  } gesture;

  MotionMix();
  HumanPose Next(const Humanoid& body, const Footing& object, float delta);

 private:
  // Goes from what was shown to what is wanted now, whenever that comes from something else.
  template <class T>
  struct Passing {
    T last{}, left{};
    uintptr_t source = 0;
    float since = 0, lasts = 0;
    const T& To(uintptr_t from, T now, float seconds, float delta);
  };
  bool Still() const { return speed <= 0.05f; }
  bool Sits() const { return Still() && bases[Standing] && bases[Standing]->Whole() && bases[Standing]->Seated(); }
  bool GestureStands() const;
  const Gesture* GestureSits() const;
  const Posing& Stance(float delta);
  void Go(HumanPose& pose, const Humanoid& body, float size, float delta);
  void Settle(HumanPose& pose, const Humanoid& body, float delta);
  void Gesticulate(HumanPose& pose, const Humanoid& body, float delta);

  Walker walker_;
  Passing<Posing> stance_;
  Passing<HumanPose> settled_, over_;
  float time_ = 0, tempo_ = 1;  // nobody is in step with others
  bool mirrored_ = false;
  bool first_ = true, sat_ = false;
  float changing_ = -1;  // seconds into sitting down or standing up; below 0: neither
  float settledShare_ = 0, overShare_ = 0;
  BodyMask overMask_;
  struct Recorded {
    float share = 0, time = 0;
  } walks_, runs_;
};

}  // namespace Quelt::Creator
