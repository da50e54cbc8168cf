#pragma once
#include "engine/animation/AnimatorPlan.h"

// The plans that people are moved by.
namespace BodyPlans {

// The plan of a player. Floats "MoveSpeed" and "MotionSpeed"; bools "IsGrounded", "FreeFall", "JumpTrigger" and
// "isWaving", a raised hand; int "Status": what else the body does.
const Own<AnimatorPlan>& Player();
enum Status {
  OnFeet = 0,
  Wave,
  Clap,
  ThumbsUp,
  Greet,
  Point,
  NodYes,
  ShakeNo,
  Think,  // 1 to 8: reactions
  ClassroomChair = 9,
  SitDown = 10,
  StandUp = 11,
  SeatHeld = 12,
  Cheer = 13  // a reaction, too
};

// The plan of a character that talks: "Status" 1, even for one frame, starts the gesture whose number "Anim" holds, 0
// to 10.
const Own<AnimatorPlan>& Talker();

// The plan of the chat-bot: "Status" 0 stands, 1 talks with the gestures "Anim" 0 to 12, 2 walks.
const Own<AnimatorPlan>& ChatBot();

}  // namespace BodyPlans
