#pragma once
#include <memory>

#include "engine/interface/graphics/Brush.h"
#include "engine/interface/text/TextLayout.h"

// A text on a block, laid out once for all blocks that show it.
class BlockWord {
 public:
  enum Style : uint8_t { OnBlock, InField, Comment };
  using Shared = std::shared_ptr<const BlockWord>;
  // With a width it is broken into lines; in a field it ends in an ellipsis instead.
  static Shared Of(std::string_view text, Style style, float width = 0);

  Vector2 size() const { return size_; }
  const std::string& text() const { return text_; }  // all of it
  const TextLayout& layout() const { return layout_; }
  void Paint(Brush& brush, Vector2 corner, const Color& color) const;  // its lower left one
  static void PaintIcon(Brush& brush, std::string_view icon, Vector2 middle, float size, const Color& color);

  BlockWord(std::string_view text, Style style, float width);

 private:
  std::string text_;
  TextLayout layout_;
  Vector2 size_;
};
