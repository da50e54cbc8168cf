#pragma once
#include "base/Math.h"
#include "base/Text.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Component.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// For the names of things that always have one: an emptied field says again the one that it keeps.
template <std::invocable F>
void KeepsName(TextField& field, F kept) {
  field.ended.Listen(Action<const std::string&>(&field, [&field, kept](const std::string& typed) {
    if (Text::IsBlank(typed)) field.SetQuietly(kept());
  }));
}

// A row of a page that says what the chosen thing is, and its name. The object panel shows it as its heading, where the
// name would stand anyway.
class NameHead final : public Component {
 public:
  static Node& Add(Node& page, std::string_view kindKey, Color colour);  // the name field comes into it
};

// The same, for a name that is kept with the thing alone.
void AddNameHead(Node& page, RuntimeMadeObject& object, std::string_view kindKey, Color colour,
                 std::string_view placeholderKey, const std::string& name);

}  // namespace Quelt::Creator
