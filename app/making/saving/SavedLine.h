#pragma once
#include "app/making/editing/together/DeletionWatch.h"
#include "engine/interface/graphics/Label.h"

// Says in the footer of a window that what one changes there is kept. It stands at the same place everywhere: it takes
// the free space before the buttons at the right. If a colleague deletes what the window shows, the window closes.
//
//   SavedLine::Add(*modal_->footer, {.kind = QueltZone::Kind, .element = zone_->Id()});
//   CreatorUI::Button(*modal_->footer, "common.done", ...);
class SavedLine final : public Component {
 public:
  using Part = Quelt::Creator::DeletionWatch::Part;
  // An empty part: settings that a scene always has. `close`: see DeletionWatch.
  static void Add(Node& footer, Part shown, Action<> close = {}, std::string_view savedKey = "kit.settings.saved");
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Say();
  std::string savedKey_;
};
