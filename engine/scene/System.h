#pragma once
#include <string>
#include <string_view>

// What the operating system says of itself and of its user.
namespace System {
std::string Language();                // two lower-case letters: "en" where it doesn't say
bool OpenLink(std::string_view link);  // a page, in the system's browser; nothing but web addresses
}  // namespace System
