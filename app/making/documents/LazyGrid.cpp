/*
 * Lays out a grid whose cards are built on demand. Build makes one empty slot per item; Fit
 * derives columns and total height from the width, so the list scrolls at full length before any
 * card exists. Each late frame finds the rows in view, takes cards that left them offstage, and
 * builds missing ones. A built card is kept and only hidden.
 */
#include "app/making/documents/LazyGrid.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {
constexpr double MostInFrame = 0.005;  // seconds; the layout of what was built comes on top
}

LazyGrid& LazyGrid::Build(Node& parent, std::string name, ScrollView& view, Vector2 cell, float spacing, size_t count,
                          Make make) {
  Box& box = Factory::Rect(parent, std::move(name));
  Factory::Size(box, -1, cell.y, 1, 0);
  return box.node().Add<LazyGrid>([&](LazyGrid& grid) {
    grid.view_ = view;
    grid.cell_ = cell;
    grid.spacing_ = spacing;
    grid.make_ = std::move(make);
    grid.cards_.resize(count);
  });
}

void LazyGrid::Fit() {
  const float width = node().Get<Box>()->width();
  // With a width of 1000, cells of 280 and a spacing of 14, 1014 / 294 gives 3 columns; the step
  // becomes 338 and each card 324 wide.
  columns_ = static_cast<size_t>(std::max(1.0f, std::floor((width + spacing_) / (cell_.x + spacing_))));
  const float step = (width + spacing_) / static_cast<float>(columns_);  // they share what is left over
  const bool moved = std::exchange(step_, step) != step;
  const float height = static_cast<float>(Rows()) * (cell_.y + spacing_) - spacing_;
  node().Get<LayoutSize>()->SetPreferredHeight(height).SetMinHeight(height);
  for (size_t item = 0; moved && item < cards_.size(); ++item) {
    if (cards_[item]) Put(item);
  }
}

void LazyGrid::Put(size_t item) {
  Box& place = *cards_[item];
  place.Place(0, static_cast<float>(item % columns_) * step_, step_ - spacing_);
  place.Place(1, static_cast<float>(item / columns_) * (cell_.y + spacing_), cell_.y);
}

void LazyGrid::OnLateFrame() {
  if (!view_ || cards_.empty()) return;
  // Positions of the upper edges, counted down from that of this grid.
  const Box &box = *node().Get<Box>(), &port = *view_->viewport();
  const float scale = std::max(Distance(box.Corners()[1], box.Corners()[0]) / std::max(box.height(), 1.0f), 1e-6f);
  const float top = (box.Corners()[1].y - port.Corners()[1].y) / scale, step = cell_.y + spacing_;
  const auto row = [&](float down) {
    // Clamped before the cast, since a negative float has no valid size_t.
    return static_cast<size_t>(std::clamp(down / step, 0.0f, static_cast<float>(Rows())));
  };
  // With 3 columns, a step of 214, top at 500 and a port 800 high, rows 2 to 6 are in view: items
  // 6 to 20.
  const size_t first = row(top) * columns_, last = std::min((row(top + port.height()) + 1) * columns_, cards_.size());
  for (size_t item = first_; item < last_; ++item) {
    if (cards_[item] && (item < first || item >= last)) cards_[item]->SetOffstage(true);
  }
  first_ = first;
  last_ = last;
  complete_ = false;
  const double until = Clock::SinceStart() + MostInFrame;
  for (size_t item = first; item < last; ++item) {
    if (cards_[item]) {
      if (cards_[item]->offstage()) cards_[item]->SetOffstage(false);
      continue;
    }
    // What is left waits for the next frame; complete_ stays false until then.
    if (Clock::SinceStart() > until) return;
    Box& place = Factory::Rect(*this, "Place");
    cards_[item] = place;
    Put(item);
    Factory::Stretch(make_(place, item));
  }
  complete_ = true;
}

}  // namespace Quelt::Creator
