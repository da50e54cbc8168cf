#pragma once
#include "app/activity/present/FilmReel.h"
#include "base/Object.h"
#include "base/Task.h"

namespace Quelt::Creator {

// Runs the characters and the music of a film in the space. One device does it for everybody.
class CutsceneRun {
 public:
  // `done`: what begins up to then was done already, perhaps by another device.
  explicit CutsceneRun(const CutsceneBlock& block, float done = -1) : reel_(block), done_(done) {}
  const CutsceneBlock& film() const { return reel_.film(); }

  bool Advance(float time);  // whether something was due
  float done() const { return done_; }
  // It is cut short. The space is left as after the whole film, without all that would have happened on the way: each
  // character only does its last walk, turn and pose, and music that would have ended does.
  void SkipToEnd();

 private:
  static Task<> Act(ActClip act);
  static Task<> ActInTurn(std::vector<ActClip> acts);
  FilmReel reel_;
  float done_;
};

}  // namespace Quelt::Creator
