#pragma once
#include <string>

// The system's clipboard; without a window, one of the program's own.
namespace Clipboard {

// False, with the reason, if the system refuses the text.
bool Write(const std::string& text, std::string* reason = nullptr);
std::string Read();

}  // namespace Clipboard
