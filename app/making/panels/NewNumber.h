#pragma once
#include "app/interface/kit/QueltLoc.h"

namespace Quelt::Creator {

// The number in the name of a new thing, such as "Zone 4". No other has that name, also after some were deleted.
//
//   block.name = NewName("zones.defaultName", QueltZone::Present(), &QueltZone::Name);
template <class Things, class Name>
int NewNumber(std::string_view key, const Things& others, Name nameOf,
              std::string_view language = UI::QueltLoc::Language()) {
  int number = static_cast<int>(std::ranges::size(others)) + 1;
  const auto hasIt = [&](const auto& one) {
    return std::invoke(nameOf, one) == UI::QueltLoc::GetIn(language, key, {number});
  };
  while (std::ranges::any_of(others, hasIt)) ++number;
  return number;
}

template <class Things, class Name>
std::string NewName(std::string_view key, const Things& others, Name nameOf,
                    std::string_view language = UI::QueltLoc::Language()) {
  return UI::QueltLoc::GetIn(language, key, {NewNumber(key, others, nameOf, language)});
}

}  // namespace Quelt::Creator
