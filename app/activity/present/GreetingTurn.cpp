/*
 * Remembers for a greeted person which page greets them and until when. A block asks Needs, waits
 * in Come while another page holds the turn, and calls Keep once it knows how long its words take.
 */
#include "app/activity/present/GreetingTurn.h"

#include <map>

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/LastingScripts.h"
#include "app/blocks/language/ScriptAuthority.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/blocks/language/events/RoomPlayerEvents.h"
#include "base/PerRoom.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

struct Turn {
  std::string page;
  double until = 0;
};
PerRoom<std::map<int32_t, Turn>> turns;  // by who is greeted

std::string PageOf(const ScriptRun& run) { return run.Context ? run.Context->PageId() : std::string(); }

// Seconds for which another page still greets them.
double LeftOfAnothers(const ScriptRun& run) {
  constexpr double Pause = 1.5;  // seconds in which that page goes on with its next words
  const auto turn = turns->find(run.TriggerActor);
  // The page that holds the turn doesn't wait for itself.
  if (turn == turns->end() || turn->second.page == PageOf(run)) return 0;
  // If the turn ends at 20 and it is 18 now, 3.5 seconds are left; zero or less means the way is
  // free.
  return turn->second.until + Pause - Clock::RealTime();
}

// Looks again and again, because Keep may set a new end in the meantime.
Task<> Wait(ScriptRun run) {
  constexpr float BetweenLooks = 0.1f;  // seconds
  while (LeftOfAnothers(run) > 0) co_await RealSeconds(BetweenLooks, run.Token);
}

}  // namespace

bool GreetingTurn::Needs(const RunningScript* script, std::string_view audience, const ScriptRun& run) {
  return run.TriggerActor != 0 && RoomPlayerEvents::Greets(script) &&
         ScriptAuthority::ParseAudience(audience, Audience::Everyone).Kind == Audience::Kinds::TriggeringPlayer;
}

Task<> GreetingTurn::Come(Own<RunningScript> script, ScriptRun run) {
  const double left = LeftOfAnothers(run);
  if (left > 0) co_await LastingScripts::BeforeBeginning(std::move(script), static_cast<float>(left), Wait(run));
}

void GreetingTurn::Keep(const ScriptRun& run, float seconds) {
  // Replaces the old entry, so times don't add up.
  turns.Get()[run.TriggerActor] = {PageOf(run), Clock::RealTime() + seconds};
}

}  // namespace Quelt::Creator
