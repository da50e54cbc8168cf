/*
 * Keeps the loads that cards ask for and starts them when a slot is free. Request adds a job and
 * wakes the queue; OnLateFrame drops loads that take too long, starts the nearest waiting ones
 * through Begin, and rests when none wait. A job reports its end through the callback from Begin,
 * and Release then frees a slot. The flag shared by slot and callback keeps a second report from
 * freeing another.
 */
#include "app/interface/cards/QueltLoadQueue.h"

#include "app/interface/screen/QueltViewport.h"
#include "base/Only.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

namespace {
Only<QueltLoadQueue> loadQueue;
}

QueltLoadQueue* QueltLoadQueue::Instance(bool make) {
  // Only Request makes the queue; Forget has nothing to remove if there is none.
  if (!loadQueue.Get() && make) loadQueue = Scenes::Kept().Add("QueltLoadQueue").Add<QueltLoadQueue>();
  return loadQueue.Get();
}

void QueltLoadQueue::Request(Box* row, Job job) {
  if (!row || !job) return;
  Instance(true)->waiting_.push_back({row, std::move(job)});
  Instance(true)->Wake();
}

void QueltLoadQueue::Forget(Box* row) {
  QueltLoadQueue* queue = Instance(false);
  if (!queue || !row) return;
  std::erase_if(queue->waiting_, [row](const Waiting& job) { return job.row.Get() == row; });
  // A job that nobody wants any more may never say that it has ended.
  std::erase_if(queue->running_, [row](const Running& job) {
    // Marks the job as ended, so that a late report from it doesn't free the slot of another.
    if (job.row.Get() != row) return false;
    *job.ended = true;
    return true;
  });
  queue->Wake();
}

void QueltLoadQueue::OnLateFrame() {
  std::erase_if(running_, [](const Running& job) { return Clock::RealTime() - job.begun > Patience; });
  while (running_.size() < Concurrent && !waiting_.empty()) {
    size_t nearest = 0;
    float least = std::numeric_limits<float>::max();
    for (size_t i = 0; i < waiting_.size(); ++i) {
      Box* row = waiting_[i].row.Get();
      // A row that is gone gets -1, so that it is picked early and cleared out below without
      // taking a slot.
      float distance = row ? QueltViewport::DistanceFromView(row) : -1;
      if (distance < least) {
        least = distance;
        nearest = i;
      }
    }
    Waiting next = std::move(waiting_[nearest]);
    waiting_.erase(waiting_.begin() + static_cast<ptrdiff_t>(nearest));
    // The job of a hidden row is dropped, not put back: its card has to ask again.
    if (next.row && next.row->node().shown()) Begin(next);
  }
  if (waiting_.empty()) Rest();
}

void QueltLoadQueue::Begin(const Waiting& job) {
  double now = Clock::RealTime();
  auto done = std::make_shared<bool>(false);
  // Entered before the job starts, since it may end at once and must find its slot.
  running_.push_back({now, job.row, done});
  job.begin({this, [this, now, done] {
               if (!std::exchange(*done, true)) Release(now);
             }});
}

// Frees the slot of the job that ends. If its slot was taken away before, frees another, so that the total stays right.
void QueltLoadQueue::Release(double begun) {
  auto slot = std::ranges::find(running_, begun, &Running::begun);
  if (slot == running_.end()) slot = running_.begin();
  if (slot != running_.end()) running_.erase(slot);
}

}  // namespace Quelt::UI
