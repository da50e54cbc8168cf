#pragma once
#include "app/blocks/workspace/canvas/BlockView.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/graphics/Graphic.h"

// Blocks that hang together, as one thing on the screen. Its box hangs on the upper left corner of the first one. It is
// drawn in two layers, outlines and words, however many blocks it has; what lies out of sight costs nothing.
class BlockStack final : public Component {
 public:
  BlockView::Chain blocks;
  float wrap = 775;  // where long blocks break
  Live<Ref<BlockView>> pointed;
  bool lifted = false;  // throws a shadow
  bool runs = false;    // its script, at this moment

  // With a canvas of its own, moving it draws nothing anew.
  static BlockStack& Make(Node& parent, BlockView::Chain blocks, bool ownCanvas = true);
  void Arrange();    // after its blocks, or what they hold, have changed
  void MarkStale();  // arranges it before the next picture
  void Repaint();
  Box& box() const { return node().Need<Box>(); }
  float Width(float below = 0) const;  // with its comments, but for those that end higher than that
  float Before() const;                // how far the signs of locked blocks stand out at its left

  struct Part {
    enum What : uint8_t { Nothing, Body, Field, Beside, Fold, Comment } what = Nothing;
    BlockView* block = nullptr;
    BlockSlot* input = nullptr;
    explicit operator bool() const { return what != Nothing; }
  };
  Part PartAt(Vector2 point) const;                // in units of its box
  Rect CommentArea(const BlockView& block) const;  // of its text
  Box& Cover(const Rect& area);                    // a box there, for what opens beside it or lies over it

  void OnLateFrame() override;
  void OnEnable() override { MarkStale(); }

 private:
  friend class StackShapes;
  friend class StackWords;
  struct Note {
    Ref<BlockView> block;
    BlockWord::Shared words;
    Rect area;
  };
  void PlaceNotes();
  std::vector<Note> notes_;  // comments
  Ref<Graphic> shapes_, words_;
  Ref<Box> cover_;
};

// The outlines of all its blocks.
class StackShapes final : public Graphic {
 public:
  Ref<BlockStack> stack;
  bool Hit(Vector2 point) const override { return stack && stack->PartAt(point); }

 protected:
  void Paint(Brush& brush) override;
  const Texture* Picture() const override { return &CobbleShapes::Masks(); }

 private:
  void Paint(Brush& brush, const BlockView::Chain& chain);
  void Paint(Brush& brush, const BlockView& block, bool shadow);
  static void Outline(Brush& brush, const BlockView& block, const Color& color);
};

// What is written on them, with their fields and comments.
class StackWords final : public Graphic {
 public:
  Ref<BlockStack> stack;

 protected:
  void Paint(Brush& brush) override;

 private:
  void Paint(Brush& brush, const BlockView& block);
};
