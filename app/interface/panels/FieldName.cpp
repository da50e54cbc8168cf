/*
 * Makes a small label for a field and marks it as belonging to what stands below.
 */
#include "app/interface/panels/FieldName.h"

#include "engine/interface/canvas/BelongsTo.h"

namespace Quelt::Creator {

Label& FieldName(Node& parent, std::string_view key) {
  Label& label = CreatorUI::Label(parent, key, TextRole::BodySmall);
  label.node().Add<BelongsTo>().side = BelongsTo::Below;
  return label;
}

}  // namespace Quelt::Creator
