#pragma once
#include <string>

// Finds what is too small for a finger, or so near to something else that one presses the wrong one. A line each.
std::string HardToPress();
