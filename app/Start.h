#pragma once
#include "engine/scene/Program.h"

// Hooks up the whole system: the functions of all Start.cpp files, in the order of folders.txt. The build writes it.
void StartQuelt(Start& start);
