#pragma once
#include <vector>

#include "app/interface/panels/CreatorUI.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/Group.h"

namespace Quelt::Creator {

// Shows the buttons of a row only while the pointer or the keyboard is in it: in a list, what people wrote comes first,
// and has their room meanwhile. On phones and tablets, where nothing points and nobody would learn what an icon means,
// they stand in a menu, with their words.
class RowTools final : public Component, public EnterHandler, public ExitHandler {
 public:
  // All that stands behind `before` in its row, but for what is lit.
  static void Behind(Node& before, Node& card);
  // Puts buttons of a row, which tell what they do, into a menu in their place. They go on as before, but out of sight.
  static QueltButton& InMenu(Node& row, const std::vector<QueltButton*>& tools, ControlSize size = ControlSize::Small);
  void OnPointerEnter(PointerEvent&) override { Show(isPointedAt_ = true, hasKeys_); }
  void OnPointerExit(PointerEvent&) override { Show(isPointedAt_ = false, hasKeys_); }
  void OnFrame() override;

 private:
  static void TakeRoom(const Group& tool, bool takes);
  void Show(bool isPointedAt, bool hasKeys);
  bool isPointedAt_ = false, hasKeys_ = false, shown_ = false;
  std::vector<Ref<Group>> tools_;
};

}  // namespace Quelt::Creator
