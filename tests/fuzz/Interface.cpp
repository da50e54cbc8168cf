/*
 * Feeds changed markup to the text layout and changed font files to the font reader. Most results
 * are dropped, since the main demand is that the calls return; the checks cover what callers would
 * index or draw with, such as byte places, glyph positions and the size of a glyph's pixels.
 */
#include <hb.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "base/Text.h"
#include "engine/interface/text/TextLayout.h"
#include "tests/fuzz/Fuzz.h"

namespace {

// Small ones of both kinds of outlines.
std::string FontFile(const char* name) {
  // With the error code, a failed lookup throws nothing, and a file that can't be opened gives an
  // empty string. From build/bin/program the folder is build/fonts.
  std::error_code error;
  auto folder = std::filesystem::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "fonts";
  std::ifstream file(folder / name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
}

}  // namespace

READER(Label, "<b>a</b> <color=#12345678>b<u color=red>c</u> <size=85%>d</size>",
       "<noparse><i></NOPARSE><br>x\n<link=\"a\">y</link>",
       "<indent=4%>\u2022 <nobr>a-b c</nobr></indent><sup>1</sup><sub>2", "\uFEE1\uFEFC\uFEB3 नमस्ते ไทย 👍🏽\u200D",
       "سلام (12) abc <b>مَرح</b>با, \u202Eבַּת", "a\r\n\t\xFF\xC0\xAF<mark") {
  // Kind 0 shows all, 1 ends in an ellipsis, 2 is upper case with a size fitted between 5 and 20,
  // and 3 is an ellipsis after two lines.
  for (int kind = 0; kind < 4; ++kind) {
    TextFormat format;
    format.upperCase = kind == 2;
    format.overflow = kind & 1 ? Overflow::Ellipsis : Overflow::Show;
    format.maxLines = kind == 3 ? 2 : 1000;
    if (kind == 2) {
      format.smallest = 5;
      format.largest = 20;
    }
    TextLayout layout;
    layout.Set(input, format);
    Vector2 free = layout.Measure(), narrow = layout.Measure(60);
    // A NaN fails these comparisons too.
    Check(free.x >= 0 && narrow.y >= 0);
    layout.Arrange({60, 50});
    Check(Text::IsValid(layout.text()));
    std::vector<Rect> covered;
    layout.Cover(0, layout.text().size(), covered);
    // Steps grow with the place, 0 to 8 one by one and then 10, 12, 14, 16, 19, so long texts stay
    // quick. A place may fall inside a character.
    for (size_t byte = 0; byte <= layout.text().size(); byte += 1 + byte / 8) {
      TextLayout::Caret caret = layout.CaretAt(byte);
      Check(layout.ByteAt({caret.x, caret.bottom}) <= layout.text().size());
      layout.LinkAt({caret.x, caret.bottom + 1});
    }
    for (const TextLayout::Glyph& glyph : layout.glyphs())
      Check(glyph.at <= layout.text().size() && std::isfinite(glyph.x));
  }
}

READER(Font, FontFile("NotoSansLycian-Regular.ttf"), FontFile("NotoSansHatran-Regular.ttf"),
       FontFile("NotoSansOgham-Regular.ttf")) {
  auto face = Face::Read("font", {reinterpret_cast<const uint8_t*>(input.data()), input.size()});
  if (!face) return;
  hb_buffer_t* buffer = hb_buffer_create();
  // Holds letters of Latin, Ogham, Lycian and Hatran, so each of the three fonts meets some of its
  // own.
  hb_buffer_add_utf8(buffer, "AV\u1681\u1682 \U00010281\U000108E1", -1, 0, -1);
  hb_buffer_guess_segment_properties(buffer);
  hb_shape(face->shaping(), buffer, nullptr, 0);
  hb_buffer_destroy(buffer);
  GlyphPixels pixels;
  for (uint16_t glyph = 0; glyph < 12; ++glyph) {
    if (face->Draw(glyph, 14.5f, 0.25f, pixels))
      Check(pixels.bytes.size() == static_cast<size_t>(pixels.width * pixels.height * (pixels.colored ? 4 : 1)));
  }
}
