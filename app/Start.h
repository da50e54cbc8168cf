#pragma once
#include "engine/scene/Program.h"

// The whole system: the engine, then each wing.
void StartQuelt(Start& start);
