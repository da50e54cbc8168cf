#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// Buttons for the languages in which a creator writes words. They stand at the end of the row that names those words:
// `LanguageRow::Named(page, "gates.message", language_, {this, &X::Write})`.
class LanguageRow {
 public:
  using Codes = std::vector<std::string>;
  static Codes All();
  static void Named(Node& page, std::string_view labelKey, std::string_view chosen,
                    const Action<const std::string&>& choose, const Codes& codes = All());
  static void Add(Node& row, std::string_view chosen, const Action<const std::string&>& choose,
                  const Codes& codes = All());
};

}  // namespace Quelt::Creator
