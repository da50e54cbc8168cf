#pragma once

namespace Quelt::Creator {

// A new thing that is made to be written on, such as a sign, comes with a screen for its words. Its panel opens where
// they are written.
class MadeForWords {
 public:
  static void Boot();
};

}  // namespace Quelt::Creator
