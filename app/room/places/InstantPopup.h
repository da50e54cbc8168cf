#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// A question of yes or no while people walk about. Nobody walks on behind it; what is asked meanwhile waits for its
// turn.
class InstantPopup final : public Component {
 public:
  static inline Only<InstantPopup> instance;
  void ShowPopUp(bool show, Action<> confirm = {}, Action<> cancel = {}, std::string title = {}, std::string text = {});
  void OnCreate() override;
  void OnDestroy() override { ShowPopUp(false); }

 private:
  Task<> Ask(Action<> confirm, Action<> cancel, std::string title, std::string text);
  bool asking_ = false, shown_ = false;
};
