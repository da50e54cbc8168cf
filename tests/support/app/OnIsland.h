/*
 * Plays the island tour for a visitor by starting it, waiting until its first line stands there,
 * and then watching or skipping the tour's shared current line.
 */
#pragma once
#include <gtest/gtest.h>

#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "tests/support/app/Visitor.h"

// Somebody on the island of the newcomers' tour.
struct OnIsland {
  Visitor& who;

  void Enter() {
    Quelt::Tutorial::QueltWorldTourEntry::Enter();
    ASSERT_TRUE(who.Arrive());
    ASSERT_TRUE(who.Appear());
    ASSERT_TRUE(who.Until([] { return !Line().empty(); }));
  }
  static std::string Line() { return *Quelt::Tutorial::QueltWorldTour::CurrentLine; }
  static void Skip() { Scenes::Find("QueltWorldTour")->Get<Quelt::Tutorial::QueltWorldTour>()->OnSkipStep(); }
  bool Comes(const std::string& line) {
    return who.Until([&] { return Line() == line; }, 20);
  }
  bool SkipTo(const std::string& line) {
    // Read again after the skip, so a line that changes at once counts in the same round.
    return who.Until(
        [&] {
          if (Line() != line) Skip();
          return Line() == line;
        },
        60);
  }
};
