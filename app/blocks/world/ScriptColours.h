#pragma once
#include <optional>
#include <string_view>

#include "base/Math.h"

// The colours that scripts name: "Red", "#22D3EE".
struct ScriptColours {
  static std::optional<Color> Of(std::string_view name);  // none: it is no colour
};
