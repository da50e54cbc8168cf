#pragma once
#include <string_view>

namespace Quelt::UI {

// Takes the notice with these words away: what it said is over, or shown elsewhere.
void DismissToast(std::string_view message);

}  // namespace Quelt::UI
