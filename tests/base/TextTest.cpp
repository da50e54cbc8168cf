/*
 * Checks text helpers that take UTF-8 but measure in UTF-16 units, along with repair, case,
 * sorting, splitting and patterns. The inputs mix characters of one to four bytes, since code that
 * confuses bytes, units and characters would still pass on plain ASCII.
 */
#include <gtest/gtest.h>

#include "base/Text.h"

TEST(Text, IsMeasuredAndCutInUtf16Units) {
  const std::string text = "aé😀b";  // 1, 1, 2 and 1 units
  EXPECT_EQ(Text::Length(text), 5u);
  // A third unit would be half of the emoji's pair, so the cut falls before it; four units hold it
  // whole.
  EXPECT_EQ(Text::Cut(text, 3), "aé");
  EXPECT_EQ(Text::Cut(text, 4), "aé😀");
  EXPECT_EQ(Text::Cut(text, 100), text);
  EXPECT_EQ(Text::Part(text, 2, 2), "😀");
  EXPECT_EQ(Text::Part(text, 9), "");
  EXPECT_EQ(Text::FromUtf16(Text::ToUtf16(text)), text);
  EXPECT_EQ(Text::ToUtf16(text).size(), 5u);
}

TEST(Text, IsRepairedWhereItIsNoUtf8) {
  struct Case {
    const char *bytes, *repaired;
  };
  // A sequence cut short becomes one mark, as with \xF0\x9F\x98, but bytes that can't begin a
  // valid sequence each get their own. The literal after \xFF is split because the b would
  // otherwise be read as part of the hex escape.
  for (const Case& c : std::initializer_list<Case>{{"ok é", "ok é"},
                                                   {"a\xFF"
                                                    "b",
                                                    "a\uFFFDb"},
                                                   {"\xC3", "\uFFFD"},
                                                   {"\xC0\xAF", "\uFFFD\uFFFD"},            // longer than need be
                                                   {"\xED\xA0\x80", "\uFFFD\uFFFD\uFFFD"},  // half a pair
                                                   {"\xF0\x9F\x98!", "\uFFFD!"},
                                                   {"\xF4\x90\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD"},
                                                   {"\uFFFD", "\uFFFD"}}) {
    EXPECT_EQ(Text::Repaired(c.bytes), c.repaired);
    // Text is valid exactly when repairing changes nothing, so a genuine U+FFFD passes.
    EXPECT_EQ(Text::IsValid(c.bytes), std::string(c.bytes) == c.repaired);
  }
  EXPECT_EQ(Text::FromUtf16(std::u16string{0xD83D}), "\uFFFD");
}

TEST(Text, ChangesCaseWithoutChangingLengths) {
  // ß stays, since SS would be longer.
  EXPECT_EQ(Text::Upper("straße é ŷ i"), "STRAßE É Ŷ I");
  EXPECT_EQ(Text::Lower("ÀÉ İ I"), "àé İ i");
  EXPECT_TRUE(Text::EqualIgnoringCase("Élan", "éLAN"));
  EXPECT_FALSE(Text::EqualIgnoringCase("Élan", "Elan"));
  EXPECT_FALSE(Text::EqualIgnoringCase("Ela", "Elan"));
  EXPECT_TRUE(Text::ContainsIgnoringCase("Le Café", "CAFÉ"));
  EXPECT_EQ(Text::Folded("  Crème BRÛLÉE"), "  creme brulee");
  // Folding, unlike the change of case, may lengthen text: œ becomes oe.
  EXPECT_EQ(Text::Folded("Œil, cœur"), "oeil, coeur");
  EXPECT_EQ(Text::Decomposed("é"), "e\u0301");
  EXPECT_EQ(Text::WithoutAccents("한국 ñ"), "한국 n");
}

TEST(Text, IsSortedAsPeopleRead) {
  std::vector<std::string> names{"zebra", "Étoile", "apple", "Eva", "élan", "Zoo", "10"};
  // Order ignores case and accents, so élan comes before Étoile by its second letter.
  std::stable_sort(names.begin(), names.end(), [](auto& a, auto& b) { return Text::Order(a, b) < 0; });
  EXPECT_EQ(names, (std::vector<std::string>{"10", "apple", "élan", "Étoile", "Eva", "zebra", "Zoo"}));
  EXPECT_EQ(Text::Order("Apple", "apple"), 0);
}

TEST(Text, IsTrimmedSplitAndReplaced) {
  EXPECT_EQ(Text::Trim(" \u00A0\tà la carte\r\n"), "à la carte");
  EXPECT_EQ(Text::Trim("  "), "");
  EXPECT_EQ(Text::Trim("//a/b/", "/"), "a/b");
  EXPECT_EQ(Text::Split("a,,b", ","), (std::vector<std::string>{"a", "", "b"}));
  EXPECT_EQ(Text::Lines("a\r\nb\rc\n"), (std::vector<std::string>{"a", "b", "c", ""}));
  // Matches are taken from the left and don't overlap.
  EXPECT_EQ(Text::Replace("aaa", "aa", "b"), "ba");
  EXPECT_TRUE(Text::IsBlank(" \u2003"));
}

TEST(Pattern, FindsAndReplacesInUtf8) {
  const Pattern links("(https?)://(\\S+)");
  auto all = links.All("é http://a.b and https://c.d/é!");
  ASSERT_EQ(all.size(), 2u);
  // Positions count bytes: é takes two and the space one.
  EXPECT_EQ(all[0].at, 3u);
  EXPECT_EQ(all[1].groups, (std::vector<std::string>{"https://c.d/é!", "https", "c.d/é!"}));
  EXPECT_EQ(links.Replace("see http://x ok", [](auto& match) { return "<" + match.groups[2] + ">"; }), "see <x> ok");
  // Escaping makes the dot literal, and the lookarounds refuse a match inside a longer word, so
  // xa.1 and a.12 stay.
  const Pattern whole("(?<![A-Za-z0-9_])(" + Pattern::Escaped("a.1") + ")(?![A-Za-z0-9_])");
  // The replacement goes in as it stands; $1 doesn't mean a group.
  EXPECT_EQ(whole.Replace("a.1 xa.1 a.12 (a.1) aé1", "$1"), "$1 xa.1 a.12 ($1) aé1");
  EXPECT_TRUE(Pattern("^É+$", Pattern::Ignored).In("éÉ"));
  // Empty matches count before each letter and at the end.
  EXPECT_EQ(Pattern("x*").Replace("ab", "-"), "-a-b-");
}
