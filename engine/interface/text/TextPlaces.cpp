#include <unicode/ubidi.h>

#include "engine/interface/text/EvenLines.h"
#include "engine/interface/text/Shaper.h"
#include "engine/interface/text/TextLayout.h"

// The second half of TextLayout: where the letters of the lines stand, and what is found at a point.

namespace {
constexpr float Tolerance = 0.01f;
}

bool TextLayout::Fits(Vector2 area) {
  BreakLines(format_.wrap ? area.x : Unlimited, std::numeric_limits<size_t>::max());
  if (spans_.size() > static_cast<size_t>(std::max(format_.maxLines, 1))) return false;
  Vector2 size = SizeOfSpans(spans_.size());
  if (size.x > area.x + Tolerance || size.y > area.y + Tolerance) return false;
  for (const Span& span : spans_) {  // no word may be parted
    uint32_t end = span.endGlyph;
    if (end > 0 && end < breaks_.size() && end < shaped_.size() && markup_.text[shaped_[end].at - 1] != '\n' &&
        !breaks_[end])
      return false;
  }
  return true;
}

void TextLayout::Arrange(Vector2 area) {
  if (format_.largest > 0) {  // in half units, from a size that surely fits to one that may not
    int low = static_cast<int>(std::ceil(std::max(format_.smallest, 1.0f) * 2)),
        high = static_cast<int>(format_.largest * 2);
    SetAt(static_cast<float>(std::max(high, low)) / 2);
    if (!Fits(area)) {
      while (high - low > 1) {
        int middle = (low + high) / 2;
        SetAt(static_cast<float>(middle) / 2);
        (Fits(area) ? low : high) = middle;
      }
      SetAt(static_cast<float>(low) / 2);
    }
  }
  Place(area);
}

void TextLayout::Place(Vector2 area) {
  const bool ellipsis = format_.overflow == Overflow::Ellipsis;
  // No more lines than could be seen: a text may be a hundred times too long.
  size_t most = std::numeric_limits<size_t>::max();
  if (ellipsis) {
    float lowest = Unlimited;
    for (const Metrics& one : metrics_) lowest = std::min(lowest, one.ascent + one.descent + GapBetweenLines());
    if (lowest > 0.1f) most = static_cast<size_t>(std::clamp(area.y / lowest, 0.0f, 1e6f)) + 2;
  }
  BreakLines(area.x, most);

  const size_t needed = spans_.size();
  const auto fits = [&](float width) {
    return Fits({width, ellipsis ? area.y : Unlimited}) && spans_.size() == needed;
  };
  const auto endsInOneWord = [&] {
    const std::string_view last = std::string_view(markup_.text).substr(spans_.back().from);
    return last.substr(0, last.find_last_not_of(' ') + 1).find(' ') == std::string_view::npos;
  };
  if (EvenLines::Wanted() && needed > 1 && paragraphs_.size() == 1 && fits(area.x) && endsInOneWord() &&
      std::ranges::none_of(markup_.stretches, [](const auto& one) { return one.look.indent != 0; })) {
    constexpr size_t Short = 4;  // lines
    if (format_.alignX == AlignX::Center && needed <= Short) {
      float low = area.x / 2, high = area.x;  // half the width would take more lines
      while (high - low > 1) {
        const float middle = (low + high) / 2;
        (fits(middle) ? high : low) = middle;
      }
      BreakLines(high, most);
    } else {  // the word above the last one joins it, if both have room there and the longer line stays above
      const auto isSpace = [&](uint32_t glyph) { return markup_.text[shaped_[glyph].at] == ' '; };
      const auto widthOf = [&](uint32_t first, uint32_t end) {
        float pen = 0, seen = 0;
        for (uint32_t i = first; i < end; ++i) {
          pen += shaped_[i].advance;
          if (!isSpace(i)) seen = pen - Spacing(shaped_[i].look);
        }
        return seen;
      };
      const Span above = spans_[needed - 2], last = spans_.back();
      uint32_t word = above.endGlyph - 1;
      while (word > above.firstGlyph && !(breaks_[word] && isSpace(word - 1))) --word;
      const float together = widthOf(word, last.endGlyph), left = widthOf(above.firstGlyph, word);
      if (word > above.firstGlyph && together <= std::min(left, area.x)) {
        spans_.resize(needed - 2);
        AddSpan(paragraphs_.front(), above.firstGlyph, word, left);
        AddSpan(paragraphs_.front(), word, last.endGlyph, together);
        spansWidth_ = -1;  // they aren't those of any width
      }
    }
  }

  size_t count = std::min(spans_.size(), static_cast<size_t>(std::max(format_.maxLines, 1)));
  if (ellipsis) {
    while (count > 1 && SizeOfSpans(count).y > area.y + Tolerance) --count;
  }
  cut_ = count < spans_.size();
  lines_.clear();
  placed_.clear();
  placed_.reserve(shaped_.size());
  float height = SizeOfSpans(count).y;
  float top = format_.alignY == AlignY::Top      ? area.y
              : format_.alignY == AlignY::Middle ? (area.y + height) / 2
                                                 : height;
  std::vector<Glyph> own;
  for (size_t i = 0; i < count; ++i) {
    const Span& span = spans_[i];
    std::span<const Glyph> glyphs(shaped_.data() + span.firstGlyph, span.endGlyph - span.firstGlyph);
    float width = span.width;
    size_t dots = 0;
    const bool cuts = ellipsis && ((i + 1 == count && cut_) || width > area.x + Tolerance);
    if (cuts || !levels_.empty()) {
      own.assign(glyphs.begin(), glyphs.end());
      if (cuts) {
        width = CutLine(area.x, own, span, dots);
        cut_ = true;
      }
      if (!levels_.empty()) OrderAsSeen(own, dots, span.back);
      glyphs = own;
    }
    Line line{static_cast<uint32_t>(placed_.size()),
              0,
              span.from,
              span.to,
              0,
              width,
              top - span.ascent,
              span.ascent,
              span.descent};
    float free = format_.alignX == AlignX::Left ? 0 : format_.alignX == AlignX::Center ? 0.5f : 1.0f;
    // In a column of names, one that is too long begins where the others do.
    if (free == 0.5f && cuts && span.width > area.x) free = span.back ? 1 : 0;
    line.left = (area.x - width) * free;
    float pen = line.left;
    // Blanks at the end hang over the edge, which is the left one when the text runs to the left. A text that is cut
    // ends in dots.
    if (span.back && !cuts) {
      for (size_t n = 0; n < glyphs.size() && markup_.text[glyphs[n].at] == ' '; ++n) pen -= glyphs[n].advance;
    }
    uint32_t look = ~0u;
    for (const Glyph& glyph : glyphs) {
      if (glyph.look != look) {
        look = glyph.look;
        if (!span.back) pen = std::max(pen, line.left + IndentOf(look, area.x));
      }
      Glyph& placed = placed_.emplace_back(glyph);
      placed.pen = pen;
      placed.x += pen;
      placed.y += line.baseline;
      pen += glyph.advance;
    }
    line.endGlyph = static_cast<uint32_t>(placed_.size());
    lines_.push_back(line);
    top -= span.ascent + span.descent + GapBetweenLines();
  }
}

// Leaves out letters at the end of reading until three dots fit behind the rest.
float TextLayout::CutLine(float width, std::vector<Glyph>& glyphs, const Span& span, size_t& dotsAdded) {
  uint32_t look = glyphs.empty() ? LookAt(span.from) : glyphs.back().look;
  Shaped dots;
  auto dotsFor = [&](uint32_t of) {
    const Markup::Look& one = markup_.stretches[of].look;
    dots = Shaper::Shape("\xE2\x80\xA6", {format_.font, one.size, one.bold, one.italic});
    return dots.width * one.size;
  };
  float dotsWidth = dotsFor(look);
  std::vector<float> pens{0};  // after so many glyphs
  uint32_t last = ~0u;
  for (const Glyph& glyph : glyphs) {
    float pen = pens.back();
    if (glyph.look != last) {
      last = glyph.look;
      pen = std::max(pen, IndentOf(last, width));
    }
    pens.push_back(pen + glyph.advance);
  }
  size_t kept = glyphs.size();
  // Nor does a full stop stand before the dots: it would read as a fourth.
  auto blank = [&](size_t i) { return markup_.text[glyphs[i].at] == ' ' || markup_.text[glyphs[i].at] == '.'; };
  while (kept > 0 && (pens[kept] + dotsWidth > width + Tolerance || blank(kept - 1) ||
                      (kept < glyphs.size() && glyphs[kept].at == glyphs[kept - 1].at))) {
    --kept;
    if (kept > 0 && glyphs[kept - 1].look != look) {
      look = glyphs[kept - 1].look;
      dotsWidth = dotsFor(look);
    }
  }
  uint32_t at = kept < glyphs.size() ? glyphs[kept].at : span.to;
  if (at >= markup_.text.size()) at = markup_.text.empty() ? 0 : static_cast<uint32_t>(markup_.text.size() - 1);
  float total = pens[kept] + dotsWidth;
  glyphs.resize(kept);
  const Markup::Look& style = markup_.stretches[look].look;
  for (const Shaped::Glyph& dot : dots.glyphs) {
    glyphs.push_back({at, look, dot.face, dot.glyph, dot.x * style.size, dot.y * style.size + style.rise,
                      dot.advance * style.size, 0});
  }
  dotsAdded = dots.glyphs.size();
  return total;
}

// Turns text that is read from the right, letter by letter; several glyphs of one letter keep their order. Blanks and
// dots at the end of a line go where its paragraph goes.
void TextLayout::OrderAsSeen(std::vector<Glyph>& glyphs, size_t dots, bool back) const {
  std::vector<uint32_t> begins;  // of the letters
  std::vector<UBiDiLevel> levels;
  const size_t text = glyphs.size() - dots;
  for (size_t i = 0; i < glyphs.size(); ++i) {
    if (i > 0 && i < text && glyphs[i].at == glyphs[i - 1].at) continue;
    begins.push_back(static_cast<uint32_t>(i));
    levels.push_back(i < text ? levels_[glyphs[i].at] : UBiDiLevel{back});
  }
  for (size_t i = levels.size(); i-- > 0 && (begins[i] >= text || markup_.text[glyphs[begins[i]].at] == ' ');)
    levels[i] = back;
  if (std::ranges::none_of(levels, [](UBiDiLevel level) { return level % 2 == 1; })) return;
  std::vector<int32_t> order(levels.size());
  ubidi_reorderVisual(levels.data(), static_cast<int32_t>(levels.size()), order.data());
  std::vector<Glyph> seen;
  seen.reserve(glyphs.size());
  for (int32_t letter : order) {
    const auto at = static_cast<size_t>(letter);
    const size_t end = at + 1 < begins.size() ? begins[at + 1] : glyphs.size();
    seen.insert(seen.end(), glyphs.begin() + begins[at], glyphs.begin() + static_cast<ptrdiff_t>(end));
  }
  glyphs = std::move(seen);
}

// ---- what is where

size_t TextLayout::BytesOf(int characters) const {
  size_t at = 0;
  for (; characters > 0 && at < markup_.text.size(); --characters) {
    do ++at;
    while (at < markup_.text.size() && (markup_.text[at] & 0xC0) == 0x80);
  }
  return at;
}

TextLayout::Letter TextLayout::LetterAt(const Line& line, uint32_t glyph) const {
  const uint32_t at = placed_[glyph].at;
  uint32_t end = glyph + 1;
  while (end < line.endGlyph && placed_[end].at == at) ++end;
  uint32_t to = std::max(line.to, at);
  if (levels_.empty()) {
    if (end < line.endGlyph) to = placed_[end].at;
  } else {  // the next one in the text may stand anywhere
    for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
      if (placed_[i].at > at) to = std::min(to, placed_[i].at);
    }
  }
  return {at, to, placed_[glyph].pen, placed_[end - 1].pen + placed_[end - 1].advance, IsBack(at)};
}

TextLayout::Caret TextLayout::CaretAt(size_t byte) const {
  if (lines_.empty()) return {0, 0, 0, 0};
  size_t number = lines_.size() - 1;
  while (number > 0 && lines_[number].from > byte) --number;
  const Line& line = lines_[number];
  // The letter that holds the place, or else the last one before it.
  uint32_t nearest = line.endGlyph;
  for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
    const bool first = i == line.firstGlyph || placed_[i - 1].at != placed_[i].at;
    if (first && placed_[i].at <= byte && (nearest == line.endGlyph || placed_[i].at > placed_[nearest].at))
      nearest = i;
  }
  float x = line.left;
  if (nearest < line.endGlyph) {
    const Letter letter = LetterAt(line, nearest);
    float share = 0;  // more than none behind it, and within letters drawn as one
    if (byte > letter.at)
      share = byte < letter.to ? static_cast<float>(byte - letter.at) / static_cast<float>(letter.to - letter.at) : 1;
    x = Lerp(letter.left, letter.right, letter.back ? 1 - share : share);
  }
  return {x, line.baseline - line.descent, line.baseline + line.ascent, static_cast<int>(number)};
}

size_t TextLayout::ByteAt(Vector2 point) const {
  if (lines_.empty()) return 0;
  size_t number = 0;
  while (number + 1 < lines_.size() && point.y < lines_[number].baseline - lines_[number].descent) ++number;
  const Line& line = lines_[number];
  size_t best = line.from;
  for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
    if (i > line.firstGlyph && placed_[i].at == placed_[i - 1].at) continue;
    const Letter letter = LetterAt(line, i);
    const bool before = point.x < (letter.left + letter.right) / 2;
    best = before == letter.back ? letter.to : letter.at;
    if (point.x < letter.right) break;
  }
  // A broken line ends before its last character, mostly a blank: behind that the caret shows on the next line.
  if (best == line.to && number + 1 < lines_.size() && lines_[number + 1].from == line.to && best > line.from) {
    do --best;
    while (best > line.from && (markup_.text[best] & 0xC0) == 0x80);
  }
  return best;
}

void TextLayout::Cover(size_t from, size_t to, std::vector<Rect>& into) const {
  for (const Line& line : lines_) {
    if (line.from >= to || line.to <= from) continue;
    bool goesOn = false;  // what follows in the text may lie apart
    for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
      const bool covered = placed_[i].at >= from && placed_[i].at < to;
      const float right = placed_[i].pen + placed_[i].advance;
      if (covered && goesOn) into.back().width = std::max(into.back().width, right - into.back().x);
      if (covered && !goesOn)
        into.push_back(
            {placed_[i].pen, line.baseline - line.descent, right - placed_[i].pen, line.ascent + line.descent});
      goesOn = covered;
    }
  }
}

const std::string* TextLayout::LinkAt(Vector2 point) const {
  for (const Line& line : lines_) {
    if (point.y > line.baseline + line.ascent || point.y < line.baseline - line.descent) continue;
    for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
      int link = markup_.stretches[placed_[i].look].look.link;
      if (link >= 0 && point.x >= placed_[i].pen && point.x < placed_[i].pen + placed_[i].advance)
        return &markup_.links[static_cast<size_t>(link)];
    }
  }
  return nullptr;
}
