/*
 * Checks that JSON survives reading and writing unchanged, that malformed text is refused with a
 * reason, and that halved characters are replaced. The member lookups are more lenient: they
 * convert between kinds and fall back to a default.
 */
#include <gtest/gtest.h>

#include "base/data/Json.h"

TEST(Json, ReadsAndWritesTheSameText) {
  for (const char* text :
       {R"({"b":[1,-2,2.5,1e+30,1.0,18446744073709551615],"a":{"":"é\u0001\"\\/"},"c":[true,false,null,{},[]]})",
        "\"text\"", "0", "-0.5", R"([["😀"]])"}) {
    auto tree = ReadJson(text);
    ASSERT_TRUE(tree) << tree.why;
    EXPECT_EQ(WriteJson(*tree), text);
  }
  // A byte order mark is skipped. A repeated name keeps its first place but takes the last value.
  EXPECT_EQ(WriteJson(*ReadJson("\xEF\xBB\xBF { \"a\" :\r\n1 , \"b\":2,\"a\":3}\t")), R"({"a":3,"b":2})");
}

TEST(Json, RepairsTextsThatWereCutInHalf) {
  EXPECT_EQ(*ReadJson(R"("\ud83d\ude00")"), "😀");
  EXPECT_EQ(*ReadJson(R"("a\ud83d")"), "a\uFFFD");
  // Neither half has its partner beside it, so each becomes a replacement character and the A
  // between them stays.
  EXPECT_EQ(*ReadJson(R"("\ud83d\u0041\ude00")"), "\uFFFDA\uFFFD");
  EXPECT_EQ(*ReadJson("\"a\xF0\x9F\""), "a\uFFFD");
  EXPECT_EQ(WriteJson("a\xF0\x9F"), "\"a\uFFFD\"");
}

TEST(Json, RefusesWhatIsNone) {
  for (const char* text :
       {"",  " ",  "{",  "[1,]",  "{\"a\"}", "{\"a\":}", "{a:1}",       "[1 2]", "nul", "1.",  ".5",
        "-", "+1", "1e", "1e999", "\"a",     "\"\\x\"",  "\"\\u12g4\"", "\"\\",  "[]]", "NaN", "'a'"}) {
    auto tree = ReadJson(text);
    EXPECT_FALSE(tree) << text;
    EXPECT_FALSE(tree.why.empty());
  }
}

TEST(Json, TakesNoMemoryOrTimeForAbsurdInput) {
  EXPECT_TRUE(ReadJson(std::string(900, '[') + std::string(900, ']')));
  // Nesting needs a limit, since recursion this deep would exhaust the stack.
  EXPECT_FALSE(ReadJson(std::string(5'000'000, '[')));
  std::string wide = "{";
  // Comparing each new name with those before it would take some 20 billion steps. The final "7"
  // repeats a name, so the size stays at 200,000.
  for (int i = 0; i < 200'000; ++i) wide += "\"" + std::to_string(i) + "\":0,";
  auto tree = ReadJson(wide + "\"7\":1}");
  ASSERT_TRUE(tree);
  EXPECT_EQ(tree->size(), 200'000u);
  EXPECT_EQ(IntOf(*tree, "7"), 1);
}

TEST(Json, GivesMembersOfAnySort) {
  Json tree = *ReadJson(R"({"n":"2.5","t":7,"f":"True","big":1e12,"user":{"name":"Eva"},"list":[1]})");
  EXPECT_EQ(NumberOf(tree, "n"), 2.5f);
  EXPECT_EQ(TextOf(tree, "t"), "7");
  EXPECT_TRUE(FlagOf(tree, "f"));
  // The number is too large for an int, so the fallback is returned rather than a wrapped value.
  EXPECT_EQ(IntOf(tree, "big", -1), -1);
  EXPECT_EQ(TextOf(PartOf(tree, "user"), "name"), "Eva");
  EXPECT_EQ(TextOf(PartOf(tree, "list"), "name", "none"), "none");
  // Widened to double, 0.1f would print as 0.10000000149011612.
  EXPECT_EQ(WriteJson(FromFloat(0.1f)), "0.1");
  EXPECT_EQ(WriteJson(FromFloat(1)), "1.0");
}
