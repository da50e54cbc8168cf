#pragma once
#include <string>
#include <vector>

class RuntimeMadeObject;

namespace Quelt::Creator {

// Lets a picture or a film hang in the space, be around people, or be the sky. A scene has one sky: the device of
// whoever chooses another one takes the former away, and undo brings it back.
class SkyChoice {
 public:
  // "flat", "sphere" or "sky": that is the first of them alone.
  static void Show(std::vector<RuntimeMadeObject*> objects, const std::string& mode);
  static void TakeDown();  // the scene has its own again
  static void HookUp();    // also for a sky that was placed as one
};

}  // namespace Quelt::Creator
