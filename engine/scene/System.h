#pragma once
#include <string>
#include <string_view>

// Facts from the operating system about itself and its user.
namespace System {
std::string Language();                // two lower-case letters: "en" where it doesn't say
bool OpenLink(std::string_view link);  // a page, in the system's browser; nothing but web addresses
}  // namespace System
