#pragma once
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// A window shows a part of a document that an editor has open, such as a line of a dialogue. The window closes with the
// editor. If the part is deleted on another device, the window closes too, and one reads why.
//
//   PartWatch::On(*modal_->footer, {.editor = *studio_, .isThere = [this] { return Line(); }, .name = "Hello"});
class PartWatch final : public Component {
 public:
  struct Part {
    Ref<Object> editor;             // none: the window stays
    std::function<bool()> isThere;  // asked while the editor is open
    std::string name;
  };
  static void On(const Node& window, Part part);  // `window`: anything in it
  void OnFrame() override;

 private:
  Part part_;
  bool watches_ = false;
};

}  // namespace Quelt::Creator
