#pragma once
#include "app/blocks/language/ScriptRun.h"
#include "base/Task.h"

class RunningScript;

namespace Quelt::Creator {

// Several pages may greet whoever comes with films and words of their own. They do so one after the other.
class GreetingTurn {
 public:
  // Whether a block greets the person who has just come, and nobody else.
  static bool Needs(const RunningScript* script, std::string_view audience, const ScriptRun& run);
  static Task<> Come(Own<RunningScript> script, ScriptRun run);  // until no other page greets them
  static void Keep(const ScriptRun& run, float seconds);         // this page does, for so long
};

}  // namespace Quelt::Creator
