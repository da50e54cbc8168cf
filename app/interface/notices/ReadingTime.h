#pragma once

#include <string_view>

class Node;

namespace Quelt::UI {

// Seconds in which most people have read some words, or all of those below a node.
double ReadingTime(std::string_view words);
double ReadingTime(const Node& card);

}  // namespace Quelt::UI
