#pragma once
#include "engine/interface/canvas/Visual.h"

// What can be seen of it, in units of its box: of words, the words, however much room they have.
Rect VisualArea(const Visual& visual);
