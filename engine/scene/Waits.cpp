/*
 * Sorts waiting coroutines into lists and resumes them at set points of the frame. BeginFrame must
 * come before ResumeFrame, as it gathers the NextFrame waits and the times now due into `now`. No
 * wait starts out in `now`, so a coroutine that waits again for a frame or a time sleeps until a
 * later BeginFrame.
 */
#include "engine/scene/Waits.h"

#include <array>
#include <cmath>

#include "base/PerRun.h"
#include "engine/scene/Clock.h"

namespace {

// Coroutines that wait for a time, sorted into slots by it, so that a frame looks at a few of them only.
class Wheel {
 public:
  // Times a full turn of 8 seconds apart share a slot: 2.5 gives 80, 10.5 gives 336 and so 80
  // again. That is why TakeDue compares `due` as well.
  WaitList& SlotOf(double due) { return slots_[static_cast<size_t>(Number(due)) % slots_.size()]; }

  void TakeDue(double now, WaitList& into) {
    int64_t last = Number(now);
    // Begins with the last slot again, where waits may be left whose time came later in it, and
    // visits each slot once at most: from 100 to 1000 it starts at 745.
    int64_t first = std::max(last_, last - static_cast<int64_t>(slots_.size()) + 1);
    for (int64_t number = first; number <= last; ++number) {
      WaitList& slot = slots_[static_cast<size_t>(number) % slots_.size()];
      for (Waiter* waiter = slot.first(); waiter;) {
        Waiter* next = waiter->after;
        if (waiter->due <= now) {
          slot.Remove(*waiter);
          into.Add(*waiter);
        }
        waiter = next;
      }
    }
    last_ = last;
  }

 private:
  static int64_t Number(double time) { return static_cast<int64_t>(std::floor(time * 32)); }
  std::array<WaitList, 256> slots_;
  int64_t last_ = 0;
};

struct Waiting {
  WaitList next, now, step, end;
  Wheel game, real;
};
PerRun<Waiting> waiting;

}  // namespace

NextFrame::NextFrame(Cancel cancel) : FrameWait(waiting->next, 0, std::move(cancel)) {}
Seconds::Seconds(float seconds, Cancel cancel)
    : FrameWait(seconds > 0 ? waiting->game.SlotOf(Clock::Time() + seconds) : waiting->next, Clock::Time() + seconds,
                std::move(cancel)) {}
RealSeconds::RealSeconds(float seconds, Cancel cancel)
    : FrameWait(seconds > 0 ? waiting->real.SlotOf(Clock::RealTime() + seconds) : waiting->next,
                Clock::RealTime() + seconds, std::move(cancel)) {}
NextStep::NextStep(Cancel cancel) : FrameWait(waiting->step, 0, std::move(cancel)) {}
EndOfFrame::EndOfFrame(Cancel cancel) : FrameWait(waiting->end, 0, std::move(cancel)) {}

void Waits::BeginFrame() {
  Waiting& all = waiting;
  all.now.TakeFrom(all.next);
  all.game.TakeDue(Clock::Time(), all.now);
  all.real.TakeDue(Clock::RealTime(), all.now);
}
void Waits::ResumeFrame() { waiting->now.ResumeAll(); }
void Waits::ResumeStep() { waiting->step.ResumeAll(); }
void Waits::ResumeEnd() { waiting->end.ResumeAll(); }
