/*
 * Lays out a chain of blocks from its upper left corner, draws it and finds what lies under a
 * point. y grows upwards, so what hangs below has a negative y. Arrange measures and places the
 * blocks, then puts the comments beside them; both layers and PartAt read these places, so they
 * are right only after it. MarkStale puts that work off until late in the frame. StackShapes draws
 * the bodies and answers the pointer through PartAt, while StackWords draws text, fields and
 * comments above them.
 */
#include "app/blocks/workspace/canvas/BlockStack.h"

#include "app/blocks/workspace/canvas/FieldTyping.h"
#include "app/blocks/workspace/canvas/Workspace.h"
#include "app/blocks/workspace/look/CobbleTheme.h"
#include "app/interface/kit/QueltLoc.h"
#include "engine/interface/canvas/HitTester.h"

using T = CobbleTheme;

namespace {

constexpr Vector2 ShadowBy{3, -8};
constexpr float Around = 10;  // of a block: its tab, its halo
constexpr float LockSide = 31.175f, BesideLock = 9;

bool IsSelected(const BlockView* block) { return Workspace::Instance && Workspace::Instance->selected() == block; }

// The area of the lock, and of the arrow that folds a block which doesn't always show one.
Rect ArrowBeside(const BlockView& block) {
  return {block.corner.x - 5 - T::DropdownArrow, block.corner.y - block.items().front().at.y - 16, T::DropdownArrow,
          T::DropdownArrow};
}

// Looks from the inside out: blocks in the mouths are asked before the outline of this one, and
// blocks in its inputs before the point counts as its body.
BlockStack::Part PartOf(BlockView& block, Vector2 point) {
  // Only the height is tested here, since a block in a mouth may reach further right than the one
  // around it.
  if (point.y > block.corner.y || point.y < block.corner.y - block.size.y) return {};
  if (!block.folded()) {
    for (BlockView::Mouth& mouth : block.mouths) {
      for (const Own<BlockView>& below : mouth.blocks) {
        if (auto part = PartOf(*below, point)) return part;
      }
    }
  }
  if (!CobbleShapes::Contains(block.outline(), point)) return {};
  for (const BlockView::Item& item : block.items()) {
    if (!block.AreaOf(item).Contains(point)) continue;
    if (item.kind == BlockView::Item::Fold) return {BlockStack::Part::Fold, &block};
    if (item.kind == BlockView::Item::Word) break;
    BlockSlot& input = block.inputs[item.input];
    if (item.kind == BlockView::Item::Beside) return {BlockStack::Part::Beside, &block, &input};
    if (input.block) {
      if (auto part = PartOf(*input.block, point)) return part;
    } else if (input.field) {
      return {BlockStack::Part::Field, &block, &input};
    }
  }
  return {BlockStack::Part::Body, &block};
}

}  // namespace

BlockStack& BlockStack::Make(Node& parent, BlockView::Chain blocks, bool ownCanvas) {
  // Hidden until all is set up, so that no layer shows without its stack or its layout.
  Node& node = parent.AddHiddenChild("Stack");
  node.Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1});
  if (ownCanvas) {
    node.Add<Canvas>();
    node.Add<PointerTester>();
  }
  BlockStack& stack = node.Add<BlockStack>();
  stack.blocks = std::move(blocks);
  auto layer = [&]<class L>(std::string name, L*) {
    Node& child = node.AddChild(std::move(name));
    child.Add<Box>().SetPivot({0, 1}).Fill();
    return &child.Add<L>([&](L& made) { made.stack = stack; });
  };
  stack.shapes_ = layer("Shapes", static_cast<StackShapes*>(nullptr));
  stack.words_ = layer("Words", static_cast<StackWords*>(nullptr));
  // The words lie above the shapes and would otherwise catch the pointer that StackShapes::Hit has
  // to answer.
  stack.words_->pointerTarget = false;
  stack.Arrange();
  node.SetActive(true);
  return stack;
}

void BlockStack::MarkStale() { Wake(); }

void BlockStack::OnLateFrame() {
  // Resting first keeps a MarkStale that comes during Arrange from being lost.
  Rest();
  Arrange();
}

void BlockStack::Repaint() {
  shapes_->Repaint();
  words_->Repaint();
}

void BlockStack::Arrange() {
  Vector2 whole;
  float y = 0;
  for (const Own<BlockView>& block : blocks) {
    block->Measure(wrap);
    // Place needs the size from Measure, and so does the next y: blocks 64 and 80 high get corners
    // at 0 and -64, and the whole becomes 144 high.
    block->Place({0, y});
    y -= block->size.y;
    whole = {std::max(whole.x, block->size.x), -y};
    // Blocks inside others learn their stack too; menu entries and fields do nothing for a block
    // without one.
    block->Each([&](BlockView& each) { each.stack = this; });
  }
  PlaceNotes();
  box().SetSize(whole);
  Repaint();
}

// A comment stands right of its block; a longer one right of the widest block beside it.
void BlockStack::PlaceNotes() {
  notes_.clear();
  std::vector<const BlockView*> all;
  for (const Own<BlockView>& block : blocks) {
    block->EachSeen([&](BlockView& each) {
      all.push_back(&each);
      if (!each.comment.empty() || FieldTyping::IsOnComment(each)) notes_.push_back({each});
    });
  }
  for (Note& note : notes_) {
    bool typing = FieldTyping::IsOnComment(*note.block);
    std::string text = note.block->comment + (typing ? " " : "");  // where the caret stands
    if (typing && note.block->comment.empty()) text = Quelt::UI::QueltLoc::Get("flow.notePlaceholder");
    note.words = BlockWord::Of(text, BlockWord::Comment, T::CommentWidth);
    Vector2 size = note.words->size() + Vector2{2, 2} * T::CommentPad;
    size.x = T::CommentWidth + 2 * T::CommentPad;
    // A note lower than one row is centred on the block's first row, a higher one starts at its
    // top: one half as high as BlockMinHeight begins a quarter of that further down.
    float top = note.block->corner.y - (T::BlockMinHeight - std::min(size.y, T::BlockMinHeight)) / 2;
    if (note.block->outline().top == BlockOutline::Hat) top -= T::HatRise;
    float right = note.block->corner.x + note.block->size.x;
    for (const BlockView* other : all) {
      // Heights are compared with 1 unit to spare, so blocks that barely touch the note don't push
      // it: for a note from 0 to -40, a block that begins at -39.5 is passed over.
      if (other->corner.y - other->size.y < top - 1 && other->corner.y > top - size.y + 1)
        right = std::max(right, other->corner.x + other->size.x);
    }
    note.area = {right + T::CommentGap, top - size.y, size.x, size.y};
    // Notes of blocks in one line stand side by side.
    for (const Note* before = notes_.data(); before != &note; ++before) {
      // Earlier notes have their final place already, so this one gives way to the right: if one
      // beside it ends at 420, it starts at 420 plus CommentGap.
      if (before->area.y < top && before->area.top() > note.area.y && before->area.right() > note.area.x)
        note.area.x = before->area.right() + T::CommentGap;
    }
  }
}

float BlockStack::Width(float below) const {
  float width = box().width();
  for (const Note& note : notes_) {
    // The lower edge decides. With 100 for below, a note that ends at -60 is left out and one that
    // ends at -140 counts.
    if (note.area.y < -below) width = std::max(width, note.area.right());
  }
  return width;
}

float BlockStack::Before() const {
  // Only the blocks of the chain itself are asked, not those inside them; one lock makes it 31.175
  // + 9 = 40.175.
  const bool any = std::ranges::any_of(blocks, [](const auto& block) { return block->locked; });
  return any ? LockSide + BesideLock : 0;
}

Rect BlockStack::CommentArea(const BlockView& block) const {
  auto note = std::ranges::find(notes_, &block, [](const Note& each) { return each.block.Get(); });
  if (note == notes_.end()) return {};
  const Rect& area = note->area;
  return {area.x + T::CommentPad, area.y + T::CommentPad, area.width - 2 * T::CommentPad,
          area.height - 2 * T::CommentPad};
}

BlockStack::Part BlockStack::PartAt(Vector2 point) const {
  for (const Own<BlockView>& block : blocks) {
    if (Part part = PartOf(*block, point)) return part;
  }
  for (const Note& note : notes_) {
    if (note.block && note.area.Contains(point)) return {Part::Comment, note.block.Get()};
  }
  // This arrow lies left of the outline, where PartOf finds nothing, so it is tested by itself,
  // and only for the block pointed at.
  if (*pointed && (*pointed)->mouths.empty() && ArrowBeside(**pointed).Contains(point))
    return {Part::Fold, pointed->Get()};
  return {};
}

Box& BlockStack::Cover(const Rect& area) {
  // One box serves every call, so asking again moves the one that an earlier caller may still
  // hold.
  if (!cover_) cover_ = node().AddChild("Cover").Add<Box>().SetAnchors({0, 1}).SetPivot({0, 1});
  cover_->SetAnchoredPosition({area.x, area.top()}).SetSize(area.size());
  return *cover_;
}

// ---- outlines

void StackShapes::Paint(Brush& brush) {
  if (!stack) return;
  // Shadows come first, so that none falls on a neighbour; the halos follow, and the bodies then
  // cover their inner part.
  if (stack->lifted) {
    for (const Own<BlockView>& block : stack->blocks) Paint(brush, *block, true);
  }
  if (stack->runs) {
    for (const Own<BlockView>& block : stack->blocks) Outline(brush, *block, T::P().success);
  }
  Paint(brush, stack->blocks);
}

// With the selected block those below it are deleted, copied and moved, so one outline goes around them all.
void StackShapes::Paint(Brush& brush, const BlockView::Chain& chain) {
  const auto chosen = std::ranges::find_if(chain, [](const auto& block) { return IsSelected(block.Get()); });
  for (auto block = chain.begin(); block != chosen; ++block) Paint(brush, **block, false);
  // These halos go down before the first of these bodies, or the halo of one block would run
  // across the one above it.
  for (auto block = chosen; block != chain.end(); ++block)
    Outline(brush, **block, stack->runs ? T::P().success : T::TextPrimary());
  for (auto block = chosen; block != chain.end(); ++block) Paint(brush, **block, false);
}

void StackShapes::Outline(Brush& brush, const BlockView& block, const Color& color) {
  CobbleShapes::Paint(brush, block.outline(), CobbleShapes::Halo, color);
}

void StackShapes::Paint(Brush& brush, const BlockView& block, bool shadow) {
  Rect area = block.area();
  // Room for the halo on each side, and 8 more below for the shadow: a block 48 high is tested as
  // 76.
  if (brush.Hides({area.x - Around, area.y - Around - 8, area.width + 2 * Around, area.height + 2 * Around + 8}))
    return;
  BlockOutline outline = block.outline();
  if (shadow) {
    outline.area.x += ShadowBy.x;
    outline.area.y += ShadowBy.y;
    return CobbleShapes::Paint(brush, outline, CobbleShapes::Fill, T::DropShadow);
  }
  Color color = block.color();
  CobbleShapes::Paint(brush, outline, CobbleShapes::Fill, color);
  CobbleShapes::Paint(brush, outline, CobbleShapes::Stroke, T::Tertiary(color));
  for (const BlockView::Item& item : block.items()) {
    if (item.kind != BlockView::Item::Input) continue;
    const BlockSlot& input = block.inputs[item.input];
    if (input.block) {
      // A block in an input is in no chain, so its halo is drawn here, just before its body.
      if (IsSelected(input.block.Get())) Outline(brush, *input.block, T::TextPrimary());
      Paint(brush, *input.block, false);
    } else if (!input.field) {
      BlockOutline slot{.kind = BlockOutline::Boolean, .area = input.area};
      CobbleShapes::Paint(brush, slot, CobbleShapes::Fill, T::Tertiary(color));
    }
  }
  if (block.folded()) return;
  for (const BlockView::Mouth& mouth : block.mouths) Paint(brush, mouth.blocks);
}

// ---- words

void StackWords::Paint(Brush& brush) {
  if (!stack) return;
  for (const Own<BlockView>& block : stack->blocks) Paint(brush, *block);
  for (const BlockStack::Note& note : stack->notes_) {
    // The block may be gone since the last Arrange while its note is still listed.
    if (!note.block || brush.Hides(note.area)) continue;
    float right = note.block->corner.x + note.block->size.x,
          middle = note.area.top() - std::min(note.area.height, 40.0f) / 2;
    brush.Fill({right, middle - 1, note.area.x - right, 2}, T::CommentBorder());
    brush.Shape(note.area, {.radius = T::CornerRadius}, T::CommentBg());
    brush.Shape(note.area, {ShapeOf::Outline, T::CornerRadius, 1.25f}, T::CommentBorder());
    bool typing = FieldTyping::IsOnComment(*note.block), empty = note.block->comment.empty();
    if (typing && !empty) continue;
    note.words->Paint(brush, {note.area.x + T::CommentPad, note.area.y + T::CommentPad},
                      T::CommentText().WithAlpha(empty ? 0.55f : 1));
  }
}

void StackWords::Paint(Brush& brush, const BlockView& block) {
  Rect area = block.area();
  // 50 more at the left, as the lock stands out by 40.175 and must not vanish when its block is
  // just out of sight.
  if (brush.Hides({area.x - 50, area.y, area.width + 50, area.height})) return;
  Color color = block.color();
  BlockPen pen{brush, color};
  for (const BlockView::Item& item : block.items()) {
    Rect place = block.AreaOf(item);
    switch (item.kind) {
      case BlockView::Item::Word: item.word->Paint(brush, {place.x, place.y}, T::TextOnBlock); break;
      case BlockView::Item::Fold:
        pen.Icon(block.folded() ? "chevron_right" : "expand_more", place.center(), 18, T::TextOnBlock.WithAlpha(0.7f));
        break;
      case BlockView::Item::Beside:
        pen.Icon(block.inputs[item.input].field->Beside(), place.center(), 22, T::TextOnBlock.WithAlpha(0.85f));
        break;
      case BlockView::Item::Input: {
        const BlockSlot& input = block.inputs[item.input];
        if (input.block)
          Paint(brush, *input.block);
        else if (input.field)
          input.field->Paint(pen, input.area);
      }
    }
  }
  if (!stack->lifted && *stack->pointed == &block && block.mouths.empty() && !block.inputs.empty() && !block.folded())
    pen.Icon("expand_more", ArrowBeside(block).center(), 18, T::TextPrimary().WithAlpha(0.7f));
  if (block.locked) {
    // A Rect starts at its lower edge, so this is the bottom of the badge. If the first item has
    // an at.y of 16, it lies 16 + 15.59 + 8 = 39.59 under the top of the block.
    const float top = area.top() - block.items().front().at.y - LockSide / 2 - 8;
    Rect badge{area.x - BesideLock - LockSide, top, LockSide, LockSide};
    pen.Pill(badge, {1, 1, 1});
    pen.Edge(badge, T::Secondary(color));
    pen.Icon("lock", badge.center(), 17, T::Secondary(color));
  }
  if (block.folded()) return;
  for (size_t i = 0; i < block.mouths.size(); ++i) {
    const BlockView::Mouth& mouth = block.mouths[i];
    if (mouth.label) {
      // The label sits in the middle of a row that begins LabelTop below the block's top.
      float middle = area.top() - block.LabelTop(i) - T::BlockMinHeight / 2;
      pen.Word(mouth.label, {area.x + T::BlockPadX, middle}, T::TextOnBlock);
    }
    for (const Own<BlockView>& below : mouth.blocks) Paint(brush, *below);
  }
}
