#pragma once
#include "base/Math.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"

class Node;
class RuntimeMadeObject;

namespace Quelt::Creator {

// For the names of things that always have one: an emptied field says again the one that it keeps.
template <std::invocable F>
void KeepsName(TextField& field, F kept) {
  field.ended.Listen(Action<const std::string&>(&field, [&field, kept](const std::string& typed) {
    if (Text::IsBlank(typed)) field.SetQuietly(kept());
  }));
}

// The first row of a page about something in the space: what it is, and its name.
void AddNameHead(Node& page, RuntimeMadeObject& object, std::string_view kindKey, Color colour,
                 std::string_view placeholderKey, const std::string& name);

}  // namespace Quelt::Creator
