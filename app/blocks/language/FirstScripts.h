#pragma once
#include "base/PerRun.h"

// Scripts that begin with their page wait while somebody holds them: pages that are started together all listen before
// the first script sends them something. `ExecutableContext::BeginScripts` lets them go on.
class FirstScripts {
 public:
  FirstScripts() { ++held_.Get(); }
  FirstScripts(const FirstScripts&) = delete;
  ~FirstScripts() { --held_.Get(); }
  static bool AreHeld() { return held_.Get() > 0; }

 private:
  static inline PerRun<int> held_{0};
};
