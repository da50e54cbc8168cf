/*
 * Lays out marked-up text and checks where lines break, which glyphs appear, how large the text is
 * and how points and carets map to bytes. The helpers Lines and Seen turn glyphs back into
 * readable strings through the byte offset that each glyph carries into the text left after tags
 * are removed. Most tests run tables of short cases, several of them tuned to narrow widths, so
 * they depend on the default font and size.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/Text.h"
#include "engine/interface/text/EvenLines.h"
#include "engine/interface/text/TextLayout.h"

using testing::ElementsAre;

namespace {

// Set takes in the text and its format, and Arrange then breaks it into the area, so lines and
// glyphs are read only after both. Tests that need just a size call Measure after Set.
TextLayout Laid(std::string_view text, const TextFormat& format = {}, Vector2 area = {200, 100}) {
  TextLayout layout;
  layout.Set(text, format);
  layout.Arrange(area);
  return layout;
}

// The lines as they can be read, with three dots where letters were left out.
std::vector<std::string> Lines(const TextLayout& layout) {
  // The glyph of the dots is learned by laying out that character itself, so no glyph number of a
  // font is written down here.
  const uint16_t dotsGlyph = Laid("\u2026").glyphs()[0].glyph;
  std::vector<std::string> lines;
  for (const TextLayout::Line& line : layout.lines()) {
    std::string text;
    for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
      const auto& glyph = layout.glyphs()[i];
      // Goes on over the following bytes that belong to the same UTF-8 character. In "Où" the
      // second letter starts at byte 1 and ends before byte 3, so both its bytes are copied.
      size_t end = glyph.at + 1;
      while (end < layout.text().size() && (layout.text()[end] & 0xC0) == 0x80) ++end;
      text += glyph.glyph == dotsGlyph ? "..." : layout.text().substr(glyph.at, end - glyph.at);
    }
    while (text.ends_with(' ')) text.pop_back();
    lines.push_back(text);
  }
  return lines;
}

}  // namespace

// An empty text still has one line. A hyphen lets a line end behind it, unless the word stands in
// nobr. "The water" would fit, as the first case shows, yet "water · all" moves down as a whole,
// because the dot holds its neighbours together.
TEST(TextLayout, LinesBreakWhereReadersExpectIt) {
  struct Case {
    const char* text;
    std::vector<std::string> lines;
  };
  for (const Case& one : std::vector<Case>{
           {"The water cycle", {"The water", "cycle"}},
           {"one\ntwo", {"one", "two"}},
           {"one\r\ntwo<br>three", {"one", "two", "three"}},
           {"", {""}},
           {"a\n\nb", {"a", "", "b"}},
           {"Wassertemperatur", {"Wasserte", "mperatur"}},  // longer than a line: parted
           {"a well-known", {"a well-", "known"}},
           {"Où va-t-il ?", {"Où", "va-t-il ?"}},
           {"Apportez-en", {"Apportez-", "en"}},
           {"so <nobr>self-made</nobr>", {"so", "self-made"}},
           {"The water · all", {"The", "water · all"}},
           {"日本語日本語日", {"日本語日本", "語日"}},
       }) {
    EXPECT_EQ(Lines(Laid(one.text, {}, {82, 100})), one.lines) << one.text;
  }
}

TEST(TextLayout, AWordJoinsTheLastOneUnlessItLeavesLessAbove) {
  // Has to live until the end of the test, although nothing below refers to it.
  const EvenLines even(true);
  struct Case {
    const char *text, *fits;  // in a line
    std::vector<std::string> lines;
  };
  for (const Case& one : std::vector<Case>{
           {"How many moons has Mars?", "How many moons has", {"How many moons", "has Mars?"}},
           {"Who turns pages", "Who turns", {"Who turns", "pages"}},
       }) {
    // The width is that of the words in fits plus 1, so these fit in the first line and no more.
    // "Mars?" would be left alone, and "has" joins it. "turns" stays above, since "Who" over
    // "turns pages" would make the upper line the shorter one.
    const float width = Laid(one.fits).Measure(1000).x + 1;
    EXPECT_EQ(Lines(Laid(one.text, {}, {width, 100})), one.lines) << one.text;
  }
}

TEST(TextLayout, WhatIsMeasuredFits) {
  for (const char* text :
       {"The water cycle in five steps", "<b>Élève</b> <size=70%>1/12</size>", "สวัสดีครับ", "a\nlonger line"}) {
    TextLayout layout;
    layout.Set(text, {});
    Vector2 free = layout.Measure();
    // Text given exactly the width it asked for must not wrap, which a small rounding error would
    // cause. With half that width it must wrap and grow higher.
    EXPECT_EQ(layout.Measure(free.x), free) << text;
    EXPECT_GT(layout.Measure(free.x / 2).y, free.y) << text;
    // The same holds for cutting: the measured size is just enough, and 0.7 of it in both
    // directions is not.
    TextFormat cut{.overflow = Overflow::Ellipsis};
    EXPECT_FALSE(Laid(text, cut, free).cut()) << text;
    EXPECT_TRUE(Laid(text, cut, free * 0.7f).cut()) << text;
  }
}

TEST(TextLayout, EllipsisKeepsWithinItsAreaAndLines) {
  // This format is changed step by step, so the limit of one line and the lack of wrapping hold
  // for all the checks that follow them.
  TextFormat format{.overflow = Overflow::Ellipsis};
  EXPECT_THAT(Lines(Laid("The water cycle in five steps", format, {90, 40})),
              ElementsAre("The water", "cycle in fi..."));
  format.maxLines = 1;
  EXPECT_THAT(Lines(Laid("The water cycle", format, {90, 100})), ElementsAre("The water..."));
  format.wrap = false;
  EXPECT_THAT(Lines(Laid("The water cycle", format, {90, 10})), ElementsAre("The water..."));
  // At 0 and 5 there may be no room even for the dots, so those widths only have to get through
  // the layout. The wider ones must keep the line within its area.
  for (float width : {0.0f, 5.0f, 30.0f, 60.0f}) {
    TextLayout layout = Laid("The water cycle", format, {width, 20});
    if (width > 20) EXPECT_LE(layout.lines()[0].width, width + 0.1f);
  }
  format.alignX = AlignX::Center;
  EXPECT_EQ(Laid("The water cycle", format, {90, 10}).lines()[0].left, 0) << "where a longer text would begin";
}

TEST(TextLayout, TagsChangeLettersAndBrokenOnesStayText) {
  struct Case {
    const char *source, *text;
  };
  // A tag that isn't known, isn't closed or has a value that can't be read remains as text. Within
  // noparse only its own end tag counts, in either case of letters, and a zero-width space inside
  // it is enough to make it plain text. Bytes that aren't valid UTF-8 become U+FFFD.
  for (Case one : std::initializer_list<Case>{
           {"<B>bold</b> <i>x</I>", "bold x"},
           {"2 < 3 and 5 > 4", "2 < 3 and 5 > 4"},
           {"<wrong>x</wrong> <b", "<wrong>x</wrong> <b"},
           {"<color=#12>x</color>", "<color=#12>x"},
           {"<noparse><b>x</b></NoParse><b>y</b>", "<b>x</b>y"},
           {"<noparse></no\u200Bparse><b></noparse>", "</no\u200Bparse><b>"},
           {"a<size=>b<size=ten>c", "a<size=>b<size=ten>c"},
           {"<mark>a</mark><u color=#34D399>b</u><link=\"x y\">c</link>", "abc"},
           {"\xFFq\xC3", "\uFFFDq\uFFFD"},
       }) {
    EXPECT_EQ(Laid(one.source).text(), one.text) << one.source;
  }
  // The glyphs are a, b, c, a blank, d, e, f, g and h, numbered from 0. The end of the colour
  // brings back the blue of the format and also undoes the alpha. 50% of the default size of 16 is
  // 8, and bold may end before the italic begun inside it.
  TextLayout layout = Laid("<color=#FF0000>a<alpha=#80>b</color>c <size=50%>d<sup>e</sup></size><b>f<i>g</b>h",
                           {.color = {0, 0, 1, 1}});
  std::vector<Markup::Look> looks;
  for (const auto& glyph : layout.glyphs()) looks.push_back(layout.markup().stretches[glyph.look].look);
  EXPECT_EQ(looks[0].color, Color(1, 0, 0, 1));
  EXPECT_NEAR(looks[1].color.a, 0.5f, 0.01f);
  EXPECT_EQ(looks[2].color, Color(0, 0, 1, 1));
  EXPECT_EQ(looks[4].size, 8);
  EXPECT_GT(looks[5].rise, 0);
  EXPECT_TRUE(looks[7].bold && looks[7].italic && !looks[8].bold && looks[8].italic);
}

TEST(TextLayout, SpacingsAreHundredthsOfTheFontSize) {
  TextLayout layout;
  layout.Set("abcd", {.size = 20});
  Vector2 plain = layout.Measure();
  layout.Set("abcd", {.size = 20, .letterSpacing = 10});
  // 10 hundredths of size 20 are 2 units, and four letters have three gaps, so the text grows by
  // 6.
  EXPECT_NEAR(layout.Measure().x - plain.x, 3 * 2, 0.01f);  // between letters, not behind the last
  layout.Set("a\nb", {.size = 20, .lineSpacing = -12});
  // One gap between two lines shrinks by 12 hundredths of 20, which is 2.4.
  EXPECT_NEAR(layout.Measure().y, 2 * plain.y - 2.4f, 0.01f);
}

TEST(TextLayout, PointsFindCaretsAndLinks) {
  TextLayout layout = Laid("Read <link=\"page 2\">this</link> now", {.wrap = false, .alignX = AlignX::Right});
  // The offsets count in "Read this now", without the tag: 5 is the start of "this", 9 the blank
  // behind it and 13 the end of the text. A point in the middle of a caret must lead back to its
  // byte.
  for (size_t byte : {0u, 3u, 5u, 9u, 13u}) {
    TextLayout::Caret caret = layout.CaretAt(byte);
    EXPECT_EQ(layout.ByteAt({caret.x, (caret.top + caret.bottom) / 2}), byte);
  }
  EXPECT_NEAR(layout.CaretAt(13).x, 200, 0.1f);
  float y = layout.lines()[0].baseline + 2;
  // Byte 7 lies within "this" and byte 2 within "Read". The result is null where there is no link,
  // also at the right x but 40 units away from the line.
  const std::string* link = layout.LinkAt({layout.CaretAt(7).x, y});
  ASSERT_TRUE(link);
  EXPECT_EQ(*link, "page 2");
  EXPECT_FALSE(layout.LinkAt({layout.CaretAt(2).x, y}));
  EXPECT_FALSE(layout.LinkAt({layout.CaretAt(7).x, y - 40}));
}

TEST(TextLayout, FitsItself) {
  TextFormat format{.smallest = 10, .largest = 40};
  // Takes the largest size at which the text fits its area, so a short one gets the upper limit.
  // Text that is too long even at the lower limit stays at that limit.
  EXPECT_EQ(Laid("Short", format).size(), 40);
  TextLayout layout = Laid("The water cycle in five steps", format);
  EXPECT_GT(layout.size(), 20);
  EXPECT_LT(layout.size(), 40);
  EXPECT_EQ(Laid(std::string(2000, 'x'), format).size(), 10);
}

TEST(TextLayout, EveryScriptHasLetters) {
  for (const char* text :
       {"Ελληνικά", "Привет", "こんにちは", "안녕", "नमस्ते", "ไทย", "שלום", "ﻡﺎﻠﺳ", "ქართული", "→ ∑ ★"}) {
    TextLayout layout = Laid(text);
    // Glyph 0 is what a font shows for a character it doesn't have.
    for (const auto& glyph : layout.glyphs()) EXPECT_NE(glyph.glyph, 0) << text;
  }
}

TEST(TextLayout, SmallPicturesAreOneLetterEach) {
  for (const char* text : {"👍🏽", "🇫🇷", "❤️", "👩‍🏫", "1️⃣"}) {
    TextLayout layout = Laid(text);
    // Each of these is made of several characters. Glyphs without an advance take no room, so just
    // one may have any, and a point to the right of it must give the end of the text.
    auto seen = std::count_if(layout.glyphs().begin(), layout.glyphs().end(),
                              [](const auto& glyph) { return glyph.advance > 0; });
    EXPECT_EQ(seen, 1) << text;
    EXPECT_EQ(layout.ByteAt({100, 90}), layout.text().size()) << text;
  }
}

// The characters of a line in the order in which they are seen.
std::string Seen(const TextLayout& layout, size_t line = 0) {
  std::string seen;
  // No glyph has this offset, so the first one is always taken. Glyphs next to each other that
  // share an offset belong together and add only their first character.
  uint32_t last = ~0u;
  for (uint32_t i = layout.lines()[line].firstGlyph; i < layout.lines()[line].endGlyph; ++i) {
    size_t at = layout.glyphs()[i].at;
    if (at != std::exchange(last, static_cast<uint32_t>(at))) Text::Add(seen, Text::Read(layout.text(), at));
  }
  return seen;
}

TEST(TextLayout, WhatIsReadFromTheRightStandsSo) {
  struct Case {
    const char *typed, *seen;
  };
  for (Case one : std::initializer_list<Case>{
           {"שלום עולם", "םלוע םולש"},
           {"one שלום עולם two", "one םלוע םולש two"},
           {"👍 שלום", "םולש 👍"},                    // its first letter counts
           {"שלום, abc 12!", "!abc 12 ,םולש"},        // foreign words and numbers keep their direction
           {"<b>שלום</b> עו<i>לם</i>", "םלוע םולש"},  // whatever tags it has
           {"שלום 👩‍🎓 1", "1 👩 םולש"},   // a picture of several characters stays one
       }) {
    EXPECT_EQ(Seen(Laid(one.typed)), one.seen) << one.typed;
  }
  // The first line holds two words and the blank at which it broke. That blank comes last in
  // reading, so it is seen at the far left.
  TextLayout layout = Laid("שלום עולם ומה", {.overflow = Overflow::Ellipsis, .alignX = AlignX::Right}, {75, 40});
  EXPECT_EQ(Seen(layout, 0), " םלוע םולש");  // the blank hangs over the edge
  EXPECT_NEAR(layout.CaretAt(0).x, 75, 0.1f);
  for (float width = 30; width < 110; width += 4) {  // the dots of a cut text stay inside, also after a whole word
    layout = Laid("שלום עולם ומה", {.wrap = false, .overflow = Overflow::Ellipsis}, {width, 40});
    // Glyphs are kept in the order they are seen, from left to right. In text read from the right
    // the dots end it at the left, so glyph 0 must start at the edge.
    EXPECT_NEAR(layout.glyphs()[0].pen, 0, 0.1f) << width;
  }
  layout = Laid("(א)");
  EXPECT_EQ(layout.glyphs()[0].glyph, Laid("(").glyphs()[0].glyph);  // brackets open to the side of reading
}

TEST(TextLayout, ArabicLettersJoin) {
  auto glyphs = [](const char* text) {
    std::vector<uint16_t> all;
    const TextLayout layout = Laid(text);
    for (const auto& glyph : layout.glyphs()) all.push_back(glyph.glyph);
    return all;
  };
  EXPECT_EQ(glyphs("سلام").size(), 3u);  // lam and alef are one letter
  // The same letter takes a different shape at the start, in the middle and at the end of a word.
  const auto three = glyphs("ببب");
  EXPECT_TRUE(three[0] != three[1] && three[1] != three[2] && three[0] != three[2]);
  const TextLayout question = Laid("حالكم؟");
  EXPECT_EQ(question.glyphs().front().face, question.glyphs().back().face);  // its marks are of the same hand
}

TEST(TextLayout, CaretsFindTheirWayThroughBothDirections) {
  const std::string text = "שלום (12) abc";
  TextLayout layout = Laid(text, {.wrap = false});
  const float middle = layout.lines()[0].baseline + 2;
  EXPECT_NEAR(layout.CaretAt(0).x, layout.lines()[0].width, 0.1f);  // it begins at the right
  // The Hebrew letters take two bytes each, so 2 is the start of the second one. The other places
  // lie in the number and in the Latin word, which run from left to right.
  for (size_t at : {size_t{0}, size_t{2}, text.find("2"), text.find("bc")})
    EXPECT_EQ(layout.ByteAt({layout.CaretAt(at).x, middle}), at) << at;
  std::vector<Rect> covered;
  // Bytes 6 to 10 are the last Hebrew letter, the blank, the bracket and the 1. The number runs
  // the other way, so the 2, which isn't selected, stands between the bracket and the 1 and parts
  // the selection in two.
  layout.Cover(6, text.find("2"), covered);
  EXPECT_EQ(covered.size(), 2u);  // what is selected lies apart
}
