#pragma once
#include "app/classroom/boards/QueltWhiteboard.h"

namespace Quelt::Whiteboard {

// Turns the way of a mouse, a finger or the tip of a pen into strokes. What is drawn between `Begin` and `Lift` is
// undone together.
class WhiteboardWriter {
 public:
  static constexpr double LiveSeconds = 0.08;  // between the pieces of a stroke that others get while it is drawn

  bool Down() const { return bool(board_); }
  QueltWhiteboard* Board() const { return board_.Get(); }

  void Begin(QueltWhiteboard& board, Ink ink, uint16_t width, bool erase);  // stays up where one may not draw
  void Add(Vector2 onBoard);                                                // off the board, it draws on the edge
  void Tick();                                                              // once a frame
  void Lift();

 private:
  void Start(uint32_t point);
  void Finish();

  Ref<QueltWhiteboard> board_;
  Own<WhiteboardStroke> stroke_;
  WhiteboardStroke pen_;  // without points
  float across_ = 1, up_ = 1, step_ = 0;
  size_t sent_ = 0;
  double nextSend_ = 0;
};

}  // namespace Quelt::Whiteboard
