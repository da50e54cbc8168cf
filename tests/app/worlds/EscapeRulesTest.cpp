/*
 * Plays the rules of the escape game as plain state and time, without a room or a screen. Each
 * deed goes through EscapeRules::Do, which says whether it was accepted; the passing of time is
 * applied separately by Due and SetLevel. The tests of the rules share a small game whose clock
 * moves only when told to. At the end a counter of hand swings is fed with computed positions.
 */
#include <gtest/gtest.h>

#include "app/worlds/escape/EscapeState.h"
#include "app/worlds/escape/SwingCounter.h"

namespace {

constexpr int64_t Second = EscapeRules::Seconds;

struct EscapeGame {
  EscapeRules rules{.crowWays = {79, 180, 310, 30}, .rightLevers = 0b101010};
  EscapeState game;
  int64_t now = 1000 * Second;

  bool Do(const char* what, int thing = 0, int place = 0) { return rules.Do(game, {what, thing, place}, now); }
  // Jumps in one step and then applies the level due at the new time, so what would have been due
  // in between isn't seen.
  void Wait(int64_t seconds) {
    now += seconds * Second;
    EscapeRules::SetLevel(game, EscapeRules::Due(game, now), now);
  }
  // Twelve turns each, whether or not so many are needed: a crow that looks at its sign no longer
  // moves, so the surplus does nothing.
  void TurnCrows() {
    for (int crow = 0; crow < EscapeState::Crows; ++crow) {
      for (int turn = 0; turn < 12; ++turn) Do("crow", crow);
    }
  }
  void Ring() {
    for (int shake = 0; shake < EscapeState::BellRings; ++shake) Do("shake");
  }
  void FillLamps() {
    // Jar 1 goes to the last lamp and the last jar to lamp 0. The test below pairs jar n with lamp
    // n - 1 instead, and both ways fill the row.
    for (int jar = 1; jar <= EscapeState::Lamps; ++jar) Do("oil", jar, EscapeState::Lamps - jar);
  }
};

}  // namespace

TEST(EscapeRules, AClassGetsOutAndTheNextOneToo) {
  EscapeGame all;
  const EscapeState untouched;
  for (int time = 0; time < 2; ++time) {
    EXPECT_FALSE(all.Do("sun"));
    ASSERT_TRUE(all.Do("start"));
    EXPECT_TRUE(all.Do("panels"));
    EXPECT_FALSE(all.Do("sun")) << "the snakes are still there";
    all.TurnCrows();
    EXPECT_EQ(all.game.crows, all.rules.crowWays) << "each stops where it looks at its sign";
    ASSERT_TRUE(all.Do("sun"));

    EXPECT_FALSE(all.Do("oil", 1, 0)) << "the bell hasn't rung";
    all.Ring();
    EXPECT_FALSE(all.Do("shake"));
    ASSERT_TRUE(all.Do("oil", 1, 0));
    EXPECT_FALSE(all.Do("oil", 1, 1)) << "the same jar";
    EXPECT_FALSE(all.Do("oil", 2, 0)) << "the same lamp";
    for (int jar = 2; jar <= EscapeState::Lamps; ++jar) ASSERT_TRUE(all.Do("oil", jar, jar - 1));
    EXPECT_EQ(all.game.Level(), Levels::level2);
    all.Wait(3);
    ASSERT_EQ(all.game.Level(), Levels::level3);

    EXPECT_FALSE(all.Do("out"));
    EXPECT_FALSE(all.Do("lever", 0));
    for (const int lever : {1, 5, 3}) ASSERT_TRUE(all.Do("lever", lever));
    ASSERT_TRUE(all.Do("out"));
    all.Wait(31);
    EXPECT_EQ(all.game.Level(), Levels::notStarted);
    EXPECT_EQ(all.game.previous, static_cast<int32_t>(Levels::level3));
    EXPECT_EQ(all.game.lamps, untouched.lamps);
    EXPECT_EQ(all.game.crows, untouched.crows);
    EXPECT_EQ(all.game.shakes + all.game.levers + all.game.crowsRight, 0);
  }
}

TEST(EscapeRules, OnlyTimeAndWinningEndALevelBeforeTheNext) {
  struct Case {
    const char* name;
    void (*play)(EscapeGame& game);
    int64_t wait;
    Levels then;
  };
  const auto toPool = [](EscapeGame& game) {
    game.Do("start");
    game.TurnCrows();
    game.Do("sun");
  };
  // `play` is a plain function pointer and takes only lambdas without captures; a static can be
  // used in them without one.
  static const auto pool = toPool;
  // The limits are met from both sides: 359 against 360 seconds, 419 against 420. Lamps filled at
  // 419 end the pool's clock, so 2 seconds later, at 421, it is still level 2, and after 3 seconds
  // it is level 3.
  for (const Case& one : {
           Case{"nobody turned a crow", [](EscapeGame& game) { game.Do("start"); }, 360, Levels::notStarted},
           {"a second before", [](EscapeGame& game) { game.Do("start"); }, 359, Levels::level1},
           {"started twice", [](EscapeGame& game) { pool(game), game.Do("start"); }, 1, Levels::level2},
           {"the pool has time of its own", [](EscapeGame& game) { pool(game); }, 419, Levels::level2},
           {"the pool was too slow", [](EscapeGame& game) { pool(game); }, 420, Levels::notStarted},
           {"the last lamp in the last second",
            [](EscapeGame& game) { pool(game), game.Ring(), game.Wait(419), game.FillLamps(); }, 2, Levels::level2},
           {"and then the bridge", [](EscapeGame& game) { pool(game), game.Ring(), game.Wait(419), game.FillLamps(); },
            3, Levels::level3},
           {"the stars have no clock",
            [](EscapeGame& game) { pool(game), game.Ring(), game.FillLamps(), game.Wait(3); }, 3600, Levels::level3},
       }) {
    EscapeGame game;
    one.play(game);
    game.Wait(one.wait);
    EXPECT_EQ(game.game.Level(), one.then) << one.name;
  }
}

TEST(EscapeRules, WhatSomebodysProgramMakesUpChangesNothing) {
  EscapeGame game;
  game.Do("start");
  game.TurnCrows();
  game.Do("sun");
  game.Ring();
  const std::string before = Record::Write(game.game);
  // The bell has rung in level 2, so oil would be accepted here; each deed has to fail for its own
  // number, name or level.
  for (const EscapeDeed& deed : {EscapeDeed{"crow", 4},
                                 {"crow", -1},
                                 {"oil", 0, 0},
                                 {"oil", 7, 0},
                                 {"oil", 1, 6},
                                 {"oil", 1, -1},
                                 {"lever", 1},
                                 {"out"},
                                 {"fly"},
                                 {""}})
    EXPECT_FALSE(game.rules.Do(game.game, deed, game.now)) << deed.what << deed.thing;
  EXPECT_EQ(Record::Write(game.game), before);
}

TEST(SwingCounter, CountsTheSameAtAnyFrameRate) {
  for (const int frames : {24, 60, 90, 144}) {  // a second
    for (const auto& [wide, swings] : {std::pair{0.4f, 12}, {0.1f, 0}}) {
      SwingCounter counter;
      counter.Begin({0, 1, 0});
      int counted = 0;
      // The cosine below repeats every half second, so 3 seconds hold 6 trips there and back,
      // which are 12 swings at 0.4 m. At 0.1 m the movement is too small to count.
      for (int frame = 1; frame <= 3 * frames; ++frame) {
        const float time = static_cast<float>(frame) / static_cast<float>(frames);
        counted += counter.Swings({wide * (1 - std::cos(4 * Pi * time)) / 2, 1, 0});  // there and back twice a second
      }
      EXPECT_EQ(counted, swings) << frames << " frames, " << wide << " m";
    }
  }
}
