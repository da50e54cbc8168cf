#pragma once
#include <string>

// What the operating system says of itself and of its user.
namespace System {
std::string Language();  // two lower-case letters: "en" where it doesn't say
}
