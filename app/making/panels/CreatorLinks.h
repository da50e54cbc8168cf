#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Lines at the foot of a panel that lead to another tool, or to the editor of scripts.
class CreatorLinks {
 public:
  static Box& Row(Node& parent, std::string_view hintKey, std::string_view linkKey, const Action<>& go,
                  std::string_view icon = "arrow_forward");
  static Box& ToTool(Node& parent, std::string_view hintKey, std::string toolId);
  // For a row that has nothing to choose from yet: to the tool that makes what this list offers, if there is one. The
  // dialog that the row stands in gives way.
  static bool ToMaker(Node& row, std::string_view list);
  static Box& ToFlow(Node& parent, std::string_view hintKey);
  static void Flow();
};

}  // namespace Quelt::Creator
