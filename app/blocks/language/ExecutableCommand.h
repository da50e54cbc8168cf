#pragma once
#include "app/blocks/language/ScriptRun.h"
#include "base/Task.h"

// A block that is more than a step of the engine. Most are plain functions (BlockCommandRegistry.h).
class ExecutableCommand : public Object {
 public:
  virtual bool IsTrigger() const { return false; }
  // Does the block's work. The script goes on when the task has ended, in the same frame; an empty one is done.
  // `Cancelled` ends this run of the script, and so does any other exception, which is logged.
  virtual Task<> OnEnterAsync(ScriptRun run) = 0;
};
