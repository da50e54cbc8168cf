/*
 * Spreads a request to cancel through lists of hooks. Tokens share one counted CancelState; linked
 * sources and waits hook themselves to it. A request first marks the states and collects the
 * waiting coroutines, and resumes them only when all hooks have been told.
 */
#include "base/Cancel.h"

void CancelHook::Unhook() {
  if (list_) list_->Remove(*this);
}

void CancelState::Remove(CancelHook& hook) {
  (hook.before_ ? hook.before_->after_ : first) = hook.after_;
  if (hook.after_) hook.after_->before_ = hook.before_;
  hook.list_ = nullptr;
  hook.before_ = hook.after_ = nullptr;
}

Cancel::~Cancel() {
  if (state_ && --state_->owners == 0) {
    while (state_->first) state_->Remove(*state_->first);
    delete state_;
  }
}

void Cancel::Hook(CancelHook& hook) const {
  if (!state_) return;
  hook.list_ = state_;
  hook.after_ = state_->first;
  if (hook.after_) hook.after_->before_ = &hook;
  state_->first = &hook;
}

CancelSource::CancelSource() {
  state_ = new CancelState();
  second_.source = this;
}

CancelSource::CancelSource(Cancel parent) : CancelSource() {
  if (parent.Requested()) state_->requested = true;
  parent.Hook(*this);
}

CancelSource::CancelSource(Cancel one, Cancel two) : CancelSource(std::move(one)) {
  if (two.Requested()) state_->requested = true;
  two.Hook(second_);
}

void CancelSource::Request() {
  WaitList woken;
  Spread(woken);
  woken.ResumeAll();
}

// Only the state is exchanged. The hooks on the parents stay, so their later request reaches the
// new state.
void CancelSource::Renew() { static_cast<Cancel&>(*this) = CancelSource().token(); }

void CancelSource::Spread(WaitList& woken) {
  if (state_->requested) return;
  Cancel keep = *this;
  state_->requested = true;
  CancelState& state = *state_;
  // Starts from the first hook each time, as the list may change while one is told.
  while (CancelHook* hook = state.first) {
    state.Remove(*hook);
    hook->OnCancel(woken);
  }
}

void Wait::OnCancel(WaitList& woken) {
  // A wait that has already left its list is not queued a second time.
  if (!waiter_.list) return;
  waiter_.list->Remove(waiter_);
  cancelled_ = true;
  woken.Add(waiter_);
}
