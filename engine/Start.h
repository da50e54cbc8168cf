#pragma once
#include "engine/scene/Program.h"

// Hooks up the parts of the engine, in the order in which they join the frame.
void StartEngine(Start& start);
