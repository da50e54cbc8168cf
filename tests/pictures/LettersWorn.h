#pragma once
#include <string>

// Words that hang before who wears a headset and are too small to read with ease, a line each with how many degrees
// high their lines are.
std::string SmallForWearers();
