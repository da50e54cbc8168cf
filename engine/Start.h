#pragma once
#include "engine/scene/Program.h"

// Hooks up the engine alone: the functions of its Start.cpp files, in the order of folders.txt. The build writes it.
void StartEngine(Start& start);
