#pragma once
#include <algorithm>
#include <cstdint>
#include <span>

#include "base/data/Record.h"

// The levels of the escape game, in the order in which they are played.
enum class Levels : int32_t { notStarted, waitingRoom, level1, level2, level3 };

// All that a class has come to in the escape game. Times are milliseconds of the room's clock; 0: not yet.
struct EscapeState {
  static constexpr int Crows = 4, BellTurns = 8, BellMoves = 12, BellRings = 13, Lamps = 6;

  int32_t level = 0, previous = 0;
  int64_t since = 0;                                 // when the level began
  int64_t panelsUp = 0;                              // when somebody stepped on the painted sun
  std::vector<int> crows = std::vector<int>(Crows);  // degrees that each has been turned by, clockwise
  int32_t crowsRight = 0;                            // a bit for each that looks at its sign
  int32_t shakes = 0;                                // of the bell
  std::vector<int> lamps = std::vector<int>(Lamps);  // the number of the jar in each, from 1; 0: none
  int64_t lampsFull = 0;
  int32_t levers = 0;   // a bit for each that is pulled and stays so
  int64_t outside = 0;  // when the first one walked out

  Levels Level() const { return static_cast<Levels>(level); }
  bool AllCrows() const { return crowsRight == (1 << Crows) - 1; }
  bool BellRang() const { return shakes >= BellRings; }
  void Bound() {
    level = std::clamp(level, 0, static_cast<int32_t>(Levels::level3));
    crows.resize(Crows);
    lamps.resize(Lamps);
  }
  FIELDS(level, previous, since, panelsUp, crows, crowsRight, shakes, lamps, lampsFull, levers, outside)
};

// What somebody has just done, as their device says it.
struct EscapeDeed {
  std::string what;  // start, panels, crow, sun, shake, oil, lever, out
  int32_t thing = 0, place = 0;
  FIELDS(what, thing, place)
};

// What everybody hears when the level changes.
struct LevelChange {
  int32_t level = 0, previousLevel = 0;
  FIELDS(level, previousLevel)
};

// The rules of the escape game: what a deed changes, and what time does by itself.
struct EscapeRules {
  static constexpr int64_t Seconds = 1000, Level1 = 360 * Seconds, Level2 = 420 * Seconds, BridgeFalls = 3 * Seconds,
                           InGarden = 30 * Seconds;
  static constexpr int CrowStep = 30, CrowTolerance = 10;  // degrees

  std::vector<int> crowWays = std::vector<int>(EscapeState::Crows);  // degrees until each looks at its sign
  int32_t rightLevers = 0;                                           // a bit for each that opens a bolt

  bool IsRight(int lever) const { return lever >= 0 && lever < 31 && rightLevers & 1 << lever; }
  // False: nothing came of it. It may be late, or somebody else was faster.
  bool Do(EscapeState& game, const EscapeDeed& deed, int64_t now) const;
  // The level to which the game goes on by itself now; mostly the one in which it is.
  static Levels Due(const EscapeState& game, int64_t now);
  static int64_t Duration(Levels level);  // 0: as long as they like
  // The game only goes on, or back to its start.
  static bool SetLevel(EscapeState& game, Levels level, int64_t now);
};
