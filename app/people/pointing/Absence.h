#pragma once
#include "app/people/pointing/Presence.h"
#include "engine/scene/Off.h"

// As long as it lives, a thing is away from its place: nobody sees it, uses it or bumps into it, and it doesn't fall.
// What its makers or scripts have set of it stays as it is, and is saved so. Parts that come later take another one.
class Absence {
 public:
  explicit Absence(Node& thing, bool mine = false);  // mine: only for the person here

 private:
  Presence::Limit limit_;
  std::vector<Off> off_;
};
