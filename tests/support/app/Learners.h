#pragma once
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

// People who come into the room where a visitor is. They have no program of their own.
class Learners {
 public:
  explicit Learners(Visitor& visitor) : visitor_(visitor) {}
  bool Come(int count, const std::string& name = "Learner");
  void Appear(Vector3 at);  // each with a body of their own look, one beside the other
  bool Until(const std::function<bool()>& holds, double seconds = 60);  // while they are heard
  Guests guests;

 private:
  Visitor& visitor_;
};
