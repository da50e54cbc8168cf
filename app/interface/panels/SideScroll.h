#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

// A row of buttons or cards that scrolls sideways where it is too long, with an arrow where it goes on. Buttons are
// seen whole or not at all, cards fade.
class SideScroll final : public Component {
 public:
  static SideScroll& Build(Node& parent, std::string name, float height, float spacing,
                           UI::ColorRole ground = UI::ColorRole::Surface);
  Box& content() const { return *content_; }
  void Show(Box& item);
  void OnLateFrame() override;

 private:
  bool ShowWhole(const bool (&goesOn)[2]);
  Ref<Box> content_;
  Ref<ScrollView> view_;
  Ref<ClipBox> clip_;
  Ref<Gradient> fades_[2];  // left, right
  Ref<Node> arrows_[2];
};

}  // namespace Quelt::Creator
