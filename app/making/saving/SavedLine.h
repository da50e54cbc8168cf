#pragma once
#include "engine/interface/graphics/Label.h"

// Says in the footer of a window that what one changes there is kept. It stands at the same place everywhere: it takes
// the free space before the buttons at the right.
//
//   SavedLine::Add(*modal_->footer);
//   CreatorUI::Button(*modal_->footer, "common.done", ...);
class SavedLine final : public Component {
 public:
  static void Add(Node& footer, std::string_view savedKey = "kit.settings.saved");
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Say();
  std::string savedKey_;
};
