#pragma once
#include "app/activity/players/QueltPlayers.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

// A furnished room of learners: nobody there makes the space or hosts it.
struct LearnersTest : ElementsTest {
  LearnersTest() { PlainWorld::LetOnlyPlay(backend.service, ""); }
};

// The same, where the one who plays here makes the space.
struct AmongLearnersTest : ElementsTest {
  AmongLearnersTest() { PlainWorld::LetOnlyPlay(backend.service); }
  // From now on, this one is a learner as well.
  void OnlyPlay() {
    PlainWorld::LetOnlyPlay(backend.service, 42, "tester");
    ASSERT_TRUE(Until([] { return !Quelt::Creator::QueltPlayers::HostsHere(); }));
  }
};
