/*
 * Lays out texts and icons once and keeps them in two caches, so that painting only has to place
 * finished glyphs. Of finds a word by style, width and text, and has the constructor measure and
 * arrange it when it is asked for first.
 */
#include "app/blocks/workspace/look/BlockWord.h"

#include <cmath>
#include <unordered_map>

#include "app/blocks/workspace/look/CobbleTheme.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "engine/interface/graphics/Sprite.h"
#include "engine/interface/text/RightToLeft.h"

namespace {

constexpr size_t MostKept = 4000;
using SharedWords = std::unordered_map<std::string, BlockWord::Shared>;

float FontSize(BlockWord::Style style) {
  return style == BlockWord::InField ? CobbleTheme::FontField : CobbleTheme::FontBlock;
}

}  // namespace

BlockWord::Shared BlockWord::Of(std::string_view text, Style style, float width) {
  static PerRun<SharedWords> words;
  if (words->size() > MostKept) words->clear();  // those in use stay with their blocks
  // Widths count in whole units: 120.2 and 120.9 share a key, and the one asked for first is laid
  // out for both.
  std::string key = std::to_string(style) + "/" + std::to_string(static_cast<int>(width)) + "/";
  Shared& word = (*words)[key.append(text)];
  if (!word) word = std::make_shared<BlockWord>(text, style, width);
  return word;
}

BlockWord::BlockWord(std::string_view given, Style style, float width) : text_(given) {
  TextFormat format;
  const bool back = RightToLeft::Begins(given);
  if (back) format.alignX = AlignX::Right;
  format.size = FontSize(style);
  format.bold = style != Comment;
  format.tags = false;
  format.wrap = style != InField && width > 0;
  layout_.Set(given, format);
  // Without wrapping the text is measured unlimited, which shows below whether it is too wide for
  // its field.
  Vector2 whole = layout_.Measure(format.wrap ? width : TextLayout::Unlimited);
  // In a field of width 100, a text of 140 is set again with an ellipsis and counts as 100; one of
  // 60 stays at 60.
  if (width > 0 && whole.x > width && style == InField) {
    format.overflow = Overflow::Ellipsis;
    layout_.Set(given, format);
    whole.x = width;
  }
  // Takes the full width, so that even short lines that run right to left begin at the comment's
  // right edge.
  if (back && style == Comment) whole.x = std::max(whole.x, width);
  size_ = {std::ceil(whole.x), std::ceil(whole.y)};
  layout_.Arrange(size_);
}

void BlockWord::Paint(Brush& brush, Vector2 corner, const Color& color) const {
  for (const TextLayout::Glyph& glyph : layout_.glyphs())
    brush.Letter(glyph.face, glyph.glyph, layout_.size(), {corner.x + glyph.x, corner.y + glyph.y}, color);
}

void BlockWord::PaintIcon(Brush& brush, std::string_view icon, Vector2 middle, float size, const Color& color) {
  static PerRun<std::unordered_map<std::string, std::shared_ptr<TextLayout>>> icons;
  // The size is kept in eighths: 13.75 becomes 110.
  std::shared_ptr<TextLayout>& letter = (*icons)[std::string(icon) + "/" + std::to_string(static_cast<int>(size * 8))];
  if (!letter) {
    letter = std::make_shared<TextLayout>();
    Own<Sprite> sprite = Sprite::Icon(icon);
    // The empty layout stays in the cache, so an icon that isn't found is looked up only once
    // while it is kept there.
    if (!sprite) return;
    letter->Set(sprite->icon, {.font = &Font::Icons(sprite->filled),
                               .size = size,
                               .wrap = false,
                               .alignX = AlignX::Center,
                               .alignY = AlignY::Middle});
    letter->Arrange({size, size});
  }
  for (const TextLayout::Glyph& glyph : letter->glyphs())
    brush.Letter(glyph.face, glyph.glyph, size, {middle.x - size / 2 + glyph.x, middle.y - size / 2 + glyph.y}, color);
}
