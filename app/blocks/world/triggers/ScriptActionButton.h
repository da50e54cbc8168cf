#pragma once
#include "base/PerRun.h"
#include "engine/interface/controls/Control.h"

// The one key that scripts share: E, a button beside the jump button on phones, the left controller's first button in a
// headset. It counts while a script listens and nothing else needs the key.
class ScriptActionButton final : public Component {
 public:
  static constexpr int Order = -500;  // before the scripts look
  static void Acquire();
  static void Release();
  static bool PressedThisFrame();
  void OnFrame() override;

 private:
  void Show(bool allowed);
  void Build();
  Ref<Button> phoneButton_;
  bool phoneTapped_ = false;
};
