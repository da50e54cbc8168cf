#include "app/Start.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/activity/screens/ScreenLists.h"
#include "app/activity/screens/ScreenSurface.h"
#include "tests/bench/Furnished.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;

// A calm frame with 200 controls, 50 screens and 300 pictures, on which nothing is shown.
MEASURE("controls.frame", "ms") {
  Stage stage{StartQuelt};
  SomebodyWhoWalks(stage, {-20, 0, -20});
  const double took = CalmFrame(stage, [&] {
    for (int i = 0; i < 200; ++i)
      PutThing(stage, InRows(i, 14, 4),
               {{"control", {{"kind", "switch"}, {"states", {{{"name", "Off"}}, {{"name", "On"}}}}}}});
    for (int i = 0; i < 50; ++i) {
      const Json line{{"text", "Here: {1}"}, {"values", {"players"}}};
      PutThing(stage, InRows(i, 7, 6), {{"screen", {{"content", {{"lines", {line}}}}}}});
    }
    for (int i = 0; i < 300; ++i) PutThing(stage, InRows(i, 20, 3)).node().Add<QueltObjectScreen>();
  });
  return QueltControl::Present().size() == 200 && QueltObjectScreen::Present().size() == 350 ? took : 1e9;
}

// One number changes in 20 lists of 20 people.
MEASURE("screens.list", "ms") {
  Stage stage{StartQuelt};
  int points = 0;
  ScreenLists::Register({.id = "people",
                         .nameKey = "screens.list.zone",
                         .targets = [] { return std::vector<std::string>{"all"}; },
                         .say = [](const std::string&) { return std::string("People"); },
                         .rows =
                             [&](const std::string&, size_t most) {
                               ScreenLists::Rows rows;
                               for (size_t i = 0; i < most; ++i)
                                 rows.push_back({"Learner " + std::to_string(i), std::to_string(i == 7 ? points : 5)});
                               return rows;
                             }});
  const Json list{{"kind", "list"}, {"source", "people"}, {"target", "all"}, {"top", 20}};
  std::vector<ScreenSurface*> screens;
  for (int i = 0; i < 20; ++i) {
    PutThing(stage, InRows(i, 5, 3), {{"screen", {{"content", list}}}});
    stage.Run(0.1);
    screens.push_back(const_cast<ScreenSurface*>(QueltObjectScreen::Present().back()->surface()));
  }
  return Quickest(50,
                  [&] {
                    ++points;
                    ++*ScreenLists::Version;
                    for (ScreenSurface* screen : screens) screen->Refresh();
                  }) *
         1000;
}
