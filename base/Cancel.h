#pragma once
#include "base/Waiting.h"

// Told when a Cancel is requested. Leaves its list by itself.
class CancelHook {
 public:
  virtual void OnCancel(WaitList& woken) = 0;
  bool hooked() const { return list_; }

 protected:
  CancelHook() = default;
  CancelHook(const CancelHook&) = delete;
  ~CancelHook() { Unhook(); }
  void Unhook();

 private:
  friend class Cancel;
  friend struct CancelState;
  struct CancelState* list_ = nullptr;
  CancelHook *before_ = nullptr, *after_ = nullptr;
};

struct CancelState {
  uint32_t owners = 1;
  bool requested = false;
  CancelHook* first = nullptr;
  void Remove(CancelHook& hook);
};

// Tells work that its result is no longer wanted. An empty one never does.
class Cancel {
 public:
  Cancel() = default;
  Cancel(const Cancel& other) : state_(other.state_) {
    if (state_) ++state_->owners;
  }
  Cancel(Cancel&& other) noexcept : state_(std::exchange(other.state_, nullptr)) {}
  Cancel& operator=(Cancel other) noexcept {
    std::swap(state_, other.state_);
    return *this;
  }
  ~Cancel();
  bool Requested() const { return state_ && state_->requested; }
  void ThrowIfRequested() const {
    if (Requested()) throw Cancelled();
  }
  void Hook(CancelHook& hook) const;
  bool operator==(const Cancel&) const = default;

 protected:
  CancelState* state_ = nullptr;
};

// The side that cancels. Linked to others, it is cancelled with each of them. A copy is a new one.
class CancelSource : Cancel, CancelHook {
 public:
  CancelSource();
  explicit CancelSource(Cancel parent);
  CancelSource(Cancel one, Cancel two);
  CancelSource(const CancelSource&) : CancelSource() {}
  CancelSource& operator=(const CancelSource&) = delete;
  // Ends every wait on it before it returns.
  void Request();
  void Renew();  // from now on for new work; the old work is not cancelled by it
  bool Requested() const { return Cancel::Requested(); }
  const Cancel& token() const { return *this; }

 private:
  struct Link : CancelHook {
    CancelSource* source;
    void OnCancel(WaitList& woken) override { source->Spread(woken); }
  };
  void OnCancel(WaitList& woken) override { Spread(woken); }
  void Spread(WaitList& woken);
  Link second_;
};

// The base of all our awaitables: one waiting coroutine and, if wanted, a Cancel that ends the wait at once although
// nobody completed it.
class Wait : CancelHook {
 public:
  // Set while the run ends: every wait then throws, so that the coroutines leave memory.
  static inline constinit thread_local bool abandoned = false;

  explicit Wait(Cancel cancel = {}) : cancel_(std::move(cancel)) {}

 protected:
  bool Over() const { return abandoned || cancel_.Requested(); }
  template <class Promise>
  void StandIn(WaitList& list, std::coroutine_handle<Promise> coroutine) {
    waiter_.Hold(coroutine);
    list.Add(waiter_);
    cancel_.Hook(*this);
  }
  void Finish() {  // first thing after the wait
    Unhook();
    if (cancelled_ || waiter_.list || Over()) throw Cancelled();
  }
  Waiter waiter_;

 private:
  void OnCancel(WaitList& woken) override;
  Cancel cancel_;
  bool cancelled_ = false;
};
