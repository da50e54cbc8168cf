#pragma once
#include <set>
#include <string>
#include <string_view>

// The names of uploaded files in a text: of each link ".../files/NAME/chair.glb" the 32 digits of NAME. The text may be
// packed.
std::set<std::string> FileNamesIn(std::string_view text);
