#pragma once
#include "base/AnyOf.h"
#include "base/Math.h"
#include "base/PerRun.h"

// Whether the person who plays here may go from one place to another, and who wants to know before they are put
// somewhere else.
class Passage {
 public:
  // Whether something keeps people from going straight from one place to another, from feet to feet. Closed doors and
  // closed zones answer here: `Passage::Barred->Add(&Gates::Between);`
  static inline PerRun<AnyOf<Vector3, Vector3>> Barred;
  static bool MayGo(Vector3 from, Vector3 to) { return !(*Barred)(from, to); }

  // The person is about to be put somewhere else at once. Who sits gets up first.
  static inline PerRun<Event<>> BeforeMove;
};
