#pragma once
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

// For the names of things that always have one: an emptied field says again the one that it keeps.
template <std::invocable F>
void KeepsName(TextField& field, F kept) {
  field.ended.Listen(Action<const std::string&>(&field, [&field, kept](const std::string& typed) {
    if (Text::IsBlank(typed)) field.SetQuietly(kept());
  }));
}

}  // namespace Quelt::Creator
