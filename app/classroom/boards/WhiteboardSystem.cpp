/*
 * Holds boards to paint and boards waiting for a key, works through both lists late in the frame,
 * and rests when both are empty. Adding a board wakes it; before Boot such calls do nothing.
 */
#include "app/classroom/boards/WhiteboardSystem.h"

#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Whiteboard {

void WhiteboardSystem::Boot() { instance_ = Scenes::Kept().Add("QueltWhiteboards").Add<WhiteboardSystem>(); }

void WhiteboardSystem::MarkDirty(QueltWhiteboard& board) {
  if (!instance_ || std::ranges::find(instance_->dirty_, &board, &Ref<QueltWhiteboard>::Get) != instance_->dirty_.end())
    return;
  instance_->dirty_.emplace_back(board);
  instance_->Wake();
}

void WhiteboardSystem::WaitForKey(QueltWhiteboard& board) {
  if (!instance_) return;
  instance_->unkeyed_.push_back({board, Clock::RealTime() + KeyWaitSeconds});
  instance_->Wake();
}

void WhiteboardSystem::OnLateFrame() {
  // Boards marked during painting land in the emptied list, so the loop doesn't walk a list that
  // grows.
  now_.swap(dirty_);
  for (const Ref<QueltWhiteboard>& board : now_) {
    if (board && board->Paint()) dirty_.push_back(board);
  }
  now_.clear();
  std::erase_if(unkeyed_,
                [](const Waiting& one) { return !one.board || one.board->TryKey(Clock::RealTime() > one.until); });
  // A board whose Paint returned true keeps this awake.
  if (dirty_.empty() && unkeyed_.empty()) Rest();
}

}  // namespace Quelt::Whiteboard
