/*
 * Checks how seconds are written as clock readings in three styles, with negative, not-a-number
 * and very long values among them.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "app/interface/kit/ClockText.h"

TEST(ClockTextTest, LengthsOfTimeReadAsOnAClock) {
  // Fractions are cut, not rounded: 59.99 stays 0:59. Without hours the minutes run on, so 90000 /
  // 60 gives 1500:00.
  const struct {
    double seconds;
    const char *minutes, *hours, *twoDigit;
  } cases[] = {{-5, "0:00", "0:00", "00:00"},       {NAN, "0:00", "0:00", "00:00"},
               {59.99, "0:59", "0:59", "00:59"},    {3599, "59:59", "59:59", "59:59"},
               {3605, "60:05", "1:00:05", "60:05"}, {90'000, "1500:00", "25:00:00", "1500:00"}};
  for (const auto& one : cases) {
    EXPECT_EQ(ClockText::Minutes(one.seconds), one.minutes) << one.seconds;
    EXPECT_EQ(ClockText::Hours(one.seconds), one.hours) << one.seconds;
    EXPECT_EQ(ClockText::TwoDigit(one.seconds), one.twoDigit) << one.seconds;
  }
}
