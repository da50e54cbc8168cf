/*
 * Shows a long list as a scrolling grid with cells for little more than the visible rows. Show
 * only notes the number of items; Refresh does the work, measuring the rows when something has
 * changed, freeing cells that left the view and filling them with items that entered it. Top and
 * RowAt translate between rows and heights, and depend on what the last Refresh measured.
 */
#include "app/interface/widgets/lists/CreatorShelf.h"

#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::Creator {

CreatorShelf& CreatorShelf::Build(Node& parent, std::string name, Cells cells, Make make, Fill fill) {
  ScrollView& view = UI::QueltUIFactory::ScrollView(parent, std::move(name));
  // Refresh sets the height of the content itself, and a fitter would compete with it.
  DestroyNow(*view.content()->node().Get<ContentFitter>());
  return view.node().Add<CreatorShelf>([&](CreatorShelf& shelf) {
    shelf.view_ = view;
    shelf.cells_ = cells;
    shelf.make_ = std::move(make);
    shelf.fill_ = std::move(fill);
  });
}

void CreatorShelf::Show(size_t items) {
  items_ = items;
  stale_ = true;
}

bool CreatorShelf::AreLarge() const {
  constexpr size_t Few = 6;
  return cells_.growth > 0 && items_ <= Few;
}

float CreatorShelf::Width(size_t columns) const {
  // One extra gap makes each column a cell plus a gap. Content 1030, margin 20 and gap 10 give
  // 1000, so four columns are 250 - 10 = 240 wide.
  const float room = view_->content()->width() - 2 * cells_.margin + cells_.between;
  return room / static_cast<float>(columns) - cells_.between;
}

size_t CreatorShelf::Columns() const {
  constexpr size_t OfLarge = 3;
  if (cells_.columns > 0) return static_cast<size_t>(cells_.columns);
  const float room = Width(1) + cells_.between;
  // At least one column, even in a view without width, because callers divide by the result.
  const auto most = static_cast<size_t>(std::max(room / (cells_.size.x + cells_.between), 1.0f));
  return AreLarge() ? std::min(most, OfLarge) : most;
}

void CreatorShelf::Measure(size_t rows) {
  tops_.clear();
  if (!cells_.isLow) return;
  tops_.push_back(0);
  const float width = SharesWidth() ? Width(columns_) : cells_.size.x;
  for (size_t row = 0; row < rows; ++row) {
    bool low = true;
    for (size_t item = row * columns_; low && item < std::min((row + 1) * columns_, items_); ++item)
      low = cells_.isLow(item, width);
    // A row is low only if all its items are. With height 100, gap 10 and spare 30, a low row and
    // a high one give tops 0, 80, 190; the last is the end of the list.
    tops_.push_back(tops_.back() + height_ + cells_.between - (low ? cells_.spare : 0));
  }
}

float CreatorShelf::Top(size_t row) const {
  if (tops_.empty()) return static_cast<float>(row) * (height_ + cells_.between);
  return tops_[std::min(row, tops_.size() - 1)];
}

size_t CreatorShelf::RowAt(float down) const {
  if (tops_.empty()) return static_cast<size_t>(down / (height_ + cells_.between));
  // The row is the last one whose top is not below the position: with tops 0, 80, 190, position
  // 100 gives row 1.
  return static_cast<size_t>(std::max<ptrdiff_t>(std::ranges::upper_bound(tops_, down) - tops_.begin(), 1) - 1);
}

Node* CreatorShelf::CellOf(size_t item) const {
  auto found = std::ranges::find(*shown_, item, &Cell::item);
  return found == shown_->end() ? nullptr : &found->box->node();
}

void CreatorShelf::ScrollTo(size_t item) {
  const float top = cells_.margin + Top(item / Columns());
  const float height = view_->viewport()->height(), at = view_->content()->anchoredPosition().y;
  // Moves no further than needed: the inner max brings the lower edge into view, the outer min
  // keeps the upper edge there, and wins if the cell is taller than the view.
  const float wanted = std::min(std::max(at, top + height_ + cells_.margin - height), top - cells_.margin);
  if (wanted != at) view_->content()->SetAnchoredPosition({0, std::max(wanted, 0.0f)});
}

void CreatorShelf::Put(Cell& cell, size_t item) {
  const size_t columns = Columns();
  const auto column = static_cast<float>(item % columns);
  const float top = Top(item / columns);
  Box& box = *cell.box;
  box.Place(0, cells_.margin + column * (cells_.size.x + cells_.between), cells_.size.x);
  // The distance to the next row less the gap, so cells in a low row lose the spare height.
  box.Place(1, cells_.margin + top, Top(item / columns + 1) - top - cells_.between);
  if (SharesWidth()) {
    const auto all = static_cast<float>(columns);
    // Anchors split the full content width, and share corrects for margins and gaps. With the
    // width 1030 from above and four columns it is -7.5, and column 1 runs from 270 to 510.
    const float share = (cells_.between - 2 * cells_.margin) / all;
    box.SetAnchors({column / all, 1}, {(column + 1) / all, 1});
    box.SetOffsetMin({cells_.margin + column * share, box.offsetMin().y});
    box.SetOffsetMax({cells_.margin + (column + 1) * share - cells_.between, box.offsetMax().y});
  }
  cell.item = item;
  cell.box->node().SetActive(true);
  fill_(cell.box->node(), item);
}

void CreatorShelf::Refresh() {
  const size_t columns = Columns();
  const float wider = AreLarge() ? std::max(Width(columns) - cells_.size.x, 0.0f) : 0,
              high = cells_.size.y + wider * cells_.growth;
  // Measure reads columns_ and height_, so both are set before it runs.
  stale_ = stale_ || columns != columns_ || high != height_;
  columns_ = columns;
  height_ = high;
  const size_t rows = (items_ + columns - 1) / columns;
  Box& content = *view_->content();
  if (stale_) {
    Measure(rows);
    // Top(rows) includes a gap after the last row, which is taken off unless there are no rows.
    const float height = 2 * cells_.margin + Top(rows) - (rows ? cells_.between : 0);
    if (content.height() != height) content.SetSize(1, height);
  }
  const float seen = view_->viewport()->height(), top = std::max(content.anchoredPosition().y - cells_.margin, 0.0f);
  const size_t first = RowAt(top) * columns, last = std::min((RowAt(top + seen) + 1) * columns, items_);
  // An item that has a cell already keeps it.
  for (Cell& cell : *shown_) {
    if (cell.item >= first && cell.item < last) continue;
    // SIZE_MAX marks a free cell. While merely scrolling it may stay active, as it lies outside
    // the visible rows; after a change of layout its old place could be in view.
    cell.item = SIZE_MAX;
    if (stale_) cell.box->node().SetActive(false);
  }
  for (size_t item = first; item < last; ++item) {
    auto cell = std::ranges::find(*shown_, item, &Cell::item);
    if (cell != shown_->end()) {
      // While scrolling, a kept cell is neither placed nor filled again.
      if (stale_) Put(*cell, item);
      continue;
    }
    cell = std::ranges::find(*shown_, SIZE_MAX, &Cell::item);
    if (cell == shown_->end()) {
      shown_->push_back({Ref<Box>(make_(content).Get<Box>())});
      // Taken anew, since push_back may have moved the cells.
      cell = shown_->end() - 1;
    }
    Put(*cell, item);
  }
  stale_ = false;
}

}  // namespace Quelt::Creator
