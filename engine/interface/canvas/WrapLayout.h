#pragma once
#include "engine/interface/canvas/LayoutGroup.h"

// Children in lines, as words in a text: a line takes as many as fit.
class WrapLayout final : public LayoutGroup {
 public:
  WrapLayout& SetSpacing(Vector2 spacing) {
    Set(spacing_, spacing);
    return *this;
  }
  WrapLayout& SetLastAtEnd(bool on) {  // the last child stands at the right end of its line
    Set(lastAtEnd_, on);
    return *this;
  }

  Sizes Wants(int axis) override;
  void Arrange(int axis) override;

 private:
  template <class F>
  void EachLine(F tell);
  Vector2 spacing_;
  bool lastAtEnd_ = false;
};
