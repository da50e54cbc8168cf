#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

// A row of buttons that scrolls sideways where it is too long, and fades into an arrow where it goes on.
class SideScroll final : public Component {
 public:
  static SideScroll& Build(Node& parent, std::string name, float height, float spacing,
                           UI::ColorRole ground = UI::ColorRole::Surface);
  Box& content() const { return *content_; }
  void Show(Box& item);
  void OnLateFrame() override;

 private:
  Ref<Box> content_;
  Ref<ScrollView> view_;
  Ref<ClipBox> clip_;
  Ref<Gradient> fades_[2];  // left, right
  Ref<Node> arrows_[2];
};

}  // namespace Quelt::Creator
