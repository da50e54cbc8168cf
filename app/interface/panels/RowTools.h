#pragma once
#include <vector>

#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"

namespace Quelt::Creator {

// Shows the buttons of a row only while the pointer is over it: in a list, what people wrote comes first. Where nothing
// points, on phones and in headsets, they are always seen.
class RowTools final : public Component, public EnterHandler, public ExitHandler {
 public:
  // All that stands behind `before` in its row, but for what is lit.
  static void Behind(Node& before, Node& card);
  void OnPointerEnter(PointerEvent&) override { Show(true); }
  void OnPointerExit(PointerEvent&) override { Show(false); }

 private:
  void Show(bool shown);
  std::vector<Ref<Group>> tools_;
};

}  // namespace Quelt::Creator
