#pragma once
#include "app/interface/panels/CreatorModal.h"
#include "base/Only.h"
#include "rooms/wire/RoomValue.h"

// Shows a room the training targets that an administrator has sent to it. The latest list counts, also for those who
// come later.
class TargetsUiLoader final : public Component {
 public:
  static constexpr std::string_view Call = "loadMenu";
  static inline Only<TargetsUiLoader> Instance;

  bool HasTargets() const { return !lines_.empty(); }
  bool IsOpen() const { return window_ && window_->IsShown(); }
  static bool IsShown() { return Instance && Instance->IsOpen(); }
  void Open();

  void OnCreate() override;

 private:
  void loadMenu(const RoomList& lines);
  void Fill();
  void Close() { window_ = nullptr; }
  std::vector<std::string> lines_;
  bool waits_ = false;  // for its turn on the screen
  Own<Quelt::Creator::CreatorModal> window_;
};
