#pragma once
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/graphics/Label.h"

// Keeps the bar of the home screen beside the tabs where words are large: its buttons lose theirs, one after another,
// and get them back when there is room. Their pictures and tips still say what they do. In the end all of it shrinks.
class QueltHomeFit final : public Component {
 public:
  static constexpr float Gap = 24, Smallest = 0.5f;
  std::vector<Ref<Box>> tabs;  // the rows of tabs, of which one is shown
  void OnLateFrame() override;

 private:
  bool Silence();
  void Scale(float scale);
  Live<std::vector<std::pair<Ref<Node>, float>>> silent_;  // what went, and how wide it was
  Live<uint32_t> seen_;
};
