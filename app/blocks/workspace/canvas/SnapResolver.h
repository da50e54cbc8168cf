#pragma once
#include <span>

#include "app/blocks/workspace/canvas/BlockStack.h"

// Where dragged blocks would land if they were let go now.
struct SnapTarget {
  enum Kind : uint8_t { None, Below, Above, IntoMouth, IntoInput } kind = None;
  BlockView* block = nullptr;  // the one that it hangs below, stands in, or is put above of
  BlockSlot* input = nullptr;
  size_t mouth = 0;
  Vector2 corner;  // of the first dragged one, on the page
  explicit operator bool() const { return kind != None; }
};

struct SnapResolver {
  // `corner` is that of the dragged blocks on the page.
  static SnapTarget Resolve(const BlockStack& dragged, Vector2 corner, std::span<const Ref<BlockStack>> stacks);
};
