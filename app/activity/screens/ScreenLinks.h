#pragma once
#include <string>

namespace Quelt::Creator {

// Anybody's program may say what screens show. What they fetch for that are files of the service and whatever the
// makers of the scene name themselves: nobody is sent to other places of the web.
class ScreenLinks {
 public:
  static bool MayFetch(const std::string& link);
};

}  // namespace Quelt::Creator
