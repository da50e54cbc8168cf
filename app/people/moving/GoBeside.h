#pragma once
#include "engine/scene/Node.h"

// Takes who plays here to somebody: near them, where one can stand, and looking at them. Everybody sees it.
// False if they may not move, or aren't there yet.
bool GoBeside(const Node& person);
