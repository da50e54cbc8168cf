#pragma once
#include <string>
#include <vector>

// Says which scripts of a page run, for the editor that lights them up. Those that somebody has started by a click or a
// touch run on that person's device: the devices tell whoever asks here.
class ScriptLights {
 public:
  static std::vector<std::string> Of(const std::string& page);  // the blocks at their heads; to be asked all the time
  static void Boot();
};
