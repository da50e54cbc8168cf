#include "engine/interface/text/Shaper.h"
#include "engine/interface/text/TextLayout.h"

// The second half of TextLayout: where the letters of the lines stand, and what is found at a point.

namespace {
constexpr float Slack = 0.01f;
}

bool TextLayout::Fits(Vector2 area) {
  BreakLines(format_.wrap ? area.x : Unlimited, std::numeric_limits<size_t>::max());
  if (spans_.size() > static_cast<size_t>(std::max(format_.maxLines, 1))) return false;
  Vector2 size = SizeOfSpans(spans_.size());
  if (size.x > area.x + Slack || size.y > area.y + Slack) return false;
  for (const Span& span : spans_) {  // no word may be parted
    uint32_t end = format_.rightToLeft ? span.firstGlyph : span.endGlyph;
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

  size_t count = std::min(spans_.size(), static_cast<size_t>(std::max(format_.maxLines, 1)));
  if (ellipsis) {
    while (count > 1 && SizeOfSpans(count).y > area.y + Slack) --count;
  }
  cut_ = count < spans_.size();
  lines_.clear();
  placed_.clear();
  placed_.reserve(shaped_.size());
  float height = SizeOfSpans(count).y;
  float top = format_.alignY == AlignY::Top      ? area.y
              : format_.alignY == AlignY::Middle ? (area.y + height) / 2
                                                 : height;
  std::vector<Glyph> cutGlyphs;
  for (size_t i = 0; i < count; ++i) {
    const Span& span = spans_[i];
    std::span<const Glyph> glyphs(shaped_.data() + span.firstGlyph, span.endGlyph - span.firstGlyph);
    float width = span.width;
    if (ellipsis && ((i + 1 == count && cut_) || width > area.x + Slack)) {
      cutGlyphs.assign(glyphs.begin(), glyphs.end());
      width = CutLine(area.x, cutGlyphs, span);
      glyphs = cutGlyphs;
      cut_ = true;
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
    line.left =
        format_.alignX == AlignX::Left ? 0 : (area.x - width) * (format_.alignX == AlignX::Center ? 0.5f : 1.0f);
    float pen = line.left;
    // Blanks at the end hang over the edge, which is the left one when the text runs to the left.
    if (format_.rightToLeft) {
      for (size_t n = 0; n < glyphs.size() && markup_.text[glyphs[n].at] == ' '; ++n) pen -= glyphs[n].advance;
    }
    uint32_t look = ~0u;
    for (const Glyph& glyph : glyphs) {
      if (glyph.look != look) {
        look = glyph.look;
        pen = std::max(pen, line.left + IndentOf(look, area.x));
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
float TextLayout::CutLine(float width, std::vector<Glyph>& glyphs, const Span& span) {
  const bool back = format_.rightToLeft;
  if (back) std::reverse(glyphs.begin(), glyphs.end());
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
  auto blank = [&](size_t i) { return markup_.text[glyphs[i].at] == ' '; };
  while (kept > 0 && (pens[kept] + dotsWidth > width + Slack || blank(kept - 1) ||
                      (kept < glyphs.size() && glyphs[kept].at == glyphs[kept - 1].at))) {
    --kept;
    if (kept > 0 && glyphs[kept - 1].look != look) {
      look = glyphs[kept - 1].look;
      dotsWidth = dotsFor(look);
    }
  }
  uint32_t at = kept < glyphs.size() ? glyphs[kept].at : back ? span.from : span.to;
  if (at >= markup_.text.size()) at = markup_.text.empty() ? 0 : static_cast<uint32_t>(markup_.text.size() - 1);
  float total = pens[kept] + dotsWidth;
  glyphs.resize(kept);
  const Markup::Look& style = markup_.stretches[look].look;
  for (const Shaped::Glyph& dot : dots.glyphs) {
    glyphs.push_back({at, look, dot.face, dot.glyph, dot.x * style.size, dot.y * style.size + style.rise,
                      dot.advance * style.size, 0});
  }
  if (back) std::reverse(glyphs.begin(), glyphs.end());
  return total;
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

TextLayout::Caret TextLayout::CaretAt(size_t byte) const {
  if (lines_.empty()) return {0, 0, 0, 0};
  size_t number = lines_.size() - 1;
  while (number > 0 && lines_[number].from > byte) --number;
  const Line& line = lines_[number];
  float x = line.left;
  for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
    const Glyph& glyph = placed_[i];
    uint32_t next = i + 1 < line.endGlyph ? placed_[i + 1].at : line.to;
    float pen = placed_[i].pen;
    x = pen + (byte > glyph.at ? glyph.advance : 0);
    if (byte <= glyph.at) break;
    if (byte < next) {  // within letters drawn as one
      x = pen + glyph.advance * static_cast<float>(byte - glyph.at) / static_cast<float>(next - glyph.at);
      break;
    }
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
    const Glyph& glyph = placed_[i];
    if (i > line.firstGlyph && glyph.at == placed_[i - 1].at) continue;
    if (point.x < glyph.pen + glyph.advance / 2) return glyph.at;
    uint32_t next = i + 1;
    while (next < line.endGlyph && placed_[next].at == glyph.at) ++next;
    best = next < line.endGlyph ? placed_[next].at : line.to;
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
    float left = Unlimited, right = -Unlimited;
    for (uint32_t i = line.firstGlyph; i < line.endGlyph; ++i) {
      if (placed_[i].at < from || placed_[i].at >= to) continue;
      left = std::min(left, placed_[i].pen);
      right = std::max(right, placed_[i].pen + placed_[i].advance);
    }
    if (left < right) into.push_back({left, line.baseline - line.descent, right - left, line.ascent + line.descent});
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
