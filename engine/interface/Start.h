#pragma once
#include "engine/scene/Program.h"

// Canvases, their layout and what the pointer and the keys do to them.
void StartCanvases(Start& start);
