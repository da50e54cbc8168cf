#include "engine/animation/Start.h"

#include "engine/animation/Animator.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/animation/Tween.h"
#include "engine/scene/Loop.h"

void StartAnimation(Start& start) {
  start.Reset([] {
    Loop::Now().animate.Listen(Action<>(&Tween::AdvanceAll));
    Loop::Now().animate.Listen(Action<>(&ClipPlayer::AdvanceAll));
    Loop::Now().animate.Listen(Action<>(&Animator::AdvanceAll));
  });
}
