#pragma once

// Finds what the moment is about, for `MeantInRoom`: the faces of those who speak, the thing whose prompt shows, and
// what a guide leads to.
class MeantInView {
 public:
  static void Boot();
};
