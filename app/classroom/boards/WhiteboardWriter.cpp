/*
 * Collects points into a stroke, shows it on the board as it grows, sends it on in pieces and
 * commits it at the end. Begin comes first, then Add for each new position with Tick once a frame,
 * and Lift last; without a board, Add and Tick do nothing.
 */
#include "app/classroom/boards/WhiteboardWriter.h"

#include "app/classroom/boards/WhiteboardNet.h"
#include "engine/scene/Clock.h"

namespace Quelt::Whiteboard {

void WhiteboardWriter::Begin(QueltWhiteboard& board, Ink ink, uint16_t width, bool erase) {
  // Ends a stroke still open, so that it is committed to its old board before the pen changes.
  Lift();
  if (QueltWhiteboard::MayDraw.Get() && !QueltWhiteboard::MayDraw.Get()(board)) return;
  board_ = board;
  pen_.Color = ink;
  pen_.Width = width;
  pen_.Erase = erase;
  pen_.Group = 0;
  step_ = WhiteboardStroke::MinimumStep(width);
  board.Proportions(across_, up_);
}

void WhiteboardWriter::Add(Vector2 onBoard) {
  if (!board_) return;
  const uint32_t point = WhiteboardStroke::Pack({Clamp01(onBoard.x), Clamp01(onBoard.y)});
  if (!stroke_) return Start(point);
  const uint32_t last = stroke_->Points.back();
  // Measured in the board's proportions, so a wide board doesn't thin out points differently along
  // its two sides.
  if (WhiteboardStroke::Distance(last, point, across_, up_) < step_) return;
  // A full stroke is committed and a new one starts at its last point, which leaves no gap in the
  // line.
  if (stroke_->Points.size() >= WhiteboardStroke::MaxPoints) {
    Finish();
    Start(last);
  }
  stroke_->Points.push_back(point);
  board_->GrewLocal(*stroke_);
}

void WhiteboardWriter::Start(uint32_t point) {
  const int32_t id = WhiteboardNet::NextStrokeId();
  // The first stroke's id becomes the group, and strokes that continue it until the next Begin
  // share it.
  if (!pen_.Group) pen_.Group = id;
  pen_.Author = WhiteboardNet::LocalActor();
  stroke_ = pen_.Continue(id);
  stroke_->Points.push_back(point);
  sent_ = 0;
  nextSend_ = 0;
  board_->BeginLocal(stroke_);
}

void WhiteboardWriter::Tick() {
  if (!stroke_ || !board_ || Clock::RealTime() < nextSend_ || stroke_->Points.size() <= sent_) return;
  WhiteboardNet::SendLive(*board_, *stroke_, sent_, stroke_->Points.size() - sent_);
  sent_ = stroke_->Points.size();
  nextSend_ = Clock::RealTime() + LiveSeconds;
}

void WhiteboardWriter::Finish() {
  const Own<WhiteboardStroke> stroke = std::exchange(stroke_, nullptr);
  if (stroke && board_) board_->CommitLocal(stroke);
}

void WhiteboardWriter::Lift() {
  Finish();
  board_ = nullptr;
}

}  // namespace Quelt::Whiteboard
