#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The name of what one fills in or chooses: beside it or above it, it looks the same.
inline Label& FieldName(Node& parent, std::string_view key) {
  return CreatorUI::Label(parent, key, TextRole::BodySmall);
}

}  // namespace Quelt::Creator
