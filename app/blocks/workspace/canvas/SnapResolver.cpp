/*
 * Finds where dragged blocks would snap. Resolve walks the seen blocks of the other stacks and
 * offers candidate places to a Search, which keeps the nearest so far. Statements compare corners
 * within a radius, while values look for inputs they overlap. With nothing in reach the result is
 * an empty target.
 */
#include "app/blocks/workspace/canvas/SnapResolver.h"

#include <cmath>

#include "app/blocks/workspace/look/CobbleTheme.h"
#include "base/Rects.h"

using T = CobbleTheme;

namespace {

// Up and down it reaches further than to the sides.
float Apart(Vector2 a, Vector2 b) {
  // Scales height so that a gap of SnapRadiusY counts as much as SnapRadius does sideways.
  float x = a.x - b.x, y = (a.y - b.y) * T::SnapRadius / T::SnapRadiusY;
  return std::sqrt(x * x + y * y);
}

bool IsLast(const BlockView& block) {
  const auto ends = [&](const BlockView::Chain& chain) { return !chain.empty() && chain.back() == &block; };
  if (!block.owner) return ends(block.stack->blocks);
  return std::ranges::any_of(block.owner->mouths, [&](const BlockView::Mouth& mouth) { return ends(mouth.blocks); });
}

struct Search {
  const BlockView &head, &tail;
  Vector2 corner;
  float height;  // of all that is dragged
  SnapTarget best;
  float distance = T::SnapRadius;

  void Try(Vector2 dragged, Vector2 there, SnapTarget target) {
    float apart = Apart(dragged, there);
    // The distance starts at the snap radius, so anything farther is dropped; a tie keeps the
    // target found first.
    if (apart > distance || (best && apart == distance)) return;
    distance = apart;
    best = target;
  }

  void Statement(BlockView& block, Vector2 origin) {
    if (block.says() != BlockView::Says::Nothing) return;
    Vector2 at = origin + block.corner;
    if (head.TakesAbove()) {
      Vector2 below = at - Vector2{0, block.size.y};
      // What stood below "repeat forever" would never run.
      const bool goesOn = tail.TakesBelow();
      if (block.TakesBelow() && (goesOn || IsLast(block)))
        Try(corner, below, {SnapTarget::Below, &block, nullptr, 0, below});
      if (block.folded()) return;
      BlockOutline outline = block.outline();
      Vector2 mouth = at + Vector2{T::ArmWidth, 0};
      for (size_t i = 0; i < block.mouths.size(); ++i) {
        // Heights alternate between the arm above a mouth and the mouth itself, so mouth 1 starts
        // below heights 0, 1 and 2.
        mouth.y -= outline.heights[2 * i];
        if (goesOn || block.mouths[i].blocks.empty())
          Try(corner, mouth, {SnapTarget::IntoMouth, &block, nullptr, i, mouth});
        mouth.y -= outline.heights[2 * i + 1];
      }
    }
  }

  void Value(BlockView& block, Vector2 origin) {
    if (block.folded()) return;
    Rect dragged{corner.x, corner.y - head.size.y, head.size.x, head.size.y};
    for (const BlockView::Item& item : block.items()) {
      if (item.kind != BlockView::Item::Input) continue;
      BlockSlot& input = block.inputs[item.input];
      Rect area{input.area.x + origin.x, input.area.y + origin.y, input.area.width, input.area.height};
      if (!head.Fits(input) || !Overlap(dragged, area)) continue;
      float apart = (Vector2{dragged.x, dragged.center().y} - Vector2{area.x, area.center().y}).Length();
      // The first overlapping input is taken whatever its distance, since overlap stands in for
      // the radius; later ones must be nearer.
      if (best && apart >= distance) continue;
      distance = apart;
      best = {SnapTarget::IntoInput, &block, &input, 0, {area.x, area.top()}};
    }
  }
};

}  // namespace

SnapTarget SnapResolver::Resolve(const BlockStack& dragged, Vector2 corner, std::span<const Ref<BlockStack>> stacks) {
  if (dragged.blocks.empty()) return {};
  const BlockView &head = *dragged.blocks.front(), &tail = *dragged.blocks.back();
  bool statement = head.says() == BlockView::Says::Nothing;
  // Corners run downwards from 0: a last block at -60 that is 40 high gives a height of 100.
  Search search{head, tail, corner, -(tail.corner.y - tail.size.y), {}};
  for (const Ref<BlockStack>& stack : stacks) {
    if (!stack || stack == &dragged) continue;
    Vector2 origin = stack->box().anchoredPosition();
    for (const Own<BlockView>& block : stack->blocks) {
      block->EachSeen(
          [&](BlockView& each) { statement ? search.Statement(each, origin) : search.Value(each, origin); });
    }
    BlockView& first = *stack->blocks.front();
    // Joins the dragged bottom edge to the top of this stack; with its origin at y 300 and a
    // height of 100 dragged, the target corner is at 400.
    if (statement && tail.TakesBelow() && first.TakesAbove()) {
      search.Try(corner - Vector2{0, search.height}, origin,
                 {SnapTarget::Above, &first, nullptr, 0, origin + Vector2{0, search.height}});
    }
  }
  return search.best;
}
