#pragma once
#include "engine/interface/controls/TextField.h"

namespace Quelt::UI {

// What the keyboard does for a form: its first empty field is written in at once, and Enter in a field presses its
// button.
class QueltFormNavigation final : public Component {
 public:
  Ref<Button> submitButton;
  bool focusFirstField = true;

  void FocusFirstEmpty();
  void Submit();

  void OnEnable() override;
  void OnFrame() override;

 private:
  bool focusSoon_ = false;
};

}  // namespace Quelt::UI
