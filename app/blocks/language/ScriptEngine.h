#pragma once
#include "app/blocks/language/BlockProgram.h"
#include "app/blocks/language/ScriptRun.h"
#include "base/Task.h"
#include "base/data/Record.h"

// Where a script stands. A page has the same places on every device.
struct ScriptPlace {
  int32_t step = 0;
  std::vector<int32_t> left, done;  // how often its loops still run, and have run
  FIELDS(step, left, done)
  bool operator==(const ScriptPlace&) const = default;
};

// A script that runs: its place in the program, the loops it is in, and who caused it.
class RunningScript final : public Object {
 public:
  Task<> Ended();  // also when it was stopped
  ScriptPlace Place() const;
  bool IsOver() const { return !program_; }
  const ScriptRun& run() const { return run_; }

  // What the room knows of it; see LastingScripts.
  struct Noted {
    std::string number;  // empty: nothing
    bool heard = false;  // the room has said so
    bool queued = false;
    double toldAt = -1e9, tellsAt = 0;  // game time
    // What it waits for while it stands at this step.
    int32_t step = -1;
    double until = 0;  // by the room's clock
    std::string kind, id;
  } noted;

 private:
  friend class ScriptEngine;
  struct Loop {
    int64_t frame = 0;  // in which the pass began
    int32_t left = 0, done = 0;
  };
  Task<> GoOnAfter(Task<> work);
  Own<BlockProgram> program_;
  ScriptRun run_;
  int32_t place_ = 0;
  double due_ = 0;
  std::vector<Loop> loops_;
  Ref<Object> trigger_;
  Action<> ended_, again_;
  bool speaks_ = false;
  int64_t spoken_ = 0;  // the frame in which its last words were over
  std::optional<TaskSource<>> endedTask_;
};

// Runs all scripts of the program in one loop over their steps. A script runs until it waits: for the next frame, for a
// time, or for the task of a block.
class ScriptEngine {
 public:
  // Begins at a place of the program of the run's context, before it returns. Within a step of another script: right
  // after that step, before the other goes on. `trigger`: see PressAgain.
  static Own<RunningScript> Start(int32_t place, ScriptRun run, Ref<Object> trigger = {}, Action<> ended = {});
  // Goes on with one that another device has begun, from a place where it can wait, once that wait is over.
  static Own<RunningScript> GoOn(const ScriptPlace& place, ScriptRun run, RunningScript::Noted noted, Task<> wait);
  static bool CanStandAt(const BlockProgram& program, const ScriptPlace& place);
  static void End(RunningScript& script) { Finish(script); }
  static RunningScript* Entering();  // whose block begins now; none at all other times
  static void Frame();               // goes on with whoever waited for it
  static void DropCancelled();       // those that wait, and whose run was cancelled
  static float Read(BlockProgram& program, int32_t input);

  // How a block waits while a character speaks: the first thing that it waits for.
  static Task<> Speak(float seconds, Cancel cancel);
  // For who presses again while words of the script are spoken that this trigger began: it runs `again` when the script
  // is through, unless that has found something else than words to wait for. False: nobody speaks.
  static bool PressAgain(const Object& trigger, Action<> again);

  // Inputs that are read meanwhile mean by "I" whom this run is about.
  class Asking {
   public:
    explicit Asking(const ScriptRun& run);
    Asking(const Asking&) = delete;
    ~Asking();

   private:
    const ScriptRun* before_;
  };

 private:
  friend class RunningScript;
  enum class Pause { Over, Waits, Others };
  static Own<RunningScript> Make(int32_t place, ScriptRun run);
  static void Ready(Own<RunningScript> script);
  static void Finish(RunningScript& script);
  static Pause Go(RunningScript& script);
  static Pause Enter(RunningScript& script, ExecutableCommand& command);
  static Pause WaitFor(RunningScript& script, float seconds);
  static float Run(BlockProgram& program, const Step* at, RunningScript* script, Pause& pause);
};
