#pragma once
#include <string_view>

// Whether the program writes a log: always as long as it is developed; released, when the link it is started with asks
// for it.
class QueltLogPolicy {
 public:
  static constexpr std::string_view Flag = "logs=1";
#ifdef NDEBUG
  static constexpr bool Development = false;
#else
  static constexpr bool Development = true;
#endif
  static inline bool Verbose = true;
  static void Apply(std::string_view link, bool development = Development);
};
