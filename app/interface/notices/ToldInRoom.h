#pragma once
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::UI {

// Whether subtitles hang before the eyes of who wears a headset: notices keep clear of them.
inline PerRun<AnyOf<>> ToldInRoom;

}  // namespace Quelt::UI
