#include "app/activity/present/GreetingTurn.h"

#include <map>

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/ScriptAuthority.h"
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

}  // namespace

bool GreetingTurn::Needs(const RunningScript* script, std::string_view audience, const ScriptRun& run) {
  return run.TriggerActor != 0 && RoomPlayerEvents::Greets(script) &&
         ScriptAuthority::ParseAudience(audience, Audience::Everyone).Kind == Audience::Kinds::TriggeringPlayer;
}

Task<> GreetingTurn::Come(ScriptRun run) {
  constexpr double Pause = 1.5;         // seconds in which that page goes on with its next words
  constexpr float BetweenLooks = 0.1f;  // seconds
  const auto isAnothers = [&] {
    const auto turn = turns->find(run.TriggerActor);
    return turn != turns->end() && turn->second.page != PageOf(run) && Clock::RealTime() < turn->second.until + Pause;
  };
  while (isAnothers()) co_await RealSeconds(BetweenLooks, run.Token);
}

void GreetingTurn::Keep(const ScriptRun& run, float seconds) {
  turns.Get()[run.TriggerActor] = {PageOf(run), Clock::RealTime() + seconds};
}

}  // namespace Quelt::Creator
