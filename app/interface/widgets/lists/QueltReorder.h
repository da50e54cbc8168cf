#pragma once
#include <functional>

#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// Lets the rows of a list be dragged into another order. On a touch screen, where a drag may mean to scroll a long
// list, a row is lifted by its grip, or after it was held for a moment.
class QueltReorder final : public Component,
                           public DownHandler,
                           public UpHandler,
                           public DragReadyHandler,
                           public DragBeginHandler,
                           public DragHandler,
                           public DragEndHandler,
                           public DragCancelHandler {
 public:
  static constexpr float HoldSeconds = 0.35f, EdgeBand = 48;
  std::string group;       // rows change places with those of the same group
  Action<int, int> moved;  // from and to, among the rows of the group
  Ref<Node> grip;
  bool still = false;  // never lifts

  static QueltReorder* On(Box* row, std::string_view group, Action<int, int> moved, bool withGrip = false,
                          Node* gripIn = nullptr);
  static QueltReorder* Still(Box* row, std::string_view group);
  // For one frame in which something is carried at this pixel; true if the list moved.
  static bool ScrollAtEdge(ScrollView& list, Vector2 pixel, const View* view);
  // Does with a list what the rows did.
  template <class T>
  static void Move(std::vector<T>& items, int from, int to) {
    auto count = static_cast<int>(items.size());
    if (from < 0 || to < 0 || from >= count || to >= count || from == to) return;
    auto at = [&](int index) { return items.begin() + index; };
    if (from < to)
      std::rotate(at(from), at(from + 1), at(to + 1));
    else
      std::rotate(at(to), at(from), at(from + 1));
  }

  void OnDisable() override;
  void OnFrame() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnDragReady(PointerEvent& event) override;
  void OnDragBegin(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnDragEnd(PointerEvent& event) override;
  void OnDragCancel(PointerEvent& event) override;

 private:
  std::vector<Box*> Rows() const;  // those of the group, in order
  int IndexAmong(const std::vector<Box*>& rows) const;
  float PointerHeight() const;  // in the list's space
  ScrollView* Scroll();
  void Lift(const PointerEvent& event);
  void Follow();
  void Drop();
  void AutoScroll();

  struct Drag {
    Ref<Box> list, gap;
    Ref<Node> edge;
    Ref<ScrollView> scroll;
    Ref<PointerEvent> by;  // whose drag it is
    Vector2 at;
    float grabOffset = 0, rowX = 0;
    int from = -1, fromSibling = -1;
    bool carrying = false, scrolling = false, held = false, touch = false, wasIgnored = false;
    double pressedAt = -1;
  };
  Live<Drag> drag_;
};

}  // namespace Quelt::UI
