#pragma once
#include "app/room/RoomTool.h"
#include "engine/interface/controls/Control.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Editing {

// A chip of the bar of tools: an icon over a word, painted by whether it is on, pointed at and usable.
class EditChip final : public Button {
 public:
  using Look = RoomTool::Look;
  Look look = Look::Plain;
  Ref<Image> plate, icon;
  Ref<Label> words, count;  // `count` stands in the badge

  bool isOn() const { return on_; }
  void SetOn(bool on);
  void Say(std::string_view icon, std::string_view key);
  void ShowCount(int number);
  void Repaint();

  void Press() override;
  void OnEnable() override;
  void OnDisable() override;
  void OnPointerEnter(PointerEvent& event) override;

 protected:
  void OnState(State state, bool atOnce) override { Repaint(); }

 private:
  std::string picture_;
  bool on_ = false;
};

}  // namespace Quelt::Editing
