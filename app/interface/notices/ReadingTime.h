#pragma once

class Node;

namespace Quelt::UI {

// Seconds in which most people have read all words below a node.
double ReadingTime(const Node& card);

}  // namespace Quelt::UI
