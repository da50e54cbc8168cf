#pragma once
#include <functional>

#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

// A list of any length with few controls: only what is in view has any, and they are filled anew as it scrolls.
class CreatorShelf final : public Component {
 public:
  struct Cells {
    Vector2 size;     // without a width: as wide as the shelf
    int columns = 1;  // 0: as many as fit
    float between = 8, margin = 10;
    // Few items are larger, with three in a row: so much higher for each unit that they are wider. 0: they aren't.
    float growth = 0;
    // Where all items of a row say so, it is lower by this.
    float spare = 0;
    std::function<bool(size_t item, float width)> isLow = {};
  };
  using Make = std::function<Node&(Node& parent)>;
  using Fill = std::function<void(Node& cell, size_t item)>;
  static CreatorShelf& Build(Node& parent, std::string name, Cells cells, Make make, Fill fill);

  void Show(size_t items);  // their number, or what they are, has changed
  size_t items() const { return items_; }
  Node* CellOf(size_t item) const;  // none while it is out of view
  void ScrollTo(size_t item);
  void Refresh();  // at once, and not with the next frame
  void OnLateFrame() override { Refresh(); }

 private:
  struct Cell {
    Ref<Box> box;
    size_t item = SIZE_MAX;
  };
  bool AreLarge() const;
  bool SharesWidth() const { return cells_.size.x <= 0 || cells_.columns <= 0; }
  float Width(size_t columns) const;  // of a cell, where they share that of the shelf
  size_t Columns() const;
  void Measure(size_t rows);
  float Top(size_t row) const;  // below the margin
  size_t RowAt(float down) const;
  void Put(Cell& cell, size_t item);

  Cells cells_;
  Make make_;
  Fill fill_;
  Ref<ScrollView> view_;
  Live<std::vector<Cell>> shown_;
  std::vector<float> tops_;  // of the rows, and the end; none while all are equally high
  size_t items_ = 0, columns_ = 0;
  float height_ = 0;  // of a cell
  bool stale_ = true;
};

}  // namespace Quelt::Creator
