#pragma once
#include <string>
#include <string_view>

namespace Quelt::UI {

// What people read for the mode that a space runs in.
class QueltModeName {
 public:
  static std::string Describe(std::string_view mode);
};

}  // namespace Quelt::UI
