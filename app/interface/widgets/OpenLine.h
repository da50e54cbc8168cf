#pragma once

class Node;

namespace Quelt::UI {

// The line at the foot of a button in a bar whose panel is open, or whose mode is on. Only the tool in one's hand has a
// ground of its own. Below tabs, it is as wide as their words.
struct OpenLine {
  static void Show(Node& button, bool shown, bool isTab = false);
};

}  // namespace Quelt::UI
