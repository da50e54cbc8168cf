#pragma once

class Box;
class Node;

// Where panels stand at the right of the screen while a space is edited: from below the top bar to above the bar of
// tools, or as far as their list needs. Phones show them larger, and from top to bottom.
class RightEdge {
 public:
  static constexpr float Side = 22, Top = 100, AboveTools = 12;
  static void Place(Box& card, float width, const Node& list);
  static bool HoldsOne();  // there is no room for a second panel beside it
  static float Taken();    // how much of the screen's right stands under the panel there; 0 while there is none
};
