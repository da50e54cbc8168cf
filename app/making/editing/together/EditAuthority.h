#pragma once
#include "app/making/editing/state/EditTarget.h"

namespace Quelt::Editing {

enum class EditAuthorityState : int32_t {
  None = 0,      // nothing is watched
  Writable = 1,  // it is ours, or nobody else knows it
  Claiming = 2,  // it was asked for
  Refused = 3,   // somebody keeps it
  Lost = 4       // it was ours, and somebody took it
};

// Whether this device may change the thing that is selected. Asks the room for it, a few times while somebody else
// holds it, and says when that was in vain or when somebody took it away.
class EditAuthority final : public Object {
 public:
  static constexpr int MaxAttempts = 3;
  static constexpr double AttemptSeconds = 1;

  EditAuthorityState State() const { return state_; }
  bool CanWrite() const { return state_ == EditAuthorityState::Writable; }
  IEditTarget* Target() const { return target_.Get(); }
  void Watch(IEditTarget* target, double now);  // or nothing
  void Follow(IEditTarget* target) { Watch(target, now_); }
  void Tick(double now);  // each frame, by the same clock

  Event<EditAuthorityState> Changed;
  Event<const char*> Announced;  // the key of a warning

 private:
  void Attempt();
  void Set(EditAuthorityState state);
  void HearAuthority();
  void HearDespawned();
  Ref<IEditTarget> target_;
  EditAuthorityState state_ = EditAuthorityState::None;
  int attempts_ = 0;
  double attemptAt_ = 0, now_ = 0;
  bool reported_ = false;
};

}  // namespace Quelt::Editing
