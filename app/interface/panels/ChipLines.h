#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Small buttons for what one narrows a list with, or chooses some of: in lines, as many beside one another as fit.
class ChipLines {
 public:
  enum class Use : uint8_t { Choosing, Filtering };
  ChipLines(Box& column, float width, Use use = Use::Choosing) : column_(column), width_(width), use_(use) {}
  // It is called "Chip_" and its id.
  QueltButton& Add(const std::string& id, std::string_view words, bool chosen, const Action<>& press,
                   std::optional<Color> dot = {});
  void NextLine() { line_ = nullptr; }

 private:
  Box& column_;
  float width_, used_ = 0;
  Use use_;
  Node* line_ = nullptr;
};

}  // namespace Quelt::Creator
