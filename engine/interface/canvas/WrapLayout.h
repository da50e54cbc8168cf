#pragma once
#include "engine/interface/canvas/LayoutGroup.h"

// Children in lines, as words in a text: in as few lines as they need, and these about equally long.
class WrapLayout final : public LayoutGroup {
 public:
  WrapLayout& SetSpacing(Vector2 spacing) {
    Set(spacing_, spacing);
    return *this;
  }
  WrapLayout& SetFills(bool on) {  // the children of a line share what it has left over
    Set(fills_, on);
    return *this;
  }

  Sizes Wants(int axis) override;
  void Arrange(int axis) override;

 private:
  template <class F>
  void EachLine(F tell);
  Vector2 spacing_;
  bool fills_ = false;
};
