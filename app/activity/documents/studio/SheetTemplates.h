#pragma once
#include "app/activity/documents/DocDef.h"

namespace Quelt::Creator {

// The templates for new sheets.
class SheetTemplates {
 public:
  static constexpr std::array<std::string_view, 5> All{"fact", "procedure", "faq", "contact", "blank"};
  static std::string_view Icon(std::string_view id);
  static void Apply(DocDef& sheet, const std::string& id, std::string_view title);  // in place of all that it has
  // A new block of a type, with words that say what belongs there.
  static SheetBlock NewBlock(const DocDef& sheet, std::string_view type);
  static std::string_view IconOf(std::string_view type);
};

}  // namespace Quelt::Creator
