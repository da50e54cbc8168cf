#pragma once
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "engine/interface/text/Font.h"
#include "engine/interface/text/Markup.h"

enum class AlignX : uint8_t { Left, Center, Right };
enum class AlignY : uint8_t { Top, Middle, Bottom };
enum class Overflow : uint8_t { Show, Ellipsis };

// How a text is to be set. Sizes are in units; spacings in hundredths of the font size.
struct TextFormat {
  const Font* font = &Font::Standard();
  float size = 16;
  Color color{1, 1, 1, 1};
  bool bold = false, italic = false, underlined = false, struck = false, upperCase = false, evenDigits = false;
  bool tags = true;  // read as markup
  bool wrap = true;
  Overflow overflow = Overflow::Show;
  AlignX alignX = AlignX::Left;
  AlignY alignY = AlignY::Top;
  int maxLines = std::numeric_limits<int>::max();
  float letterSpacing = 0, lineSpacing = 0;
  float smallest = 0, largest = 0;  // above 0: as large as the area allows, between these
  bool operator==(const TextFormat&) const = default;
};

// A text with its letters in their places. Measuring needs no drawing and no area. Each paragraph runs in the direction
// of its first letter; Arabic and Hebrew read from the right wherever they stand.
// Places count from the lower left corner of the area, upwards. Bytes are those of `text()`.
class TextLayout {
 public:
  static constexpr float Unlimited = std::numeric_limits<float>::max();

  void Set(std::string_view text, const TextFormat& format);
  Vector2 Measure(float width = Unlimited);  // what it would take; `width` only matters if it wraps
  void Arrange(Vector2 area);

  struct Glyph {
    uint32_t at;    // its byte
    uint32_t look;  // in markup().stretches
    Face::Id face;
    uint16_t glyph;
    float x, y;  // of its origin on the baseline, once arranged
    float advance;
    float pen;  // where its advance begins
  };
  struct Line {
    uint32_t firstGlyph, endGlyph;
    uint32_t from, to;  // its bytes, without the line feed
    float left, width, baseline, ascent, descent;
  };
  const std::vector<Glyph>& glyphs() const { return placed_; }
  const std::vector<Line>& lines() const { return lines_; }
  const Markup& markup() const { return markup_; }
  const std::string& text() const { return markup_.text; }
  float size() const { return size_; }   // of the font; differs from the format's when it fits itself
  bool cut() const { return cut_; }      // some of it is left out
  size_t BytesOf(int characters) const;  // of the first so many characters

  struct Caret {
    float x, bottom, top;
    int line;
  };
  Caret CaretAt(size_t byte) const;
  size_t ByteAt(Vector2 point) const;  // the place between two letters that is nearest
  // The rectangles that a stretch covers, line by line.
  void Cover(size_t from, size_t to, std::vector<Rect>& into) const;
  const std::string* LinkAt(Vector2 point) const;  // none beside links

 private:
  struct Paragraph {
    uint32_t firstGlyph, endGlyph, from, to;
    bool breaksFound, back;  // back: it runs from the right
  };
  struct Span {  // a line before it is placed, its glyphs in the order of the text
    uint32_t firstGlyph, endGlyph, from, to;
    float width, ascent, descent;
    bool back;
  };
  struct Metrics {
    float ascent, descent;
  };
  void SetAt(float size);
  void Shape();
  bool IsBack(size_t byte) const { return byte < levels_.size() && levels_[byte] % 2 == 1; }
  void OrderAsSeen(std::vector<Glyph>& glyphs, size_t dots, bool back) const;
  void FindBreaks(const Paragraph& paragraph);
  void BreakLines(float width, size_t most);
  void BreakParagraph(Paragraph& paragraph, float width, size_t most);
  void AddSpan(const Paragraph& paragraph, uint32_t first, uint32_t end, float width);
  uint32_t LookAt(size_t byte) const;
  float IndentOf(uint32_t look, float width) const;
  float Spacing(uint32_t look) const;
  float GapBetweenLines() const { return format_.lineSpacing / 100 * size_; }
  Vector2 SizeOfSpans(size_t count) const;
  bool Fits(Vector2 area);
  void Place(Vector2 area);
  float CutLine(float width, std::vector<Glyph>& glyphs, const Span& span, size_t& dots);
  struct Letter {  // a character, or several that are drawn as one
    uint32_t at, to;
    float left, right;
    bool back;
  };
  Letter LetterAt(const Line& line, uint32_t glyph) const;

  std::string source_;
  TextFormat format_;
  Markup markup_;
  float size_ = 0;
  std::vector<Glyph> shaped_, placed_;  // as the text is read; as it is seen
  std::vector<uint8_t> levels_;         // of each byte, see RightToLeft; empty when nothing is read from the right
  std::vector<Paragraph> paragraphs_;
  std::vector<Metrics> metrics_;  // of each look
  std::vector<uint8_t> breaks_;   // whether a line may end before a glyph
  bool cut_ = false;
  std::vector<Span> spans_;
  float spansWidth_ = -1;  // for which they were made
  size_t spansMost_ = 0;
  std::vector<Line> lines_;
};
