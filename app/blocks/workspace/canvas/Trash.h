#pragma once
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"

// Takes away what is dropped on it. Only seen while something is dragged.
class Trash final : public Component {
 public:
  static Trash& Build(Node& parent);
  bool Contains(const PointerEvent& event) const;  // a little around it too
  void Show(bool shown);
  void SetHot(bool hot);
  bool hot() const { return hot_; }

  void OnFrame() override;

 private:
  Ref<Group> group_;
  bool shown_ = false, hot_ = false;
  float size_ = 1;
};
