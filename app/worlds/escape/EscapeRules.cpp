/*
 * Decides what a deed does to the escape game and when its levels end. Do returns true only if the
 * deed changed the state, so a repeated one, or one that comes too early, does nothing. Due works
 * out from the stored times which level is due but leaves the state alone; SetLevel makes the
 * change.
 */
#include "app/worlds/escape/EscapeState.h"

namespace {

bool TurnCrow(const EscapeRules& rules, EscapeState& game, size_t crow) {
  if (crow >= game.crows.size() || game.crowsRight & 1 << crow) return false;
  const int way = rules.crowWays[crow];
  // With a way of 100, a step of 45 and a tolerance of 5, say, the crow stops at 45 and 90, and
  // the third step is brought back from 135 to exactly 100.
  game.crows[crow] += EscapeRules::CrowStep;
  // It may have turned past its sign within this step.
  if (game.crows[crow] + EscapeRules::CrowTolerance < way) return true;
  game.crows[crow] = way;
  game.crowsRight |= 1 << crow;
  return true;
}

bool PourOil(EscapeState& game, int jar, size_t lamp, int64_t now) {
  // A jar serves one lamp only, and a filled lamp keeps its jar.
  if (!game.BellRang() || lamp >= game.lamps.size() || game.lamps[lamp] || jar < 1 || jar > EscapeState::Lamps ||
      std::ranges::count(game.lamps, jar) > 0)
    return false;
  game.lamps[lamp] = jar;
  if (std::ranges::count(game.lamps, 0) == 0) game.lampsFull = now;
  return true;
}

}  // namespace

bool EscapeRules::Do(EscapeState& game, const EscapeDeed& deed, int64_t now) const {
  const Levels level = game.Level();
  // Must precede the casts to size_t and the shift by thing below.
  if (deed.thing < 0 || deed.place < 0) return false;
  if (deed.what == "start") return level < Levels::level1 && SetLevel(game, Levels::level1, now);
  if (level < Levels::level1) return false;
  // Stores the time and yields true; a time of 0 stands for not yet.
  if (deed.what == "panels") return !game.panelsUp && (game.panelsUp = now, true);
  if (deed.what == "crow") return TurnCrow(*this, game, static_cast<size_t>(deed.thing));
  if (deed.what == "sun") return level == Levels::level1 && game.AllCrows() && SetLevel(game, Levels::level2, now);
  if (level < Levels::level2) return false;
  if (deed.what == "shake") return !game.BellRang() && ++game.shakes;
  if (deed.what == "oil") return PourOil(game, deed.thing, static_cast<size_t>(deed.place), now);
  if (level < Levels::level3) return false;
  if (deed.what == "lever") {
    if (!IsRight(deed.thing) || game.levers & 1 << deed.thing) return false;
    game.levers |= 1 << deed.thing;
    return true;
  }
  if (deed.what == "out") return game.levers == rightLevers && !game.outside && (game.outside = now, true);
  return false;
}

Levels EscapeRules::Due(const EscapeState& game, int64_t now) {
  const Levels level = game.Level();
  // Once the last lamp is filled in time, the clock can't end the game any more.
  if (game.lampsFull && level == Levels::level2) return now - game.lampsFull >= BridgeFalls ? Levels::level3 : level;
  const int64_t duration = Duration(level);
  // Once somebody is outside, only the time in the garden counts. Otherwise the level's duration
  // does, and 0, as for the third level, means no limit.
  const bool over = game.outside ? now - game.outside >= InGarden : duration && now - game.since >= duration;
  return over ? Levels::notStarted : level;
}

int64_t EscapeRules::Duration(Levels level) {
  return level == Levels::level1 ? Level1 : level == Levels::level2 ? Level2 : 0;
}

bool EscapeRules::SetLevel(EscapeState& game, Levels level, int64_t now) {
  // Levels only go forward, or back to the very start.
  if (level == game.Level() || (level < game.Level() && level != Levels::notStarted)) return false;
  // Read before the state is emptied, or a restart would lose the level it came from.
  const int32_t previous = game.level;
  if (level == Levels::notStarted) game = {};  // the next class finds everything as this one did
  game.level = static_cast<int32_t>(level);
  game.previous = previous;
  game.since = now;
  return true;
}
