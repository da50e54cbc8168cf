#pragma once
#include "app/interface/widgets/QueltButton.h"
#include "engine/interface/canvas/Canvas.h"

namespace Quelt::Whiteboard {

class WhiteboardDesk;

// Inks, widths, eraser, undo, clear and close, at the bottom of the screen while one draws.
class WhiteboardToolbar final : public Component {
 public:
  static constexpr int SortingOrder = 28000, CatcherOrder = -100;
  static WhiteboardToolbar& Create(WhiteboardDesk& desk);
  void Show(bool show);
  void Refresh();
  // On phones a sheet below all else takes the fingers, so that they don't turn the view.
  bool IsCatcher(const Node& hit) const { return catcher_ && catcher_.Get() == &hit; }

 private:
  void Build();
  UI::QueltButton& Square(Node& parent, const std::string& name, const std::string& tooltipKey, Action<> press);
  static Image& Dot(Node& parent, std::string name, float size, const Color& color);

  Ref<WhiteboardDesk> desk_;
  Ref<Canvas> canvas_, sheet_;
  Ref<Node> catcher_;
  std::vector<Ref<UI::QueltButton>> inks_, widths_;
  std::vector<Ref<Image>> dots_;
  Ref<UI::QueltButton> eraser_;
};

}  // namespace Quelt::Whiteboard
