#pragma once
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/PlainWorld.h"

// A furnished room of learners: nobody there makes the space or hosts it.
struct LearnersTest : ElementsTest {
  LearnersTest() { PlainWorld::LetOnlyPlay(backend.service, ""); }
};
