#include "engine/interface/canvas/WrapLayout.h"

template <class F>
void WrapLayout::EachLine(F tell) {
  constexpr float Rounding = 0.01f;
  const auto items = Items();
  const float room = Inner(0) + Rounding;
  for (size_t from = 0; from < items.size();) {
    float used = Layout::Preferred(*items[from], 0);
    size_t to = from + 1;
    for (; to < items.size(); ++to) {
      const float more = used + spacing_.x + Layout::Preferred(*items[to], 0);
      if (more > room) break;
      used = more;
    }
    tell(items.subspan(from, to - from), std::max(room - Rounding - used, 0.0f));
    from = to;
  }
}

Sizes WrapLayout::Wants(int axis) {
  const float around = padding().Along(axis);
  float most = 0, all = 0;
  if (axis == 0) {
    for (Box* item : Items()) {
      const float wide = Layout::Preferred(*item, 0);
      most = std::max(most, wide);
      all += (all > 0 ? spacing_.x : 0) + wide;
    }
    return {most + around, all + around, 0};
  }
  EachLine([&](std::span<Box* const> line, float) {
    float high = 0;
    for (Box* item : line) high = std::max(high, Layout::Preferred(*item, 1));
    all += (all > 0 ? spacing_.y : 0) + high;
  });
  return {all + around, all + around, 0};
}

void WrapLayout::Arrange(int axis) {
  float down = padding().top;
  const Box* last = Items().empty() ? nullptr : Items().back();
  EachLine([&](std::span<Box* const> line, float left) {
    float at = padding().left, high = 0;
    for (Box* item : line) {
      const float size = Layout::Preferred(*item, axis);
      if (axis == 0) {
        item->Place(0, at + (lastAtEnd_ && item == last ? left : 0), std::min(size, Inner(0)));
        at += size + spacing_.x;
      } else {
        item->Place(1, down, size);
        high = std::max(high, size);
      }
    }
    down += high + spacing_.y;
  });
}
