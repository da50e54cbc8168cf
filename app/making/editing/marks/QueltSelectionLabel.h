#pragma once
#include "base/Only.h"
#include "engine/interface/graphics/Label.h"

// Names what is selected, at the top of the screen, and says how many other things are. The panel of a single thing
// says its name by itself.
class QueltSelectionLabel final : public Component {
 public:
  static inline Only<QueltSelectionLabel> Instance;
  static QueltSelectionLabel& Build(Node& screen);
  void Show(std::string_view name, size_t count);
  void Hide();
  void OnCreate() override { Instance = this; }
  void OnLateFrame() override;

 private:
  Ref<Box> plate_;
  Ref<Label> words_;
  bool wanted_ = false, settled_ = false, alone_ = false;
};
