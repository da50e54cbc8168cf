#pragma once
#include "engine/interface/canvas/Visual.h"

// The visible part of a visual, in units of its box: for a label the words alone, however large its box.
Rect VisualArea(const Visual& visual);
