#pragma once
#include "app/blocks/language/ScriptEngine.h"

namespace Quelt::Creator {

// Scripts that wait until something is over which concerns several people: a film for everybody, the quiz of a team.
// The room remembers how they go on. If the program that runs one ends meanwhile, the device that decides goes on with
// it.
//
//   WaitingScripts::Register("film", &CutscenePlayer::UntilEnded, "present_cutscene");
//   const Own<RunningScript> script = ScriptEngine::Entering();  // before the first wait of the block
//   co_await WaitingScripts::Until(script, run, "film", film);
class WaitingScripts {
 public:
  static constexpr std::string_view Key = "sw.";  // of the room, with a number
  // Waits for the thing of that id, on whichever device. `Cancelled` where nothing is to follow.
  using Wait = Task<> (*)(std::string id, Cancel cancel);
  static void Register(std::string kind, Wait wait, std::string_view block);
  static Task<> Until(Own<RunningScript> script, ScriptRun run, std::string kind, std::string id);
  static void Boot();
};

}  // namespace Quelt::Creator
