#pragma once
#include "app/activity/motions/QueltAnimations.h"
#include "engine/animation/Humanoid.h"
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/Sprite.h"

namespace Quelt::Creator {

struct MotionPiece;

// Small pictures of motions: somebody in the moment that tells most.
class MotionPictures {
 public:
  static constexpr int Size = 128;  // pixels
  // With a look named as for avatars, or else of the default person. None if it can't be had.
  static Task<Own<Sprite>> Of(QueltAnimations::Entry entry, std::string look = "");
  // For a file; empty if it can't be had. At a time of the untrimmed motion, or else at the one that tells most.
  static Task<Pixels> Take(QueltAnimations::Entry entry, std::string look = "", std::optional<float> time = {});
  // When that is, in seconds of the motion.
  static float Telling(const MotionPiece& piece, const Humanoid& body);
};

}  // namespace Quelt::Creator
