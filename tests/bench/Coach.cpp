// What the card of a tour costs while one reads it.
#include "app/Start.h"
#include "app/classroom/tours/QueltCoach.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/CreatorUI.h"
#include "tests/bench/Furnished.h"

// Show gets a pointer to the button's box, so the button is made first, on a canvas of its own.
// The card goes up only in the function handed to CalmFrame, which gives the result.
MEASURE("coach.frame", "ms") {
  Stage stage{StartQuelt};
  Canvas& canvas = Quelt::Creator::CreatorUI::Canvas("Below", 2500);
  Box& target = *Quelt::UI::QueltUIFactory::Button(canvas, "Target", "common.next").node().Get<Box>();
  return CalmFrame(stage, [&] {
    Quelt::Tutorial::QueltCoach::Instance().Show({.lineId = "tut_home_13_settings", .showSkipStep = true}, {&target},
                                                 true, true);
  });
}
