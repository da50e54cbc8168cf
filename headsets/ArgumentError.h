#pragma once
#include <stdexcept>
#include <string>

namespace Quelt::HeadsetHub {

// Somebody handed in what can't be right, such as a package name with a quote in it. Raised before anything is done.
struct ArgumentError : std::invalid_argument {
  std::string name;  // of the argument
  ArgumentError(const std::string& message, std::string argument)
      : std::invalid_argument(message), name(std::move(argument)) {}
};

}  // namespace Quelt::HeadsetHub
