#pragma once
#include "base/Cancel.h"

// Waits of routines and tasks in the frame loop: `co_await NextFrame();`, `co_await RealSeconds(0.3f);`. A wait of no
// time still lasts until the next frame. An attached Cancel ends it at once.
class FrameWait : public Wait {
 public:
  bool await_ready() const { return Over(); }
  void await_resume() { Finish(); }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> coroutine) {
    waiter_.due = due_;
    StandIn(*list_, coroutine);
  }

 protected:
  FrameWait(WaitList& list, double due, Cancel cancel) : Wait(std::move(cancel)), list_(&list), due_(due) {}

 private:
  WaitList* list_;
  double due_;
};

struct NextFrame : FrameWait {
  explicit NextFrame(Cancel cancel = {});
};
struct Seconds : FrameWait {  // of game time
  explicit Seconds(float seconds, Cancel cancel = {});
};
struct RealSeconds : FrameWait {
  explicit RealSeconds(float seconds, Cancel cancel = {});
};
struct NextStep : FrameWait {  // of physics
  explicit NextStep(Cancel cancel = {});
};
struct EndOfFrame : FrameWait {  // when everything is drawn
  explicit EndOfFrame(Cancel cancel = {});
};

// The lists behind them, turned by the frame loop.
namespace Waits {
void BeginFrame();  // what is due in this frame
void ResumeFrame();
void ResumeStep();
void ResumeEnd();
}  // namespace Waits
