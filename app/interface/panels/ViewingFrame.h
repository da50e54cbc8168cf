#pragma once
#include <string_view>

#include "base/Action.h"

class Box;
class Label;
class Node;

namespace Quelt::Creator {

class CreatorModal;

// The frame of windows in which one reads or watches something: its name and the cross, a line, the thing itself, a
// line, and one bar with what one can do. It is light, as all that one sees while one plays.
struct ViewingFrame {
  static constexpr float Side = 20, HeadHeight = 56;  // names, buttons and pages begin so far within the card
  Box &card, &head;
  Label& title;
  // Over a canvas of its own. Its card still needs a size, and the thing and the bar come below its head.
  static ViewingFrame Build(Node& canvas, std::string_view name, const Action<>& close);
  static void On(CreatorModal& modal);  // for one that is made as a dialog
};

}  // namespace Quelt::Creator
