/*
 * Makes the sun a piece to carry and turns the stone door once the sun is in its hollow. OnFrame
 * only reports the arrival; sun and door move in Follow, when the shared state has reached level
 * 2, so devices agree on what is open.
 */
#include "app/worlds/escape/ObjectPositionManager.h"

#include "app/classroom/props/QueltSceneProp.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"
#include "engine/animation/Tween.h"

void ObjectPositionManager::OnCreate() {
  objectNeeded_ = CarriedPiece::Make(WorldPlan::Piece("sun"));
  objectNeeded_->Prop().pickUpKey = "interact.pickUp.sun";
  // Asked of the current state: all four bits of `crowsRight` have to be set, which is 15.
  objectNeeded_->mayTake = [] { return LevelManager::Instance->Game().AllCrows(); };
  objectToRotate_ = WorldPlan::Moved(WorldPlan::Piece("stone door"));
  hollow_ = WorldPlan::Place("zones", "sun's place").position;
  LevelManager::Instance->Looks.Listen(this, &ObjectPositionManager::Follow);
}

// The device of the person who carries it there says so, once each time they come near.
void ObjectPositionManager::OnFrame() {
  constexpr float Near = 0.75f;  // metres
  const bool there = objectNeeded_->HeldHere() && Distance(objectNeeded_->node().position(), hollow_) < Near;
  // `said_` keeps the deed from going out in each frame. Letting go or stepping away clears it, so
  // a new approach reports again.
  if (there && !std::exchange(said_, true)) LevelManager::Instance->Say("sun");
  if (!there) said_ = false;
}

void ObjectPositionManager::Follow(const EscapeState& game, bool atOnce) {
  constexpr float Slides = 0.8f, DelayBeforeRotation = 1, Turns = 1.5f;  // seconds
  const bool open = game.Level() >= Levels::level2;
  // Follow runs at any change of the state, but the sun is touched only when `open` changes or all
  // is to jump. The exchange stands first so that `placed_` is updated in either case.
  if (open != std::exchange(placed_, open) || atOnce) {
    const FurnishedSpace::Place place = WorldPlan::Place("sun in place");
    if (open) {
      Node& sun = objectNeeded_->node();
      // Fix puts the sun at its goal, so its position is kept beforehand and given back for the
      // slide to start from.
      const Vector3 from = sun.position();
      objectNeeded_->Fix(place.position, WorldPlan::Turn(place));
      if (!atOnce) {
        sun.SetPosition(from);
        Tween::MoveTo(sun, place.position, Slides);
      }
    } else {
      // A slide still running would carry the sun back to the hollow after the reset.
      Tween::StopAll(objectNeeded_->node());
      objectNeeded_->ResetObject();
    }
  }
  if (!open) return objectToRotate_->ResetObject();
  const FurnishedSpace::Place turned = WorldPlan::Place("door open");
  // The door waits 0.8 + 1 = 1.8 s for the sun to settle and is open after 3.3 s.
  objectToRotate_->GoTo(turned.position, WorldPlan::Turn(turned), atOnce ? 0 : Turns, Slides + DelayBeforeRotation);
}
