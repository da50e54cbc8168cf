#pragma once
#include <string>
#include <vector>

#include "base/Math.h"

class Label;

// Words that can be read on the screen, and where.
struct ReadWords {
  const Label* label;
  Rect area;
  bool isOurs = true;  // said by the program. What people wrote, and the names of things, may be alike.
};

// Finds what a screen says more than once: a text three times, or twice close to each other, or a sentence beside
// another one with nearly the same words. What the rows of a list have in common is no fault. A line each.
std::string SaidAgain(const std::vector<ReadWords>& all);
