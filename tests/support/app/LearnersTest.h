#pragma once
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

// A furnished room of learners: nobody there makes the space or hosts it.
struct LearnersTest : ElementsTest {
  LearnersTest() { PlainWorld::LetOnlyPlay(backend.service, ""); }
};

// The same, where the one who plays here makes the space.
struct AmongLearnersTest : ElementsTest {
  AmongLearnersTest() { PlainWorld::LetOnlyPlay(backend.service); }
};
