#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The way one level up, the same in windows, studios and pages: an arrow with the name of what is there, before the
// title. Windows have it by themselves when they open from another one.
class WayBack final : public Component {
 public:
  static QueltButton& Add(Node& head, std::string_view key, const Action<>& go, ControlSize size = ControlSize::Medium);
  // For a window that shows one of its further pages. Without `go` it is on its first one again.
  static void ToPage(const CreatorModal& modal, std::string_view key = {}, const Action<>& go = {});
  static void ToWindow(CreatorModal& modal, const CreatorModal* from);  // null: it was opened by itself

  void OnEnable() override;
  void OnLateFrame() override;  // once, in another language

 private:
  std::string Name() const;
  void Go();
  void Show();
  std::string page_;
  Action<> toPage_;
  Ref<CreatorModal> modal_;
  Ref<Label> from_;  // the title of the window below
  Ref<Node> button_, line_;
  std::string shown_;
};

}  // namespace Quelt::Creator
