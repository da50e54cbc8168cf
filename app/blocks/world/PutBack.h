#pragma once
#include "app/blocks/pages/PageManager.h"
#include "base/PerRun.h"

// Gives makers who stop a page the space back as they have made it: what its blocks have moved, changed, hidden or
// deleted. What other pages still use, and what somebody holds, stays as it is.
class PutBack {
 public:
  static void Stop(PageData& page);
  static inline PerRun<Event<Node&>> Ending;  // whatever else moves this thing for the page is to stop
};
