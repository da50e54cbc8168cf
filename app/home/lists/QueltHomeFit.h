#pragma once
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/graphics/Label.h"

// Keeps the bar of the home screen beside the tabs where words are large: buttons show theirs as far as there is room,
// the most needed first. The pictures and tips of the others still say what they do. In the end all of it shrinks.
class QueltHomeFit final : public Component {
 public:
  static constexpr float Gap = 24, Smallest = 0.5f;
  std::vector<Ref<Box>> tabs;  // the rows of tabs, of which one is shown
  void OnStart() override;
  void OnLateFrame() override;

 private:
  float ShareAmongWords(float free);  // returns the width that is left: below 0 if even the pictures need more
  void Scale(float scale);
  Live<uint32_t> seen_;
};
