#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Mcp {

// The card at the top of the screen that says when an agent works in the room, or has been stopped. Who may edit the
// space stops it there, and lets it go on.
class QueltMcpChip final : public Component {
 public:
  static constexpr double LingerSeconds = 2.5;
  static constexpr int ChipOrder = 28500, OverWindows = 29040;
  static inline Only<QueltMcpChip> instance;
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  void OnActivity(bool active, const std::string& name);
  void OnStopped(bool stopped);
  void Show(std::string_view key, const Creator::QueltLoc::Arguments& arguments = {});
  void ShowButtons();
  void Build();

  Ref<Box> card_;
  Ref<Label> words_;
  Ref<UI::QueltButton> stop_, resume_;
  double hideAt_ = -1;
};

}  // namespace Quelt::Mcp
