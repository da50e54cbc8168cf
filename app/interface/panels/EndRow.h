#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// What one does with all that a page is about, such as deleting it: quiet rows at its end, whose signs stand at the
// left edge.
QueltButton& EndRow(Node& page, std::string_view key, std::string_view icon, const Action<>& press,
                    std::string_view tip = {});

}  // namespace Quelt::Creator
