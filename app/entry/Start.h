#pragma once
#include "engine/scene/Program.h"

// From the start screen into a room.
void StartEntry(Start& start);
