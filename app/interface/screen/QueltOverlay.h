#pragma once
#include <string>

#include "engine/interface/canvas/Canvas.h"

namespace Quelt::UI {

// A canvas over the screen that outlives scenes, unless told otherwise, in the size people chose, ready for the
// pointer. The order says what lies above what: notices 29000, toasts 30000, tooltips and menus 30500, pickers 30600,
// prompts 30900, popups 31000.
Canvas& MakeOverlay(std::string name, int order, bool keep = true);

}  // namespace Quelt::UI
