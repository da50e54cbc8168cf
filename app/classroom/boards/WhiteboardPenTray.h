#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"

namespace Quelt::Whiteboard {

class WhiteboardPen;

// The shelf before a board's lower edge, for people with a headset: four pens, an eraser, and buttons to undo and to
// clear. It stands at a height that everybody reaches, and goes where its board goes.
class WhiteboardPenTray final : public Component {
 public:
  static constexpr float Out = 0.08f, ShelfWidth = 0.56f, ShelfDepth = 0.1f, ShelfThickness = 0.022f;  // metres
  static constexpr float Lowest = 0.8f, Highest = 1.2f;  // above the floor

  static WhiteboardPenTray& Build(QueltWhiteboard& board);
  QueltWhiteboard* Board() const { return board_.Get(); }
  const std::vector<Ref<WhiteboardPen>>& Pens() const { return pens_; }

  void OnCreate() override;
  void OnFrame() override;

 private:
  Node& Slot(const char* name, Vector3 at);
  void BuildButtons();
  void Place();
  Ref<QueltWhiteboard> board_;
  Ref<Node> parts_;
  std::vector<Ref<WhiteboardPen>> pens_;
  Matrix4 placedFor_;
  double nextLook_ = 0;
};

}  // namespace Quelt::Whiteboard
