#pragma once
#include <string_view>
#include <vector>

namespace Quelt::Creator {

// Reads one number with its sign out of what people type: "3,5 cm", "−4", ".5", "1 000", "2e3". Some can be read in two
// ways: "1,000" is a thousand or one. The way of the language comes first. None: it isn't one number.
std::vector<double> ReadTypedNumber(std::string_view text, std::string_view language = "en");

}  // namespace Quelt::Creator
