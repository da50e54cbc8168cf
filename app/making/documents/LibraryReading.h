#pragma once
#include "app/making/documents/LibraryStore.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

// For windows that offer what a library has. Ends also while nobody answers, with false: such a window would come up by
// itself once there is a line again.
inline Task<bool> IsRead(LibraryStore* library) {
  const Task<> reading = library->LoadHere();
  while (!reading.Done() && !library->MineFailing()) co_await NextFrame();
  co_return reading.Done();
}

}  // namespace Quelt::Creator
