/*
 * Pins down how Numbers turns values into text and text into values. Tables of cases drive most
 * tests: each row holds an input and the exact text expected, and one loop compares them. The
 * first three tests cover formatting by pattern, plain text without one, and filling numbered
 * places in a longer text. The last two cover rounding, where ties are settled in two different
 * ways, and parsing, where a text that isn't wholly a number gives no value.
 */
#include <gtest/gtest.h>

#include "base/Numbers.h"

TEST(Numbers, FollowTheirPatterns) {
  struct Case {
    double value;
    const char *pattern, *text;
  };
  // Ties go away from zero here, so 2.5 gives 3 and -2.5 gives -3. Rounding follows the decimal
  // digits: 1.005 is stored slightly below that value, yet has to give 1.01. With several sections
  // the sign is judged after rounding, so -0.001 by "0.0;(0.0)" uses the first section and gets no
  // brackets. A literal may stand between digit places, as when 1234 by "00-00" becomes 12-34.
  for (const Case& c : std::initializer_list<Case>{{2.5, "0", "3"},
                                                   {-2.5, "0", "-3"},
                                                   {2, "0.#", "2"},
                                                   {0.25, "0.#", "0.3"},
                                                   {1.236, "0.##", "1.24"},
                                                   {1.005, "0.00", "1.01"},
                                                   {3, "0.00", "3.00"},
                                                   {7, "00", "07"},
                                                   {123, "00", "123"},
                                                   {0.999996, "0.#####", "1"},
                                                   {1e-7, "0.#####", "0"},
                                                   {-1e-7, "0.#####", "0"},
                                                   {1e20, "0.#####", "100000000000000000000"},
                                                   {99.996, "0.00", "100.00"},
                                                   {0.5, "#.##", ".5"},
                                                   {0, "#", ""},
                                                   {1.5, "+0.##;-0.##;0", "+1.5"},
                                                   {-1.5, "+0.##;-0.##;0", "-1.5"},
                                                   {0, "+0.##;-0.##;0", "0"},
                                                   {0.001, "+0.##;-0.##;0", "0"},
                                                   {-0.001, "+0.##;-0.##;0", "0"},
                                                   {-0.001, "0.0;(0.0)", "0.0"},
                                                   {-12, "0;(0)", "(12)"},
                                                   {1234567.5, "N0", "1,234,568"},
                                                   {-1234.5, "N2", "-1,234.50"},
                                                   {999.5, "N0", "1,000"},
                                                   {12, "N0", "12"},
                                                   {2.345, "F2", "2.35"},
                                                   {0.004, "F2", "0.00"},
                                                   {1234567, "#,##0", "1,234,567"},
                                                   {12, "#,##0.0", "12.0"},
                                                   {0.256, "0 %", "26 %"},
                                                   {5, "0 'of 10'", "5 of 10"},
                                                   {1234, "00-00", "12-34"},
                                                   {100, "0.###", "100"}}) {
    EXPECT_EQ(Numbers::Format(c.value, c.pattern), c.text) << c.value << " by " << c.pattern;
  }
  // The nearest float is 10000.099609375, and widening it to double must not bring those digits
  // into the text.
  EXPECT_EQ(Numbers::Format(10000.1f), "10000.1") << "a float brings no digits of its own";
  // French groups thousands with a no-break space (U+00A0) and uses a comma before the decimals,
  // so an ordinary space would fail here.
  EXPECT_EQ(Numbers::Format(1234.5, "N1", Numbers::French), "1\u00A0234,5");
  // The magnitude 2^63 doesn't fit in int64_t, so simply negating the value would overflow, and a
  // detour by 17 digits would lose the end.
  EXPECT_EQ(Numbers::Format(INT64_MIN, "0"), "-9223372036854775808");
  EXPECT_EQ(Numbers::Format(7, "D3"), "007");
}

TEST(Numbers, ArePlainTextWithSevenDigits) {
  struct Case {
    float value;
    const char* text;
  };
  // Seven significant digits hide the noise of float sums such as 0.1f + 0.2f. The rows on both
  // sides of each limit matter: 9999999 is written out but 1e7 gets an exponent, and so do 0.0001
  // and 0.00001. Negative zero loses its sign.
  for (const Case& c : std::initializer_list<Case>{{2, "2"},
                                                   {0.1f + 0.2f, "0.3"},
                                                   {1234.5678f, "1234.568"},
                                                   {-0.5f, "-0.5"},
                                                   {1e7f, "1E+07"},
                                                   {9999999, "9999999"},
                                                   {0.0001f, "0.0001"},
                                                   {0.00001f, "1E-05"},
                                                   {1.25e-5f, "1.25E-05"},
                                                   {-0.0f, "0"},
                                                   {3.4e38f, "3.4E+38"},
                                                   {1.0f / 3, "0.3333333"},
                                                   {100000, "100000"},
                                                   {INFINITY, "Infinity"},
                                                   {NAN, "NaN"}}) {
    EXPECT_EQ(Numbers::Plain(c.value), c.text);
  }
}

TEST(Numbers, FillTheirPlacesInATextOrLeaveItAlone) {
  EXPECT_EQ(Numbers::Fill("{0:00}:{1:00}", {4, 5}), "04:05");
  // Doubled braces stand for single ones, so {{}} comes out as {}.
  EXPECT_EQ(Numbers::Fill("{1} of {0}{{}}", {"ten", 2.5f}), "2.5 of ten{}");
  // A negative width pads on the right, a positive one on the left. Width counts characters, not
  // bytes: "é" is two bytes in UTF-8 but still gets three spaces to fill four places.
  EXPECT_EQ(Numbers::Fill("{0,-4}|{1,6:0.0}s", {"é", 2.25}), "é   |   2.3s");
  // Inserted text isn't searched for places again; otherwise this {1} would count as a place
  // without an argument.
  EXPECT_EQ(Numbers::Fill("{0}", {"{1}"}), "{1}");
  EXPECT_EQ(Numbers::Fill("{0} min, {1} min", {0.5f, 2.25}, Numbers::French), "0,5 min, 2,25 min");
  // One bad place leaves the whole text as it was. With a single argument, {1} is already out of
  // range.
  for (const char* bad : {"{1}", "{0", "0}", "{}", "{x}", "{-1}", "{0:Q}", "{0,}", "{0,999999999}", "{ 0 ", "{{0}"}) {
    EXPECT_EQ(Numbers::Fill(bad, {1}), bad);
  }
}

TEST(Numbers, RoundBothWays) {
  // Round settles ties towards the even neighbour: 2.5 gives 2, and -3.5 gives -4. RoundAway
  // differs only in such ties.
  EXPECT_EQ(Numbers::Round(2.5f), 2);
  EXPECT_EQ(Numbers::Round(-3.5f), -4);
  EXPECT_EQ(Numbers::RoundAway(2.5f), 3);
  EXPECT_EQ(Numbers::Round(0.25, 1), 0.2);
  // Values beyond the range stop at its ends and NaN becomes 0, where a bare cast to int would be
  // undefined behaviour.
  EXPECT_EQ(Numbers::RoundToInt(1e20), INT32_MAX);
  EXPECT_EQ(Numbers::RoundToInt(-1e20), INT32_MIN);
  EXPECT_EQ(Numbers::RoundToInt(NAN), 0);
  EXPECT_EQ(Numbers::ToInt<int64_t>(-2.9), -2);
}

TEST(Numbers, AreReadStrictly) {
  // A failed parse shows up as -1, which none of the good texts below stands for.
  auto number = [](const char* text) { return Numbers::ParseFloat(text).value_or(-1); };
  EXPECT_EQ(number(" +1.5e2 \n"), 150);
  EXPECT_EQ(number(".5"), 0.5f);
  EXPECT_EQ(number("5."), 5);
  // Too small for a float counts as 0, while 1e60, too large for one, is refused below.
  EXPECT_EQ(number("1e-60"), 0);
  EXPECT_EQ(number("0.0000000000000000000000000000000000000000000000000000000001"), 0);
  for (const char* bad :
       {"", " ", "1,5", "1 5", "abc", "NaN", "Infinity", "1e60", "0x10", "--1", "+-1", "1e", ".", "e5"}) {
    EXPECT_FALSE(Numbers::ParseFloat(bad)) << bad;
  }
  EXPECT_EQ(Numbers::ParseInt(" -12 "), -12);
  // This is the largest int; one more, in the list below, must be refused and not wrap round to a
  // negative number.
  EXPECT_EQ(Numbers::ParseInt("+2147483647"), 2147483647);
  for (const char* bad : {"", "1.0", "2147483648", "1e3", "+-1", "- 1", "99999999999999999999"}) {
    EXPECT_FALSE(Numbers::ParseInt(bad)) << bad;
  }
}
