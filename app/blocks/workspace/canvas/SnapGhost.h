/*
 * Keeps one outline between Show, which sets it from the target and the dragged stack, and Paint,
 * which draws it.
 */
#pragma once
#include "app/blocks/workspace/canvas/SnapResolver.h"

// Shows where dragged blocks would land.
class SnapGhost final : public Graphic {
 public:
  static SnapGhost& Build(Node& page);
  void Show(const SnapTarget& target, const BlockStack& dragged);
  void Hide() { node().SetActive(false); }

 protected:
  void Paint(Brush& brush) override;
  const Texture* Picture() const override { return &CobbleShapes::Masks(); }

 private:
  BlockOutline outline_;
};
