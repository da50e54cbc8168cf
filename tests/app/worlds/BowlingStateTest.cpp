/*
 * Checks how bowling throws become the marks of a frame, how limits are put on state that came
 * from elsewhere, and how a hand's throw is turned into the ball's speed.
 */
#include <gtest/gtest.h>

#include "app/worlds/museum/BowlingBall.h"
#include "app/worlds/museum/BowlingState.h"

TEST(BowlingState, MarksEachFrameAndStandsThePinsUpWhenItIsOver) {
  struct {
    // Pins down in total, not by the throw: {4, 7} marks 7 - 4 = 3 for the second, {5, 3} would be
    // negative and gives a dash, and 99 counts as all ten.
    std::vector<int> fallen;  // after each throw; 10 at the end: noticed before the ball lay still
    bool early;
    const char* mark;
  } const frames[] = {
      {{4, 7}, false, "4 3"}, {{0, 0}, false, "- -"}, {{6, 10}, false, "6 /"}, {{10}, false, "X"},
      {{10}, true, "X"},      {{8, 10}, true, "8 /"}, {{5, 3}, false, "5 -"},  // pins don't rise again by themselves
      {{99}, false, "X"}};
  BowlingState game;
  for (const auto& [fallen, early, mark] : frames) {
    const int32_t frame = game.frame;
    for (size_t i = 0; i < fallen.size(); ++i) {
      EXPECT_EQ(game.frame, frame);
      early&& i + 1 == fallen.size() ? game.AllDown() : game.ThrowOver(fallen[i]);
    }
    EXPECT_EQ(game.frame, frame + 1) << mark;
    EXPECT_EQ(game.marks.back(), mark);
    EXPECT_EQ(game.Down(), 0);
  }
  EXPECT_EQ(std::ssize(game.marks), BowlingState::Shown);
}

TEST(BowlingState, WhatAChangedProgramWroteStaysWithinItsLimits) {
  BowlingState game;
  game.throws = {-2000000000, 2000000000, 7};
  game.marks.assign(500, std::string(5000, 'X'));
  game.Bound();
  game.ThrowOver(4);
  EXPECT_EQ(game.marks.back(), "- 4");
  EXPECT_EQ(std::ssize(game.marks), BowlingState::Shown);
  EXPECT_LT(game.marks.front().size(), 10u);
}

TEST(BowlingBall, AHandThrowIsFasterAlongTheLaneAndNeverUpwards) {
  // x and z are multiplied by 2.5; an upward 2 becomes 0, a downward -1 is kept.
  EXPECT_EQ(BowlingBall::HandThrow({1, 2, 3}, 2.5f), (Vector3{2.5f, 0, 7.5f}));
  EXPECT_EQ(BowlingBall::HandThrow({1, -1, 0}, 2.5f), (Vector3{2.5f, -1, 0}));
}
