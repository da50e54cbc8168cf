#pragma once
#include "app/interface/panels/CreatorUI.h"

// Parts that the dialogs about approval and visibility share.
namespace ApprovalParts {

using Quelt::Creator::ColorRole;
using Quelt::Creator::CreatorUI;
using Quelt::Creator::TextRole;

void StatePill(Node& parent, std::string_view state, TextRole role = TextRole::Label);  // of a scene
void TintedPill(Node& parent, std::string_view words, ColorRole role, TextRole text = TextRole::Caption);
// Quotes somebody's words under a heading; a refusal has an edge in warning colours.
void Quote(Node& parent, std::string name, std::string_view titleKey, std::string_view words, bool refusal);

// The line at the foot of a dialog that says how it stands. Hidden while it has nothing to say.
Label& Status(Node& parent);
void Say(const Ref<Label>& status, std::string_view words, ColorRole role = ColorRole::TextMuted);

}  // namespace ApprovalParts
