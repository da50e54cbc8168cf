#pragma once
#include "engine/interface/canvas/Visual.h"

// The visible part of a visual, in units of its box: for a label the words alone, however large its box.
Rect VisualArea(const Visual& visual);
// An area of a node in pixels of the screen; and the part of it that lists and frames around it leave.
Rect PixelArea(const Node& node, const Rect& area);
Rect SeenArea(const Node& node, const Rect& area);
