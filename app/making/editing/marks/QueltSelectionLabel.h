#pragma once
#include "base/Only.h"
#include "engine/interface/graphics/Label.h"

// Names what is selected, at the top of the screen, and says how many other things are.
class QueltSelectionLabel final : public Component {
 public:
  static inline Only<QueltSelectionLabel> Instance;
  static QueltSelectionLabel& Build(Node& screen);
  void Show(std::string_view name, size_t count);
  void Hide() { plate_->node().SetActive(false); }
  void OnCreate() override { Instance = this; }
  void OnLateFrame() override;

 private:
  Ref<Box> plate_;
  Ref<Label> words_;
};
