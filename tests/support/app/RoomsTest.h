#pragma once
#include <gtest/gtest.h>

#include "app/Start.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

// The program with a service of its own and somebody signed in. "HomeScene" has what joins rooms, "GeneralScene" what
// keeps people in them.
struct RoomsTest : testing::Test {
  struct Backend {
    Backend();
    ServiceProcess service;
  } backend;
  Stage stage{StartQuelt};
  Guests others;

  RoomsTest();
  bool Until(const std::function<bool()>& holds, double seconds = 30);
  // Until everybody in a room has heard all that was said, and what others said to that.
  void CatchUp();
  void SignIn(const std::string& name);
  Guest& Meet(const std::string& name, const std::string& key = "scene:42");
  // The same, and waits until they are in, and known to us if we are in that room too.
  Guest& Come(const std::string& name, const std::string& key = "scene:42");
  void Enter();
  size_t People();
};
