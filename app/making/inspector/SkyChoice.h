#pragma once
#include <string>

class RuntimeMadeObject;

namespace Quelt::Creator {

// Lets a picture or a film hang in the space, be around people, or be the sky. A scene has one sky: the device of
// whoever chooses another one takes the former away, and undo brings it back.
class SkyChoice {
 public:
  static void Show(RuntimeMadeObject& object, const std::string& mode);  // "flat", "sphere", "sky"
  static void HookUp();                                                  // also for a sky that was placed as one
};

}  // namespace Quelt::Creator
