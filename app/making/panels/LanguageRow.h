#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Buttons for the languages in which a creator writes words: `LanguageRow::Add(head, language_, {this, &X::Write})`.
class LanguageRow {
 public:
  static void Add(Node& row, std::string_view chosen, const Action<const std::string&>& choose);
};

}  // namespace Quelt::Creator
