#pragma once

// Finds what the moment is about, for `MeantInRoom`: the faces of those who speak, the thing whose prompt shows, and
// what a guide leads to. What hides them, or the sign that one reads, fades away: see InTheWay.
class MeantInView {
 public:
  static void Boot();
};
