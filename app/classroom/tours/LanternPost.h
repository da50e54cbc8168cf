#pragma once

class Node;

namespace Quelt::Tutorial {

// The post on which newcomers put the lantern. Whoever stands beside it only lets go, or touches the post.
class LanternPost {
 public:
  static void Boot();
  static void HearTouch();  // in each frame of that step

 private:
  static bool PutOn(Node& thing);
};

}  // namespace Quelt::Tutorial
