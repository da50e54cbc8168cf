#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The name of what one fills in or chooses: beside it or above it, it looks the same. Above it, it stands near.
Label& FieldName(Node& parent, std::string_view key);

}  // namespace Quelt::Creator
