#pragma once
#include <string>

// Finds what a layout has no room for: words and plates that stick out of the row or column they stand in, and words
// that are higher than their place. A line each. Lists that scroll, and what was placed by hand, are left out.
std::string OutOfPlace();
