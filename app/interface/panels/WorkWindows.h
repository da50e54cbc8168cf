#pragma once

namespace Quelt::Creator {

// The windows in which people work rather than play.
struct WorkWindows {
  // Seconds since one was open: 0 while one is, and in the moment in which it closes, when it may still write what it
  // was told last.
  static double SinceOpen();
};

}  // namespace Quelt::Creator
