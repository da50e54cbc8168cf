#pragma once
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::Creator {

// Lets learners draw straight lines over a square of cells: with the mouse, a finger, or the arrows and Enter. It knows
// nothing of words. Cells count from the upper left.
class WordSearchDrag final : public Control,
                             public ClickHandler,
                             public SubmitHandler,
                             public DragBeginHandler,
                             public DragHandler,
                             public DragCancelHandler,
                             public DragEndHandler,
                             public KeysHandler {
 public:
  int n = 0;
  Vector2 cell, step, span;           // sizes of a cell, a cell with its gap, the whole square
  double restsUntil = 0;              // real time
  Action<int, int, int, int> picked;  // from, to
  Action<int, int> tapped;
  Action<int, int> pointed;  // the cell that the keys have come to
  Ref<Image> bar;
  int sx = -1, sy = -1, ex = -1, ey = -1;  // the line that is being drawn; -1: none

  static WordSearchDrag& On(Box& box, int size, Vector2 cell, Vector2 step, Node& marks, const Color& colour);
  static Image& Capsule(Node& marks, const Color& colour, bool outline = false);
  static Vector2 Centre(int x, int y, Vector2 cell, Vector2 step, Vector2 span);
  static void Lay(Image& capsule, int fromX, int fromY, int toX, int toY, Vector2 cell, Vector2 step, Vector2 span);

  void Snap(int column, int row);  // the line's end, to the nearest of eight directions

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerClick(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;
  void OnKeys(bool& taken) override;
  void OnSubmit() override;

 private:
  struct Place {
    int x = -1, y = -1;
  };
  Box& Square() const { return node().Need<Box>(); }
  bool Has(int x, int y) const { return x >= 0 && y >= 0 && x < n && y < n; }
  Place Cell(const PointerEvent& event, bool nearest) const;
  void Show();
  Place pressed_, keys_;
};

}  // namespace Quelt::Creator
