#pragma once
#include <string>

#include "base/Action.h"

class Box;
class Node;

namespace Quelt::Creator {

class MotionUpload;

// Choosing a motion, at the field that will hold it: one's own first, then those of others that the scene has, and
// those that come with the program. Somebody beside the list shows the one that is marked. Whoever misses one brings it
// from a file, and comes back to the list.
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
    std::string look = {};   // of who shows them, as avatars are named; none: the person here
    std::string begin = {};  // where the list opens: else at what is chosen
  };
  static void Open(Box& field, Setup setup);
  // A field that says which one is chosen, and opens the list.
  static Box& Field(Node& parent, Setup setup);
  static MotionUpload* Upload();  // the page with motions of a file, while it is open over the field
};

}  // namespace Quelt::Creator
