/*
 * Lays out marked-up text as lines. Set stores source and format, and SetAt reads the markup for
 * one size, gathers the line metrics of each look and shapes all paragraphs into one list of
 * glyphs. Lines are made later, when a width is known: BreakLines fills spans_, and keeps them
 * until the width, the line limit or the text calls for others. Glyphs, looks and metrics refer to
 * each other by index, so markup, metrics and glyphs must be renewed together, in that order.
 */
#include "engine/interface/text/TextLayout.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

#include "engine/interface/text/RightToLeft.h"
#include "engine/interface/text/Shaper.h"

namespace {

constexpr float Slack = 0.01f;  // lets a text fit the width that was measured for it

// None must stay 0, because breaks_ is filled with zeros before any break is marked.
enum Break : uint8_t { None, Usual, Worse };  // the last: only where a line has no other

bool IsSpace(const std::string& text, uint32_t at) { return text[at] == ' ' || text[at] == '\t'; }

// "parlez-vous", "e-mails": a few letters alone on the next line are hard to understand.
bool IsShortEnd(std::string_view text, size_t at) {
  // Counting stops at the fifth letter: "vous" gives 4 and is short, "mails" gives 5 and is not. A
  // digit right after the hyphen gives 0, which is not short either.
  constexpr int Most = 4;
  if (at == 0 || text[at - 1] != '-') return false;
  int letters = 0;
  for (auto next = static_cast<int32_t>(at); next < static_cast<int32_t>(text.size()) && letters <= Most; ++letters) {
    UChar32 letter = 0;
    U8_NEXT(text.data(), next, static_cast<int32_t>(text.size()), letter);
    if (letter < 0 || !u_isalpha(letter)) break;
  }
  return letters > 0 && letters <= Most;
}

}  // namespace

void TextLayout::Set(std::string_view text, const TextFormat& format) {
  source_ = text;
  format_ = format;
  // From here on format_.font is not null, and shaping and metrics use it without asking.
  if (!format.font) format_.font = &Font::Standard();
  SetAt(format.largest > 0 ? format.largest : format.size);
}

// Needs only source_ and format_, so the same text can be set at another size. The markup is read
// again because its looks carry sizes in units.
void TextLayout::SetAt(float size) {
  size_ = size;
  Markup::Look look;
  look.bold = format_.bold;
  look.italic = format_.italic;
  look.underlined = format_.underlined;
  look.struck = format_.struck;
  look.color = look.ruleColor = format_.color;
  look.size = size;
  markup_.Read(source_, look, format_.tags, format_.upperCase);
  metrics_.clear();
  for (const Markup::Stretch& stretch : markup_.stretches) {
    const Markup::Look& one = stretch.look;
    const Face& face = Face::Get(format_.font->Cut(one.size, one.bold, one.italic));
    metrics_.push_back({face.ascent * one.size, face.descent * one.size});
  }
  Shape();
  // Marks the spans as outdated: they hold glyph indices of the former shaping.
  spansWidth_ = -1;
}

// Letter spacing is a percentage of the size: 5 at size 20 gives 1 unit.
float TextLayout::Spacing(uint32_t look) const {
  return format_.letterSpacing / 100 * markup_.stretches[look].look.size;
}

// Splits the text at line feeds, and each paragraph into pieces of one weight, slant, size, rise
// and direction, which are shaped one by one. Looks and glyphs are walked forward only, as both
// are in byte order.
void TextLayout::Shape() {
  const std::string& text = markup_.text;
  const auto& stretches = markup_.stretches;
  shaped_.clear();
  paragraphs_.clear();
  breaks_.clear();
  levels_.clear();
  std::vector<uint8_t> levels;
  size_t look = 0;
  auto lookEnd = [&](size_t i) { return i + 1 < stretches.size() ? stretches[i + 1].from : text.size(); };
  // The "<=" gives an empty text, or one that ends in a line feed, a last empty paragraph. "a"
  // with a line feed thus has two.
  for (size_t from = 0; from <= text.size();) {
    size_t to = std::min(text.find('\n', from), text.size());
    Paragraph paragraph{static_cast<uint32_t>(shaped_.size()),
                        0,
                        static_cast<uint32_t>(from),
                        static_cast<uint32_t>(to),
                        false,
                        RightToLeft::Levels(std::string_view(text).substr(from, to - from), levels) % 2 == 1};
    if (!levels.empty()) {
      // Paragraphs without levels of their own keep the zeros from this resize, which read from
      // the left.
      levels_.resize(text.size());
      std::ranges::copy(levels, levels_.begin() + static_cast<ptrdiff_t>(from));
    }
    for (size_t at = from; at < to;) {
      while (lookEnd(look) <= at) ++look;
      // Colours don't part letters, sizes and weights do.
      const Markup::Look& first = stretches[look].look;
      size_t last = look, end = std::min(lookEnd(look), to);
      while (end < to) {
        // There is a next stretch, since the last one ends with the text and "end" is still before
        // that.
        const Markup::Look& next = stretches[last + 1].look;
        if (next.bold != first.bold || next.italic != first.italic || next.size != first.size ||
            next.rise != first.rise)
          break;
        end = std::min(lookEnd(++last), to);
      }
      if (!levels.empty()) {
        // All bytes of a character share a level, so this cut cannot split one. Setting the end
        // also ends the loop.
        for (size_t next = at + 1; next < end; ++next) {
          if (IsBack(next) != IsBack(at)) end = next;
        }
      }
      // In pieces, so that a change in a long text is found again elsewhere.
      if (end - at > 240) {
        size_t space = text.find(' ', at + 160);
        // A run of 500 bytes with its first late space at 170 is cut at 171. Without a space 800
        // bytes is the limit, plus up to 3 to finish a character, which stays below the 1000 that
        // Shaper still remembers.
        end = std::min({end, space == std::string::npos ? end : space + 1, at + 800});
        while (end < to && (text[end] & 0xC0) == 0x80) ++end;
      }
      const Shaped& shaped =
          Shaper::Shape(std::string_view(text).substr(at, end - at),
                        {format_.font, first.size, first.bold, first.italic, format_.evenDigits, IsBack(at)});
      // A piece can span several colours, so each glyph looks up its own stretch.
      size_t size = shaped.glyphs.size(), begin = shaped_.size(), own = look;
      shaped_.resize(begin + size);
      for (size_t i = 0; i < size; ++i) {
        const Shaped::Glyph& glyph = shaped.glyphs[i];
        auto byte = static_cast<uint32_t>(at) + glyph.at;
        while (lookEnd(own) <= byte) ++own;
        // Of glyphs that share a byte only the last may get letter spacing, so that one letter is
        // not spaced twice.
        bool ends = i + 1 == size || shaped.glyphs[i + 1].at != glyph.at;
        shaped_[begin + i] = {
            byte,
            static_cast<uint32_t>(own),
            glyph.face,
            glyph.glyph,
            glyph.x * first.size,
            glyph.y * first.size + first.rise,
            glyph.advance * first.size + (ends && glyph.advance > 0 ? Spacing(static_cast<uint32_t>(own)) : 0),
            0};
      }
      at = end;
    }
    paragraph.endGlyph = static_cast<uint32_t>(shaped_.size());
    paragraphs_.push_back(paragraph);
    from = to + 1;
  }
}

// ---- lines

void TextLayout::FindBreaks(const Paragraph& paragraph) {
  static UBreakIterator* breaker = [] {
    UErrorCode error = U_ZERO_ERROR;
    return ubrk_open(UBRK_LINE, "en", nullptr, 0, &error);
  }();
  if (!breaker) return;
  std::string_view text = std::string_view(markup_.text).substr(paragraph.from, paragraph.to - paragraph.from);
  UErrorCode error = U_ZERO_ERROR;
  UText source = UTEXT_INITIALIZER;
  utext_openUTF8(&source, text.data(), static_cast<int64_t>(text.size()), &error);
  ubrk_setUText(breaker, &source, &error);
  auto unbroken = [&](uint32_t glyph) { return markup_.stretches[shaped_[glyph].look].look.unbroken; };
  // A break at a glyph means that a line may begin with it. It is refused at either end of the
  // paragraph, inside a ligature, where no glyph starts at that byte, and between two glyphs that
  // are both unbroken.
  auto mark = [&](uint32_t glyph, uint32_t byte, Break kind) {
    if (glyph > paragraph.firstGlyph && glyph < paragraph.endGlyph && shaped_[glyph].at == byte &&
        !(unbroken(glyph) && unbroken(glyph - 1))) {
      breaks_[glyph] = kind;
    }
  };
  constexpr std::string_view Between = "·";  // two facts: it ends a line, and never begins one
  uint32_t glyph = paragraph.firstGlyph;
  for (int32_t at = ubrk_next(breaker); at != UBRK_DONE; at = ubrk_next(breaker)) {
    if (text.substr(static_cast<size_t>(at)).starts_with(Between)) continue;
    uint32_t byte = paragraph.from + static_cast<uint32_t>(at);
    while (glyph < paragraph.endGlyph && shaped_[glyph].at < byte) ++glyph;
    mark(glyph, byte, IsShortEnd(text, static_cast<size_t>(at)) ? Worse : Usual);
  }
  utext_close(&source);
}

// A share of -0.04 at width 500 gives 20 units. Without a limit there is nothing to take a share
// of, so it gives 0.
float TextLayout::IndentOf(uint32_t look, float width) const {
  float indent = markup_.stretches[look].look.indent;
  return indent >= 0 ? indent : width < Unlimited ? -indent * width : 0;
}

uint32_t TextLayout::LookAt(size_t byte) const { return static_cast<uint32_t>(markup_.IndexAt(byte)); }

void TextLayout::AddSpan(const Paragraph& paragraph, uint32_t first, uint32_t end, float width) {
  Span span{first, end, paragraph.from, paragraph.to, width, 0, 0, paragraph.back};
  // Inner edges come from glyphs and outer ones from the paragraph, so the spans of a paragraph
  // join without gaps.
  if (first > paragraph.firstGlyph) span.from = shaped_[first].at;
  if (end < paragraph.endGlyph) span.to = shaped_[end].at;
  auto add = [&](uint32_t look) {
    span.ascent = std::max(span.ascent, metrics_[look].ascent);
    span.descent = std::max(span.descent, metrics_[look].descent);
  };
  for (uint32_t i = first; i < end; ++i) {
    if (i == first || shaped_[i].look != shaped_[i - 1].look) add(shaped_[i].look);
  }
  // An empty line has no glyphs, but takes its height from the look that holds at its place.
  if (first == end) add(LookAt(paragraph.from));
  spans_.push_back(span);
}

// Fills lines greedily. The pen counts everything, while "seen" leaves out spaces and the last
// letter spacing, so that trailing spaces cannot cause a break. With advances of 10 and width 50,
// "aaa bbb" overflows at the last b, and the first line ends before "bbb" with width 30.
void TextLayout::BreakParagraph(Paragraph& paragraph, float width, size_t most) {
  const uint32_t end = paragraph.endGlyph;
  uint32_t start = paragraph.firstGlyph;
  while (spans_.size() < most) {
    float pen = 0, seen = 0, seenAtBreak = 0, seenBefore = 0;
    uint32_t lastBreak = start, cluster = start, n = start;
    for (; n < end; ++n) {
      const Glyph& one = shaped_[n];
      bool begins = n == start || shaped_[n - 1].at != one.at;
      if (begins) {
        cluster = n;
        seenBefore = seen;
      }
      // An indent moves the pen forward to its place, but never back over what is already written.
      if (n == start || shaped_[n - 1].look != one.look) pen = std::max(pen, IndentOf(one.look, width));
      if (paragraph.breaksFound && n > start && (breaks_[n] == Usual || (breaks_[n] == Worse && lastBreak == start))) {
        lastBreak = n;
        seenAtBreak = seen;
      }
      pen += one.advance;
      if (IsSpace(markup_.text, one.at)) continue;
      seen = std::max(seen, pen - (one.advance > 0 ? Spacing(one.look) : 0));
      if (seen <= width + Slack || !format_.wrap) continue;
      // The first overflow finds the breaks of the paragraph and starts the line anew. The loop's
      // increment brings n back to start, even from the wrapped value when start is 0. Later
      // widths reuse the breaks until the text is shaped again.
      if (!paragraph.breaksFound) {  // only texts that are too wide need to know
        if (breaks_.size() != shaped_.size() + 1) breaks_.assign(shaped_.size() + 1, 0);
        FindBreaks(paragraph);
        paragraph.breaksFound = true;
        lastBreak = start;
        n = start - 1;
        pen = seen = 0;
        continue;
      }
      if (lastBreak > start) break;
      // The line ends before the cluster that overflowed. If that is the first one it stays, so
      // each line takes at least one cluster and the loop moves on.
      if (cluster > start) {  // a word longer than the line
        lastBreak = cluster;
        seenAtBreak = seenBefore;
        break;
      }
    }
    if (n >= end) return AddSpan(paragraph, start, end, seen);
    AddSpan(paragraph, start, lastBreak, seenAtBreak);
    start = lastBreak;
  }
}

void TextLayout::BreakLines(float width, size_t most) {
  // Without wrapping or relative indents the width changes nothing, so one value lets the same
  // spans serve all widths.
  if (!format_.wrap &&
      std::none_of(markup_.stretches.begin(), markup_.stretches.end(), [](auto& s) { return s.look.indent < 0; }))
    width = Unlimited;
  most =
      std::min(most, static_cast<size_t>(std::max(format_.maxLines, 1)) + 1);  // one more shows that some are left out
  // Fewer spans than the former limit means that all lines were found, which answers any other
  // limit as well. There may then be more spans than asked for, so callers must limit their count.
  if (spansWidth_ == width && (spansMost_ == most || spans_.size() < spansMost_)) return;
  spansWidth_ = width;
  spansMost_ = most;
  spans_.clear();
  for (Paragraph& paragraph : paragraphs_) {
    if (spans_.size() >= most) break;
    BreakParagraph(paragraph, width, most);
  }
}

// The count must not exceed the spans. Gaps lie only between lines: three lines of 16 with gaps of
// 2 are 52 high.
Vector2 TextLayout::SizeOfSpans(size_t count) const {
  Vector2 size;
  for (size_t i = 0; i < count; ++i) {
    size.x = std::max(size.x, spans_[i].width);
    size.y += spans_[i].ascent + spans_[i].descent + (i ? GapBetweenLines() : 0);
  }
  return size;
}

Vector2 TextLayout::Measure(float width) {
  BreakLines(width, std::numeric_limits<size_t>::max());
  // Leaves out the extra line that BreakLines may have added; a maxLines below 1 counts as 1.
  return SizeOfSpans(std::min(spans_.size(), static_cast<size_t>(std::max(format_.maxLines, 1))));
}
