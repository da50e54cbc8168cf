#pragma once
#include <span>
#include <string>
#include <string_view>

// What the prompt of a thing says that will happen: "Open the gate", "Watch the film", "Use: Rocket". What its script
// does counts before what it is, and that before its name.
class UseWords {
 public:
  // `kinds`: of its script's blocks, of the thing, or of what it is in the laboratory.
  static std::string Of(std::string_view name, std::span<const std::string_view> kinds);
};
