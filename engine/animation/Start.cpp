/*
 * Makes the current loop's animate event advance tweens, clips and animators, listening in that
 * order, each time the reset callback runs.
 */
#include "engine/animation/Animator.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/animation/Tween.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Program.h"

void StartEngineAnimation(Start& start) {
  start.Reset([] {
    Loop::Now().animate.Listen(Action<>(&Tween::AdvanceAll));
    Loop::Now().animate.Listen(Action<>(&ClipPlayer::AdvanceAll));
    Loop::Now().animate.Listen(Action<>(&Animator::AdvanceAll));
  });
}
