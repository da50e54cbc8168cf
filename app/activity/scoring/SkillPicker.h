#pragma once
#include <string>
#include <string_view>

#include "base/Action.h"

class Node;

namespace Quelt::Creator {

// A row in which a creator ties a question or a reply to one of the scene's skills. Where there are none, it isn't
// there.
struct SkillPicker {
  // `set` gets the skill's id; empty: none.
  static void Row(Node& parent, std::string_view labelKey, std::string_view tipKey, float labelWidth,
                  std::string_view chosen, const Action<const std::string&>& set);
};

}  // namespace Quelt::Creator
