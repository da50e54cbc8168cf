/*
 * Follows one target at a time and turns its authority signals and the clock into a state. Watch
 * moves the listeners to a new target and starts a claim, Tick repeats the request or gives up,
 * and HearAuthority corrects the state when the target reports a change. State changes go through
 * Set, which sends out the warning and the event.
 */
#include "app/making/editing/together/EditAuthority.h"

#include "app/making/editing/handles/EditTool.h"

namespace Quelt::Editing {

using State_ = EditAuthorityState;

void EditAuthority::Watch(IEditTarget* target, double now) {
  now_ = std::max(now_, now);
  if (target ? target_ == target : state_ == State_::None) return;
  if (target_) {
    target_->AuthorityChanged.Stop(this);
    target_->Despawned.Stop(this);
  }
  target_ = target;
  attempts_ = 0;
  reported_ = false;
  if (!target) return Set(State_::None);
  target->AuthorityChanged.Listen(this, &EditAuthority::HearAuthority);
  target->Despawned.Listen(this, &EditAuthority::HearDespawned);
  if (target->CanWrite()) {
    target->RequestAuthority();
    return Set(State_::Writable);
  }
  Set(State_::Claiming);
  Attempt();
}

void EditAuthority::Attempt() {
  attemptAt_ = now_;
  ++attempts_;
  target_->RequestAuthority();
}

// With MaxAttempts 3 and AttemptSeconds 1, a claim begun at 0 asks at about 0, 1 and 2 and becomes
// Refused at 3. From then on Tick does nothing; HearAuthority or a new Watch has to move the
// state.
void EditAuthority::Tick(double now) {
  now_ = now;
  if (state_ != State_::Claiming || !target_) return;
  if (target_->HasAuthority()) return Set(State_::Writable);
  if (now_ - attemptAt_ < AttemptSeconds) return;
  if (attempts_ >= MaxAttempts) return Set(State_::Refused);
  Attempt();
}

void EditAuthority::HearAuthority() {
  if (target_->CanWrite()) {
    Set(State_::Writable);
  } else if (state_ == State_::Writable) {
    Set(State_::Lost);
  }
}

void EditAuthority::HearDespawned() {
  if (!IEditTarget::Lives(target_)) Watch(nullptr, now_);
}

void EditAuthority::Set(EditAuthorityState state) {
  if (std::exchange(state_, state) == state) return;
  // A state without trouble clears reported_, so a thing that is lost, regained and lost again
  // warns twice.
  const bool trouble = state == State_::Refused || state == State_::Lost;
  // First say it: whoever hears of the change may let go of the thing, and then nobody knows what it was about.
  if (!std::exchange(reported_, trouble) && trouble)
    Announced(state == State_::Refused ? EditLocalizationKeys::NotYours : EditLocalizationKeys::TakenOver);
  Changed(state);
}

}  // namespace Quelt::Editing
