#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// At the foot of a window that one only looks at. It confirms nothing, so it is neither ticked nor the main button.
inline QueltButton& CloseButton(Node& footer, const Action<>& close) {
  return CreatorUI::Button(footer, "common.close", ButtonVariant::Secondary, "", close);
}

}  // namespace Quelt::Creator
