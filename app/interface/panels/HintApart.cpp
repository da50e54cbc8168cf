/*
 * Makes an ordinary hint and then turns its `BelongsTo`, which `CreatorUI::Hint` must have added,
 * to the side below.
 */
#include "app/interface/panels/HintApart.h"

#include "engine/interface/canvas/BelongsTo.h"

namespace Quelt::Creator {

Label& HintApart(Node& parent, std::string_view key, const QueltLoc::Arguments& arguments) {
  Label& hint = CreatorUI::Hint(parent, key, arguments);
  hint.node().Get<BelongsTo>()->side = BelongsTo::Below;
  return hint;
}

}  // namespace Quelt::Creator
