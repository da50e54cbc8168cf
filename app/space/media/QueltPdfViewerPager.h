#pragma once
#include "app/interface/widgets/QueltButton.h"

// Turns the pages of a document that is seen large: arrows and a counter in the foot of the picture viewer, and keys.
class QueltPdfViewerPager final : public Component {
 public:
  Ref<Node> group;
  Ref<Quelt::UI::QueltButton> back, next;
  Ref<Label> counter;
  static void Build(Node& footer, const Quelt::UI::QueltTheme& theme, float scale);  // once
  void OnFrame() override;

 private:
  void Arrange(bool hasPages);
};
