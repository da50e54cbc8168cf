#pragma once
#include <string>

// Finds edges in one panel that nearly meet: things below each other whose left or right edges differ by a few dots, as
// if somebody had missed. The same for how high the buttons and fields of a row are. A line each. What lies behind a
// veil is left out.
std::string NearEdges();
