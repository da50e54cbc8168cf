#pragma once
#include "app/activity/motions/QueltAnimations.h"
#include "content/motions/Gait.h"
#include "content/motions/Gesture.h"
#include "content/motions/Standing.h"

namespace Quelt::Creator {

// A motion that is ready to be played, with the settings of its entry. Times are those of the untrimmed motion.
struct MotionPiece {
  QueltAnimations::Entry entry;
  // One of these plays it.
  const Gesture* gesture = nullptr;
  const GaitStyle* gait = nullptr;
  std::shared_ptr<const MotionData> data;
  float length = 0, start = 0, end = 0;

  static Task<std::shared_ptr<const MotionPiece>> Load(QueltAnimations::Entry entry);  // none if it can't be had

  // For who stands: a body whose feet others may place.
  bool Stands() const { return gesture && !gesture->seated; }
  // Nobody else has a say in its legs.
  bool Whole() const { return data || gait || (gesture && gesture->seated); }
  // It shows each step as it is, in place of a walk that follows the ground: recorded, or a walk that was adjusted.
  bool HasOwnSteps() const { return data || (gait && (entry->mirror || start > 0 || end < length)); }
  bool Seated() const { return entry->seated; }
  Posing PosingAt(float time) const;  // of one that stands
  HumanPose At(float time, const Humanoid& body, bool onTheSpot) const;
  // The same for people who sit; nothing where there is none, and hands and head have to do.
  const Gesture* ForSeated() const { return gesture ? gesture->Seated() : nullptr; }
  float Around(float time) const;  // brings a time that goes on into the part that is played
  float Pace(float size) const;    // metres a second at which it goes over the floor; 0: nobody knows
};

}  // namespace Quelt::Creator
