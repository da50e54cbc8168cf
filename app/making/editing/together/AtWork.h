#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

class Node;

// Whether the person here is at work on a thing in a window of its own. Others who look at it meanwhile don't take it.
// `AtWork::windows->Add(this, &TaskWindow::IsOpenFor);`
struct AtWork {
  static inline PerRun<AnyOf<const Node&>> windows;
};
