#pragma once
#include "app/making/editing/EditSession.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/editing/handles/EditNudgePolicy.h"

namespace Quelt::Editing {

// Moves all that is selected as one, with what stands on it, for as long as a hand or a key moves it. What it did
// becomes one thing to undo.
class EditGroupMove {
 public:
  // Before any of them moves. Those that aren't ours yet stay behind, or are asked for and follow as soon as they come.
  void Begin(const EditSession& session, bool asks = false);
  bool Busy() const { return used_ > 0; }
  // As if all were one piece with the leading one. False when that isn't ours any more.
  bool Follow(const IEditTarget& leading, const EditPose& before, const EditPose& now);
  // Each by one step of the keys.
  void Nudge(const EditSession& session, const EditNudgePolicy::Ask& ask, float metres, float degrees, Vector3 view);
  RestingPlace::Skips Moving() const;  // what belongs to the things that move
  void PutBack();                      // as if nothing had been moved
  // Lets go of them; what ended up inside something comes out above it. None when nothing has really moved.
  Own<IEditCommand> Finish();

 private:
  struct Rider {
    EditTransformWriter writer;
    Ref<IEditTarget> on;
  };
  void SayIfLocked(const IEditTarget& pulled);
  void TakeAlong();
  void Carry();
  bool ComeOut(EditTransformWriter& writer) const;
  std::vector<Rider> riders_;
  std::vector<EditTransformWriter> writers_;  // those in use come first: what others hang under before them
  size_t used_ = 0;
  bool said_ = false;
};

}  // namespace Quelt::Editing
