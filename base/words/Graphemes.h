#pragma once
#include <string_view>

namespace Text {

// How many characters people see: an accent or the parts of an emoji count with what they belong to.
size_t Graphemes(std::string_view text);

}  // namespace Text
