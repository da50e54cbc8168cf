#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A button with an icon on a plate of its own, as in the corners of a page of blocks and of maps. Fingers get a larger
// one.
QueltButton& ToolButton(Node& parent, std::string name, std::string_view icon, std::string_view tipKey,
                        const Action<>& press);

// A button that also names the key that does the same. Phones have no keys.
QueltButton& KeyButton(Node& parent, std::string_view textKey, std::string_view icon, std::string_view key,
                       const Action<>& press);

// Makes a button a row of a list: as wide as its page, with its words at the left, cut where it ends. They are shown as
// they are, whoever has typed them.
void LeftAligned(QueltButton& button, const std::string& words);

}  // namespace Quelt::Creator
