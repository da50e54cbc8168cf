#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Lines at the foot of a panel that lead to another tool, or to the editor of scripts.
class CreatorLinks {
 public:
  static Box& Row(Node& parent, std::string_view hintKey, std::string_view linkKey, const Action<>& go,
                  std::string_view icon = "arrow_forward");
  static Box& ToTool(Node& parent, std::string_view hintKey, std::string toolId);
  // The same without a sentence, for a row that has nothing to choose from yet. The dialog that it stands in gives way.
  static QueltButton& Tool(Node& row, std::string toolId);
  static Box& ToFlow(Node& parent, std::string_view hintKey);
  static void Flow();
};

}  // namespace Quelt::Creator
