#pragma once
#include <string>

// Whether the words on blocks, which are no labels, are too small on this phone or tablet: a line that says so, or
// none.
std::string SmallBlocks();
