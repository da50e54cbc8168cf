#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A hint that isn't about what stands above it, but about the whole page or about what follows.
Label& HintApart(Node& parent, std::string_view key, const QueltLoc::Arguments& arguments = {});

}  // namespace Quelt::Creator
