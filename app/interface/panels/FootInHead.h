#pragma once
#include "engine/interface/canvas/Box.h"

class Label;

namespace Quelt::Creator {

class CreatorModal;

// Screens of phones are wide and low. There, the buttons of a high window stand in its head, beside the cross: what it
// holds has the height to itself, and a keyboard never hides them. They stay below where the head has no room for them.
class FootInHead final : public Component {
 public:
  static void On(CreatorModal& modal, bool atOnce);  // or once `SetEnabled` says that the window is too high
  // A hint beside the buttons. On phones it stands below the title, so that these find a place in the head.
  static Label& Hint(CreatorModal& modal, std::string_view key);
  void OnLateFrame() override;

 private:
  bool Fits() const;
  float WidthOfFooter() const;
  Ref<Box> head_, footer_;
  Ref<Label> title_;
  Ref<Node> cross_;
  uint32_t seen_ = 0;  // of `Layout::Arranged`
};

}  // namespace Quelt::Creator
