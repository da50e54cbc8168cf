#pragma once
#include "app/making/editing/EditSession.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/handles/EditNudgePolicy.h"

namespace Quelt::Editing {

// Moves all that is selected as one, for as long as a hand or a key moves it. What it did becomes one thing to undo.
class EditGroupMove {
 public:
  // Before any of them moves. Those that aren't ours yet stay behind, or are asked for and follow as soon as they come.
  void Begin(const EditSession& session, bool asks = false);
  bool Busy() const { return used_ > 0; }
  // As if all were one piece with the leading one. False when that isn't ours any more.
  bool Follow(const IEditTarget& leading, const EditPose& before, const EditPose& now);
  // Each by one step of the keys.
  void Nudge(const EditSession& session, const EditNudgePolicy::Ask& ask, float metres, float degrees, Vector3 view);
  void PutBack();              // as if nothing had been moved
  Own<IEditCommand> Finish();  // lets go of them; none when nothing has really moved

 private:
  std::vector<EditTransformWriter> writers_;  // those in use come first: what others hang under before them
  size_t used_ = 0;
};

}  // namespace Quelt::Editing
