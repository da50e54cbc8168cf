/*
 * Scales a panel made for a fixed width so that it fills its parent. Factor takes the scale from
 * the root canvas's reference width, and Apply gives the box the parent's size divided by it. The
 * panels that are shown stand in a list, in which Named looks them up.
 */
#include "app/interface/screen/QueltDesignSpace.h"

#include <algorithm>
#include <vector>

#include "app/interface/screen/QueltUiScale.h"
#include "base/PerRun.h"

namespace Quelt::UI {

namespace {
PerRun<std::vector<Ref<QueltDesignSpace>>> shown;
}

void QueltDesignSpace::ForgetShown() { shown->clear(); }

QueltDesignSpace* QueltDesignSpace::Named(std::string_view name) {
  for (const auto& space : *shown) {
    if (space && space->node().name == name) return space.Get();
  }
  return nullptr;
}

Box* QueltDesignSpace::Above() const { return node().parent() ? node().parent()->Get<Box>() : nullptr; }

float QueltDesignSpace::Factor() const {
  Canvas* canvas = Canvas::Of(node());
  if (!canvas) return 1;
  Canvas& root = canvas->Root();
  auto scaling = root.scaler().scaling;
  float width = QueltUiScale::BaseReference(&root).x;
  // For other ways of scaling the panel keeps its own units.
  if ((scaling != Canvas::Scaling::Match && scaling != Canvas::Scaling::Expand) || width <= 0) return 1;
  return width / std::max(designWidth, 1.0f);
}

void QueltDesignSpace::Apply() {
  Box* parent = Above();
  float factor = Factor();
  if (!parent || factor <= 0) return;
  lastParent_ = parent->size();
  Vector2 room = lastParent_;
  if (room.x <= 1 || room.y <= 1) room = Vector2{designWidth, designWidth * 9 / 16} * factor;  // not laid out yet
  Box& box = node().Need<Box>();
  // Size and scale cancel out: in a parent of 2560 by 1440 with a factor of 4/3 the box is 1920 by
  // 1080 and is drawn as large as the parent.
  box.SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({0, 0}).SetSize(room / factor);
  node().SetLocalScale({factor, factor, 1});
}

void QueltDesignSpace::OnEnable() {
  shown->push_back(Ref<QueltDesignSpace>(this));
  Apply();
}

void QueltDesignSpace::OnDisable() {
  // Also clears out entries whose panel no longer exists.
  std::erase_if(*shown, [this](const auto& space) { return !space || space.Get() == this; });
}

void QueltDesignSpace::OnLateFrame() {
  Box* parent = Above();
  if (!parent) return;
  // Listens before it rests, so that a change of the parent's size wakes it again.
  parent->resized.Listen(this, &QueltDesignSpace::Wake);
  Rest();
  // Catches a size that changed since the last Apply, such as by the parent's first layout.
  if (!(parent->size() == lastParent_)) Apply();
}

}  // namespace Quelt::UI
