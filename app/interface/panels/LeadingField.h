#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/controls/TextField.h"

namespace Quelt::Creator {

// Gives a field larger letters: what a page is about stands out from its settings.
void LeadWith(TextField& field, UI::TextRole role);
// Puts a magnifying glass before its words.
void ShowItSearches(TextField& field);

}  // namespace Quelt::Creator
