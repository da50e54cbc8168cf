#pragma once
#include <span>
#include <string>
#include <string_view>

// What the prompt of a thing says that will happen: "Watch the film", "Open the gate", "Use: Rocket". Features say it
// of their blocks and things: `UseWords::Add("quiz_start", "use.quiz")`. Without that, the name of the thing tells.
class UseWords {
 public:
  // What opens a window or begins something counts before the name. What only moves things or people comes after it.
  enum Order : uint8_t { BeforeNames, AfterNames };
  static void Add(std::string_view kind, std::string_view words, Order order = BeforeNames);
  // `kinds`: of the blocks that it runs, and of the thing itself.
  static std::string Of(std::string_view name, std::span<const std::string_view> kinds);
};
