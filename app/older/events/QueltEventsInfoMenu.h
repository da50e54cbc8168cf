#pragma once
#include "app/interface/notices/ScreenCard.h"
#include "base/PerRun.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// The card of the running task, for everybody in the room: what to do, how long there is, and how far the list is.
class QueltEventsInfoMenu final : public Component {
 public:
  static void showInfoMenu(bool show) { *wanted_ = show; }  // on this device; it is shown until somebody hides it
  static bool Shown() { return *wanted_; }
  static std::string OnWrist();  // of a headset
  static void Boot();
  void OnCreate() override;
  void OnFrame() override;

 private:
  void Redraw();
  void Tick();

  static inline PerRun<bool> wanted_{true};
  Ref<UI::ScreenCard> card_;
  Ref<Label> left_;
  int leftShown_ = -1;
  bool stale_ = true, failed_ = false, seen_ = true;
};

}  // namespace Quelt::Creator
