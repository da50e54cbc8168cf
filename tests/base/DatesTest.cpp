/*
 * Checks that moments parse from text, print in UTC or local time, and stay between the years 1
 * and 9999. A refused text gives an empty result, so it is tested before its moment is used. Local
 * output follows the process-wide TZ variable, which the first test sets and clears again.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/words/Dates.h"

TEST(Dates, AreWrittenInUtcAndLocally) {
  Moment moment = *Dates::Parse("2025-03-04T09:05:07.1234567Z");
  EXPECT_EQ(Dates::Utc(moment), "2025-03-04T09:05:07Z");
  EXPECT_EQ(Dates::Utc(moment, 3), "2025-03-04T09:05:07.123Z");
  EXPECT_EQ(Dates::Utc(moment, 7), "2025-03-04T09:05:07.1234567Z");
  EXPECT_EQ(Dates::Format(moment, "yyyyMMddHHmmss"), "20250304090507");
  EXPECT_EQ(Dates::Format(moment, "dddd, d MMMM yy 'at' H:mm"), "Tuesday, 4 March 25 at 9:05");
  // The C library may go on using the old zone until tzset reads TZ again. Paris is one hour ahead
  // in March, so 09:05 UTC becomes 10:05.
  setenv("TZ", "Europe/Paris", 1);
  tzset();
  EXPECT_EQ(Dates::FormatLocal(moment, "HH:mm"), "10:05");
  // 150 days after 4 March is 1 August, when Paris is two hours ahead.
  EXPECT_EQ(Dates::FormatLocal(moment + std::chrono::days(150), "HH:mm"), "11:05") << "summer time";
  EXPECT_EQ(Dates::ShortLocal(moment, "fr"), "04/03/2025 10:05");
  EXPECT_EQ(Dates::ShortLocal(moment), "03/04/2025 10:05");
  unsetenv("TZ");
  tzset();
}

TEST(Dates, AreReadWithAndWithoutAZone) {
  struct Case {
    const char *text, *utc;
  };
  // A missing time means midnight and a missing zone means UTC. An offset is subtracted: 00:30 at
  // -05:30 is 06:00 UTC.
  for (const Case& c : std::initializer_list<Case>{{"2024-02-29", "2024-02-29T00:00:00.000Z"},
                                                   {" 2025-03-04 09:05:07 ", "2025-03-04T09:05:07.000Z"},
                                                   {"2025-03-04T09:05", "2025-03-04T09:05:00.000Z"},
                                                   {"2025-01-01T00:30:00.5+01:00", "2024-12-31T23:30:00.500Z"},
                                                   {"2025-01-01T00:30:00-0530", "2025-01-01T06:00:00.000Z"},
                                                   {"2025-01-01T00:00:00.123456789Z", "2025-01-01T00:00:00.123Z"},
                                                   {"1969-12-31T23:59:59.999Z", "1969-12-31T23:59:59.999Z"},
                                                   {"0001-01-01", "0001-01-01T00:00:00.000Z"}}) {
    auto moment = Dates::Parse(c.text);
    ASSERT_TRUE(moment) << c.text;
    EXPECT_EQ(Dates::Utc(*moment, 3), c.utc);
  }
  // The date 0001-01-01T00:00+01:00 is well formed, but in UTC it falls an hour before year 1.
  for (const char* bad : {"", "2025", "2025-02-29", "2025-13-01", "2025-1-1", "0000-01-01", "2025-01-01T24:00",
                          "2025-01-01T10", "2025-01-01T10:00:60", "2025-01-01T10:00:00.", "2025-01-01T10:00Zz",
                          "2025-01-01x", "0001-01-01T00:00+01:00", "20250101", "tomorrow"}) {
    EXPECT_FALSE(Dates::Parse(bad)) << bad;
  }
}

TEST(Dates, StayWithinTheirYears) {
  EXPECT_EQ(Dates::Utc(Dates::FromSeconds(1e300)), "9999-12-31T23:59:59Z");
  EXPECT_EQ(Dates::Utc(Dates::FromSeconds(-1e300)), "0001-01-01T00:00:00Z");
  // Rounding goes downwards, also before zero: cutting off the fraction would give 0.
  EXPECT_EQ(Dates::WholeSeconds(Dates::FromSeconds(-0.5)), -1);
  // A zone ahead of UTC must not carry the last second into the year 10000.
  EXPECT_EQ(Dates::FormatLocal(Dates::FromSeconds(1e300), "yyyy"), "9999");
}
