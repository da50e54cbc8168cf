#pragma once
#include <string>
#include <vector>

#include "base/data/Record.h"

// Says which scripts of a page run, for the editor that lights them up, and which have missed a message. Those that
// somebody has started by a click or a touch run on that person's device: the devices tell whoever asks here.
class ScriptLights {
 public:
  struct Heads {  // the blocks with which they begin
    std::vector<std::string> running, missed;
    FIELDS(running, missed)
    bool operator==(const Heads&) const = default;
    bool Any() const { return !running.empty() || !missed.empty(); }
  };
  static Heads Of(const std::string& page);  // to be asked all the time
  static void Boot();
};
