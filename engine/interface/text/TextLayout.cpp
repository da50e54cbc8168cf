#include "engine/interface/text/TextLayout.h"

#include <unicode/ubrk.h>
#include <unicode/utext.h>
#include <unicode/utf8.h>

#include "engine/interface/text/Shaper.h"

namespace {

constexpr float Slack = 0.01f;  // lets a text fit the width that was measured for it

bool IsSpace(const std::string& text, uint32_t at) { return text[at] == ' ' || text[at] == '\t'; }

void AppendReversed(std::string_view text, std::string& into) {
  for (size_t end = text.size(); end > 0;) {
    size_t from = end - 1;
    while (from > 0 && (text[from] & 0xC0) == 0x80) --from;
    into += text.substr(from, end - from);
    end = from;
  }
}

}  // namespace

void TextLayout::Set(std::string_view text, const TextFormat& format) {
  source_ = text;
  format_ = format;
  if (!format.font) format_.font = &Font::Standard();
  SetAt(format.largest > 0 ? format.largest : format.size);
}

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
  if (format_.rightToLeft) Reverse();
  metrics_.clear();
  for (const Markup::Stretch& stretch : markup_.stretches) {
    const Markup::Look& one = stretch.look;
    const Face& face = Face::Get(format_.font->Cut(one.size, one.bold, one.italic));
    metrics_.push_back({face.ascent * one.size, face.descent * one.size});
  }
  Shape();
  spansWidth_ = -1;
}

// Each paragraph comes in the order of reading and is written from its end, so that its first words stand right.
void TextLayout::Reverse() {
  std::string& text = markup_.text;
  std::string turned;
  turned.reserve(text.size());
  std::vector<Markup::Stretch> stretches;
  auto& before = markup_.stretches;
  size_t last = 0;  // the stretch at the paragraph's beginning
  for (size_t from = 0; from <= text.size();) {
    size_t to = std::min(text.find('\n', from), text.size());
    size_t first = last;
    while (last + 1 < before.size() && before[last + 1].from < to) ++last;
    for (size_t i = last + 1; i-- > first;) {
      size_t begin = std::max<size_t>(before[i].from, from),
             end = i + 1 < before.size() ? std::min<size_t>(before[i + 1].from, to) : to;
      if (begin >= end) continue;
      stretches.push_back({static_cast<uint32_t>(turned.size()), before[i].look});
      AppendReversed(std::string_view(text).substr(begin, end - begin), turned);
    }
    if (to < text.size()) turned += '\n';
    from = to + 1;
  }
  if (stretches.empty()) stretches.push_back(before.front());
  stretches.front().from = 0;
  text = std::move(turned);
  before = std::move(stretches);
}

float TextLayout::Spacing(uint32_t look) const {
  return format_.letterSpacing / 100 * markup_.stretches[look].look.size;
}

void TextLayout::Shape() {
  const std::string& text = markup_.text;
  const auto& stretches = markup_.stretches;
  shaped_.clear();
  paragraphs_.clear();
  breaks_.clear();
  size_t look = 0;
  auto lookEnd = [&](size_t i) { return i + 1 < stretches.size() ? stretches[i + 1].from : text.size(); };
  for (size_t from = 0; from <= text.size();) {
    size_t to = std::min(text.find('\n', from), text.size());
    Paragraph paragraph{static_cast<uint32_t>(shaped_.size()), 0, static_cast<uint32_t>(from),
                        static_cast<uint32_t>(to), false};
    for (size_t at = from; at < to;) {
      while (lookEnd(look) <= at) ++look;
      // Colours don't part letters, sizes and weights do.
      const Markup::Look& first = stretches[look].look;
      size_t last = look, end = std::min(lookEnd(look), to);
      while (end < to) {
        const Markup::Look& next = stretches[last + 1].look;
        if (next.bold != first.bold || next.italic != first.italic || next.size != first.size ||
            next.rise != first.rise)
          break;
        end = std::min(lookEnd(++last), to);
      }
      // In pieces, so that a change in a long text is found again elsewhere.
      if (end - at > 240) {
        size_t space = text.find(' ', at + 160);
        end = std::min({end, space == std::string::npos ? end : space + 1, at + 800});
        while (end < to && (text[end] & 0xC0) == 0x80) ++end;
      }
      const Shaped& shaped = Shaper::Shape(std::string_view(text).substr(at, end - at),
                                           {format_.font, first.size, first.bold, first.italic, format_.evenDigits});
      size_t size = shaped.glyphs.size(), begin = shaped_.size(), own = look;
      shaped_.resize(begin + size);
      for (size_t i = 0; i < size; ++i) {
        const Shaped::Glyph& glyph = shaped.glyphs[i];
        auto byte = static_cast<uint32_t>(at) + glyph.at;
        while (lookEnd(own) <= byte) ++own;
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
  std::string read;
  if (format_.rightToLeft) {
    AppendReversed(text, read);
    text = read;
  }
  UErrorCode error = U_ZERO_ERROR;
  UText source = UTEXT_INITIALIZER;
  utext_openUTF8(&source, text.data(), static_cast<int64_t>(text.size()), &error);
  ubrk_setUText(breaker, &source, &error);
  auto unbroken = [&](uint32_t glyph) { return markup_.stretches[shaped_[glyph].look].look.unbroken; };
  auto mark = [&](uint32_t glyph, uint32_t byte) {
    if (glyph > paragraph.firstGlyph && glyph < paragraph.endGlyph && shaped_[glyph].at == byte &&
        !(unbroken(glyph) && unbroken(glyph - 1))) {
      breaks_[glyph] = 1;
    }
  };
  uint32_t up = paragraph.firstGlyph, down = paragraph.endGlyph;
  for (int32_t at = ubrk_next(breaker); at != UBRK_DONE; at = ubrk_next(breaker)) {
    if (format_.rightToLeft) {
      uint32_t byte = paragraph.to - static_cast<uint32_t>(at);
      while (down > paragraph.firstGlyph && shaped_[down - 1].at >= byte) --down;
      mark(down, byte);
    } else {
      uint32_t byte = paragraph.from + static_cast<uint32_t>(at);
      while (up < paragraph.endGlyph && shaped_[up].at < byte) ++up;
      mark(up, byte);
    }
  }
  utext_close(&source);
}

float TextLayout::IndentOf(uint32_t look, float width) const {
  float indent = markup_.stretches[look].look.indent;
  return indent >= 0 ? indent : width < Unlimited ? -indent * width : 0;
}

uint32_t TextLayout::LookAt(size_t byte) const { return static_cast<uint32_t>(markup_.IndexAt(byte)); }

void TextLayout::AddSpan(const Paragraph& paragraph, uint32_t first, uint32_t end, float width) {
  Span span{first, end, paragraph.from, paragraph.to, width, 0, 0};
  if (first > paragraph.firstGlyph) span.from = shaped_[first].at;
  if (end < paragraph.endGlyph) span.to = shaped_[end].at;
  auto add = [&](uint32_t look) {
    span.ascent = std::max(span.ascent, metrics_[look].ascent);
    span.descent = std::max(span.descent, metrics_[look].descent);
  };
  for (uint32_t i = first; i < end; ++i) {
    if (i == first || shaped_[i].look != shaped_[i - 1].look) add(shaped_[i].look);
  }
  if (first == end) add(LookAt(paragraph.from));
  spans_.push_back(span);
}

void TextLayout::BreakParagraph(Paragraph& paragraph, float width, size_t most) {
  const bool back = format_.rightToLeft;
  const uint32_t count = paragraph.endGlyph - paragraph.firstGlyph;
  // Counted in the order of reading: the n-th glyph, and the boundary after n glyphs.
  auto glyph = [&](uint32_t n) { return back ? paragraph.endGlyph - 1 - n : paragraph.firstGlyph + n; };
  auto boundary = [&](uint32_t n) { return back ? paragraph.endGlyph - n : paragraph.firstGlyph + n; };
  auto add = [&](uint32_t from, uint32_t to, float size) {
    AddSpan(paragraph, std::min(boundary(from), boundary(to)), std::max(boundary(from), boundary(to)), size);
  };
  uint32_t start = 0;
  while (spans_.size() < most) {
    float pen = 0, seen = 0, seenAtBreak = 0, seenBefore = 0;
    uint32_t lastBreak = start, cluster = start, n = start;
    for (; n < count; ++n) {
      const Glyph& one = shaped_[glyph(n)];
      bool begins = n == start || shaped_[glyph(n - 1)].at != one.at;
      if (begins) {
        cluster = n;
        seenBefore = seen;
      }
      if (n == start || shaped_[glyph(n - 1)].look != one.look) pen = std::max(pen, IndentOf(one.look, width));
      if (paragraph.breaksFound && n > start && breaks_[boundary(n)]) {
        lastBreak = n;
        seenAtBreak = seen;
      }
      pen += one.advance;
      if (IsSpace(markup_.text, one.at)) continue;
      seen = std::max(seen, pen - (one.advance > 0 ? Spacing(one.look) : 0));
      if (seen <= width + Slack || !format_.wrap) continue;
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
      if (cluster > start) {  // a word longer than the line
        lastBreak = cluster;
        seenAtBreak = seenBefore;
        break;
      }
    }
    if (n >= count) return add(start, count, seen);
    add(start, lastBreak, seenAtBreak);
    start = lastBreak;
  }
}

void TextLayout::BreakLines(float width, size_t most) {
  if (!format_.wrap &&
      std::none_of(markup_.stretches.begin(), markup_.stretches.end(), [](auto& s) { return s.look.indent < 0; }))
    width = Unlimited;
  most =
      std::min(most, static_cast<size_t>(std::max(format_.maxLines, 1)) + 1);  // one more shows that some are left out
  if (spansWidth_ == width && (spansMost_ == most || spans_.size() < spansMost_)) return;
  spansWidth_ = width;
  spansMost_ = most;
  spans_.clear();
  for (Paragraph& paragraph : paragraphs_) {
    if (spans_.size() >= most) break;
    BreakParagraph(paragraph, width, most);
  }
}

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
  return SizeOfSpans(std::min(spans_.size(), static_cast<size_t>(std::max(format_.maxLines, 1))));
}
