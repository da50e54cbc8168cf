/*
 * Measures and places the children of a node in rows, columns and grids. `Items` collects the
 * children that take part and keeps the list until `ForgetItems` or `OnEnable` drops it. `Wants`
 * adds up what they ask for, and `Arrange` hands out the room by the same gaps and padding, so a
 * change to one has to be made in the other. Widths must be set before heights are asked for: a
 * grid without a fixed number of columns gets it, and so its rows, from the width it has.
 */
#include "engine/interface/canvas/LayoutGroup.h"

#include "engine/interface/canvas/BelongsTo.h"

void LayoutGroup::Mark() {
  if (ActiveAndEnabled()) Layout::Mark(node());
}

void LayoutGroup::ForgetItems() {
  collected_ = false;
  Mark();
}

void LayoutGroup::OnEnable() {
  Box& box = node().Need<Box>();
  Expect(!box.layout_.group, "A node has two layout groups: " + node().name);
  box.layout_.group = this;
  collected_ = false;
  Layout::Mark(node());
}

// Calls `Layout::Mark` itself, since `Mark` does nothing for a group that isn't active and
// enabled. The box may be gone by now, hence the check.
void LayoutGroup::OnDisable() {
  if (Box* box = node().Get<Box>()) box->layout_.group = nullptr;
  Layout::Mark(node());
}

namespace {

// A `LayoutSize` that is disabled can't take its node out, even if it is set to be ignored.
bool TakesPart(const Node& child) {
  const auto* size = child.Get<LayoutSize>();
  return child.active() && child.Get<Box>() && !(size && size->enabled() && size->ignored());
}

}  // namespace

std::span<Box* const> LayoutGroup::Items() {
  if (std::exchange(*collected_, true)) return *items_;
  items_->clear();
  for (Node* child : node().children()) {
    if (TakesPart(*child)) items_->push_back(child->Get<Box>());
  }
  return *items_;
}

// A size the group doesn't control is minimum and preferred at once, so it neither shrinks nor
// grows.
Sizes LayoutGroup::ItemWants(Box& item, int axis) const {
  if (Controls(axis)) return Layout::Wants(item, axis);
  float size = item.size()[axis];
  return {size, size, 0};
}

// Falls below 0 where the padding is larger than the box: a width of 10 with 8 on both sides gives
// -6.
float LayoutGroup::Inner(int axis) const { return node().Get<Box>()->size()[axis] - padding_.Along(axis); }

// Relies on the order in `Align`, three to a line: `MiddleRight` is 5, so 5 % 3 / 2 = 1 across and
// 5 / 3 / 2 = 0.5 down, the division by 3 being one of integers.
float LayoutGroup::AlignShare(int axis) const {
  int place = static_cast<int>(align_);
  return static_cast<float>(axis ? place / 3 : place % 3) / 2;
}

// ---- rows and columns

namespace {

// A box that hugs its content would shrink around its middle: it keeps to the side on which the others begin instead.
bool HugsContent(const Box& item, int axis) {
  const auto* fitter = item.node().Get<ContentFitter>();
  return fitter && fitter->enabled() && (axis ? fitter->height() : fitter->width()) == ContentFitter::Preferred;
}

const Node* FirstIn(const Node& group) {
  const auto first = std::ranges::find_if(group.children(), [](const Node* child) { return TakesPart(*child); });
  return first == group.children().end() ? nullptr : *first;
}

// Without items, a group may still have a height, by its padding for instance; then it keeps its
// gap.
bool IsEmptyGroup(Box& item) {
  const auto* group = item.node().Get<LineLayout>();
  return group && !FirstIn(item.node()) && Layout::Wants(item, 1).preferred <= 0;
}

// Its own `BelongsTo` decides, whatever it says. Without one, a group without padding at the top
// is judged by its first item, and so on down.
bool BeginsPart(const Node& item) {
  if (const auto* belongs = item.Get<BelongsTo>()) return belongs->side == BelongsTo::Part;
  const auto* group = item.Get<LineLayout>();
  const Node* first = group && group->padding().top <= 0 ? FirstIn(item) : nullptr;
  return first && BeginsPart(*first);
}

// Between two items of a column.
float GapBetween(const Node& upper, const Node& lower, float spacing) {
  constexpr float Tight = 6;
  const auto *above = upper.Get<BelongsTo>(), *below = lower.Get<BelongsTo>();
  const auto either = [&](BelongsTo::Side side) {
    return (above && above->side == side) || (below && below->side == side);
  };
  if (BeginsPart(lower))
    return std::max(spacing, spacing <= Tight || either(BelongsTo::Line) ? BelongsTo::Words : BelongsTo::Parts);
  // From here the order counts: a tight spacing stays as it is, then a side that points across
  // this gap wins over one that points away from it.
  if (spacing <= Tight) return spacing;
  if ((above && above->side == BelongsTo::Below) || (below && below->side == BelongsTo::Above)) return BelongsTo::Near;
  if (above && above->side == BelongsTo::Part) return BelongsTo::Rows;
  if (either(BelongsTo::Above) || either(BelongsTo::Below)) return BelongsTo::Words;
  return either(BelongsTo::Itself) ? BelongsTo::Rows : spacing;
}

// Before each item, along the line.
float GapBefore(std::span<Box* const> items, size_t at, int axis, float spacing) {
  if (at == 0) return 0;
  if (axis == 0) return spacing;
  // An empty group adds no gap, and the next item looks past it: A, empty, B has the one gap
  // between A and B. With nothing but empty groups above there is none.
  if (IsEmptyGroup(*items[at])) return 0;
  size_t above = at;
  while (above > 0 && IsEmptyGroup(*items[above - 1])) --above;
  return above > 0 ? GapBetween(items[above - 1]->node(), items[at]->node(), spacing) : 0;
}

float AllGaps(std::span<Box* const> items, int axis, float spacing) {
  float all = 0;
  for (size_t at = 1; at < items.size(); ++at) all += GapBefore(items, at, axis, spacing);
  return all;
}

}  // namespace

Sizes LineLayout::Expanded(Box& item, int axis) const {
  Sizes wants = ItemWants(item, axis);
  if (expand_[axis]) wants.flexible = std::max(wants.flexible, 1.0f);
  return wants;
}

// Those that fill a row together are equally wide, unless one of them needs more than that.
bool LineLayout::ShareEvenly(std::span<Box* const> items, float even) const {
  // Asks `ItemWants`, not `Expanded`: items that are flexible merely by `expand_` don't count
  // here. Needs at least one item.
  const float flexible = ItemWants(*items[0], 0).flexible;
  return flexible > 0 && std::ranges::all_of(items, [&](Box* item) {
           const Sizes wants = ItemWants(*item, 0);
           return wants.flexible == flexible && wants.preferred <= even;
         });
}

Sizes LineLayout::Wants(int axis) {
  Sizes all{0, 0, 0};
  auto items = Items();
  for (Box* item : items) {
    Sizes wants = Expanded(*item, axis);
    if (axis == along_) {
      // Two items that prefer 50 and 70, with a spacing of 10 and a padding of 5 on both sides,
      // make 140 along the line in a row, while across it the larger one counts.
      all = {all.min + wants.min, all.preferred + wants.preferred, all.flexible + wants.flexible};
    } else {
      all = {std::max(all.min, wants.min), std::max(all.preferred, wants.preferred),
             std::max(all.flexible, wants.flexible)};
    }
  }
  float extra = padding().Along(axis);
  if (axis == along_) extra += AllGaps(items, axis, spacing_);
  all.min += extra;
  all.preferred += extra;
  return all;
}

void LineLayout::Arrange(int axis) {
  auto items = Items();
  if (items.empty()) return;
  float room = Inner(axis), at = padding().Start(axis), share = AlignShare(axis);
  // Reads `at` anew at each call, so that has to be set first. An item whose size isn't controlled
  // keeps it and is aligned within its slot: 40 in a slot of 100, centred, begins 30 further on.
  auto place = [&](Box& item, float slot, float size) {
    if (control_[axis]) {
      item.Place(axis, at, size);
    } else {
      float own = item.size()[axis];
      item.Place(axis, at + (slot - own) * share, own);
    }
  };
  if (axis != along_) {
    float start = at;
    for (Box* item : items) {
      Sizes wants = Expanded(*item, axis);
      const bool fills = wants.flexible > 0 && !HugsContent(*item, axis);
      // With a room of 200, a minimum of 20 and a preferred 80 it gets 80, or 200 if it fills;
      // with a room of 10 it gets 20 and sticks out. The inner max keeps the upper bound of the
      // clamp from falling below the lower one.
      float size = std::clamp(room, wants.min, std::max(wants.min, fills ? room : wants.preferred));
      at = start + (room - size) * share;
      place(*item, size, size);
    }
    return;
  }
  Sizes all{0, 0, 0};
  for (Box* item : items) {
    Sizes wants = Expanded(*item, axis);
    all = {all.min + wants.min, all.preferred + wants.preferred, all.flexible + wants.flexible};
  }
  room -= AllGaps(items, axis, spacing_);
  // A box that hugs its content has exactly that room, but for rounding: a text must not wrap for that.
  float over = room - all.preferred, each = 0, kept = 1;
  if (over > 0.01f) {
    if (all.flexible > 0) {
      each = over / all.flexible;
    } else {
      at += over * share;
    }
  } else if (over < -0.01f && all.preferred > all.min) {
    // All give up the same share of what lies between minimum and preferred: 40 and 100 in a room
    // of 70 keep half of it. Below the minimum nothing shrinks further, and the line runs over its
    // end.
    kept = std::max((room - all.min) / (all.preferred - all.min), 0.0f);
  }
  const float even = room / static_cast<float>(items.size());
  // Three of flexibility 1 that prefer 50, 80 and 100 in a room of 300 get 100 each, where sharing
  // out the 70 left over would give about 73, 103 and 123.
  const bool isEven = axis == 0 && over > 0.01f && ShareEvenly(items, even);
  for (size_t i = 0; i < items.size(); ++i) {
    Sizes wants = Expanded(*items[i], axis);
    float size = isEven ? even : Lerp(wants.min, wants.preferred, kept) + wants.flexible * each;
    at += GapBefore(items, i, axis, spacing_);
    place(*items[i], size, size);
    at += size;
  }
}

// ---- grids

namespace {

// Without a height of its cells, a row is as high as the highest in it asks for.
float HeightOfRow(std::span<Box* const> row, float cell) {
  float most = cell;
  // A given cell height leaves the loop nothing to go through, so no item is measured.
  for (Box* item : cell > 0 ? row.first(0) : row) most = std::max(most, Layout::Preferred(*item, 1));
  return most;
}

}  // namespace

int GridLayout::ColumnCount() {
  if (columns_ > 0) return columns_;
  float step = cell_.x + spacing_.x;
  // The last column has no spacing after it, so one is added to the room: 430 wide, with cells of
  // 100 and a spacing of 10, gives 440 / 110 = 4. The small extra keeps rounding from losing a
  // column. Never below 1, as the loops over rows step by this number.
  return step > 0 ? std::max(1, static_cast<int>((Inner(0) + spacing_.x + 0.001f) / step)) : 1;
}

Sizes GridLayout::Wants(int axis) {
  const auto items = Items();
  const size_t count = items.size();
  if (axis == 1) {
    const auto columns = static_cast<size_t>(ColumnCount());
    float all = padding().Along(1);
    for (size_t at = 0; at < count; at += columns)
      all += HeightOfRow(items.subspan(at, std::min(columns, count - at)), cell_.y) + (at > 0 ? spacing_.y : 0);
    return {all, all, -1};
  }
  auto length = [&](int number) {
    float all = static_cast<float>(number) * (cell_.x + spacing_.x) - spacing_.x;
    return (number > 0 ? all : 0) + padding().Along(0);
  };
  // Without a number of columns it asks for a square, and takes what it gets.
  int cells = columns_ > 0 ? columns_ : static_cast<int>(std::ceil(std::sqrt(static_cast<float>(count))));
  // Ten children ask for 4 columns, 430 wide with cells of 100 and a spacing of 10, but can do
  // with one column of 100. A fixed number of columns is also the minimum.
  return {length(columns_ > 0 ? cells : std::min(cells, 1)), length(cells), -1};
}

void GridLayout::Arrange(int axis) {
  const auto items = Items();
  const size_t count = items.size(), columns = static_cast<size_t>(ColumnCount());
  if (axis == 0) {
    // Counts the columns in use, so that a few cells in a wide grid are aligned as a block; a last
    // row that isn't full begins where the others do.
    const float step = cell_.x + spacing_.x, all = static_cast<float>(std::min(columns, count)) * step - spacing_.x;
    const float start = padding().left + (Inner(0) - all) * AlignShare(0);
    for (size_t i = 0; i < count; ++i) items[i]->Place(0, start + static_cast<float>(i % columns) * step, cell_.x);
  }
  // Also after the widths: fewer columns shift cells to other lines, where there are as many lines as before.
  float top = padding().top + (node().Get<Box>()->height() - Wants(1).preferred) * AlignShare(1);
  // Rows are cut and measured as in `Wants`, whose sum, padding included, has just set where the
  // first one begins.
  for (size_t at = 0; at < count; at += columns) {
    const auto row = items.subspan(at, std::min(columns, count - at));
    const float height = HeightOfRow(row, cell_.y);
    for (Box* item : row) item->Place(1, top, height);
    top += height + spacing_.y;
  }
}
