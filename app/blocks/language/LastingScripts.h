#pragma once
#include "base/AnyOf.h"
#include "base/Cancel.h"
#include "base/PerRun.h"
#include "base/Task.h"

class ExecutableContext;
class RunningScript;

// Scripts go on when their device leaves. The engine notes in the room where each waiting script stands. If its device
// goes, the one that decides continues it from there. A device that comes back stops what another one has taken over.
//
// Blocks say nothing for it: their wait counts as over when their device has gone. Only one that waits for something
// that goes on without its device names that:
//
//   LastingScripts::Register("film", &CutscenePlayer::UntilEnded);
//   const Own<RunningScript> script(ScriptEngine::Entering());  // before the first wait of the block
//   co_await LastingScripts::Until(script, run.Token, "film", film);
class LastingScripts {
 public:
  static constexpr std::string_view Key = "sw.";  // of the room, with a number
  // Of the room, with a page: the start whose scripts have begun. With one of its blocks that keep to the clock: how
  // far that has come.
  static constexpr std::string_view BegunKey = "sb.";
  // Waits for the thing of that id, on whichever device. `Cancelled` where nothing is to follow.
  using Wait = Task<> (*)(std::string id, Cancel cancel);
  static void Register(std::string kind, Wait wait);
  static Task<> Until(Own<RunningScript> script, Cancel cancel, std::string kind, std::string id);
  // For a block that waits for its turn before it does anything: another device begins it anew, after so many seconds.
  static Task<> BeforeBeginning(Own<RunningScript> script, float seconds, Task<> turn);

  // Something says that this device doesn't know yet which pages run in the room.
  static inline PerRun<AnyOf<>> Behind;
  static void ForgetAll();  // pages begin anew, and count their starts from one
  static void Boot();

  // ---- for the engine
  // Whether this device runs the scripts that begin with the page: one does, once for each start.
  static bool Begins(ExecutableContext& page);
  static void OnWait(RunningScript& script, float seconds);  // for a time, or for the next frame
  static void OnBlock(RunningScript& script);                // for a block, nobody knows how long
  static void OnEnd(RunningScript& script);
  // The script stands in the room, and another device may have taken it over: it waits until this one knows.
  static bool Holds(const RunningScript& script);
  static void Frame();
};
