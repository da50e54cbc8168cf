#pragma once
#include <string>

#include "base/Action.h"

class Box;
class Node;

namespace Quelt::Creator {

// Choosing a motion, at the field that will hold it: one's own first, then those that come with the program. Somebody
// beside the list shows the one that is marked.
//
//   MotionPicker::Field(row, {.category = "gestures", .chosen = line.gesture, .pick = {this, &X::SetGesture}});
class MotionPicker {
 public:
  struct Setup {
    std::string category;  // that comes first; one of QueltAnimations::Categories, or none
    std::string chosen;
    Action<const std::string&> pick;  // "anim:wave", or "lib:" and the id of a document; "" for none
    bool orNone = false;              // it may be left out
    bool goesOn = false;              // only those that have no end
    std::string noneKey = "motions.none";
    std::string look = {};  // of who shows them, as avatars are named; none: the person here
  };
  static void Open(Box& field, Setup setup);
  // A field that says which one is chosen, and opens the list.
  static Box& Field(Node& parent, Setup setup);
};

}  // namespace Quelt::Creator
