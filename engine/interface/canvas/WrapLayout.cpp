#include "engine/interface/canvas/WrapLayout.h"

// Of all ways to break them into the fewest lines, the one that leaves the least squares of free room.
template <class F>
void WrapLayout::EachLine(F tell) {
  constexpr float Rounding = 0.01f;
  struct Rest {  // from this item to the last
    int lines = 0;
    float free = 0, used = 0;  // used: by the first line
    size_t next = 0;           // begins the second one
  };
  const auto items = Items();
  const float room = Inner(0);
  std::vector<Rest> rest(items.size() + 1);
  for (size_t from = items.size(); from-- > 0;) {
    float used = -spacing_.x;
    for (size_t to = from; to < items.size(); ++to) {
      used += spacing_.x + Layout::Preferred(*items[to], 0);
      if (to > from && used > room + Rounding) break;
      const Rest& after = rest[to + 1];
      const Rest now{after.lines + 1, after.free + (room - used) * (room - used), used, to + 1};
      Rest& best = rest[from];
      if (to == from || now.lines < best.lines || (now.lines == best.lines && now.free <= best.free)) best = now;
    }
  }
  for (size_t from = 0; from < items.size(); from = rest[from].next)
    tell(items.subspan(from, rest[from].next - from), rest[from].used);
}

Sizes WrapLayout::Wants(int axis) {
  const float around = padding().Along(axis);
  float most = 0, all = 0;
  if (axis == 0) {
    for (Box* item : Items()) {
      const float wide = Layout::Preferred(*item, 0);
      auto* lines = item->node().Get<WrapLayout>();  // it needs no more than the widest of its own
      most = std::max(most, lines ? lines->Wants(0).min : wide);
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
  EachLine([&](std::span<Box* const> line, float used) {
    const float more = fills_ ? std::max(Inner(0) - used, 0.0f) / static_cast<float>(line.size()) : 0;
    float at = padding().left, high = 0;
    for (Box* item : line) {
      const float size = Layout::Preferred(*item, axis);
      if (axis == 0) {
        const float wide = std::min(size + more, Inner(0));
        item->Place(0, at, wide);
        at += wide + spacing_.x;
      } else {
        item->Place(1, down, size);
        high = std::max(high, size);
      }
    }
    down += high + spacing_.y;
  });
  // Other widths shift items to other lines, also where there are as many lines as before.
  if (axis == 0) Arrange(1);
}
