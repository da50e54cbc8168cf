#pragma once
#include <string>

// Whether the words on blocks, which are no labels, are smaller than this share of the screen's height: a line that
// says so, or none.
std::string SmallBlocks(float least);
