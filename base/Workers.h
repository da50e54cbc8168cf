#pragma once
#include <functional>
#include <memory>

#include "base/Task.h"

// Threads for work that would hold up a frame. They get copies and hand results back; objects, tasks and
// everything else of the main thread stay there.
namespace Workers {

void Do(std::function<void()> work);  // from any thread
// Calls piece(0) to piece(count - 1) side by side, helps, and returns when all have returned. From any thread.
// An exception of a piece reaches the caller when the others are done.
void Each(size_t count, const std::function<void(size_t)>& piece);

// Results wait here for the main thread, which fetches them once a frame.
void Post(std::function<void()> result);
void Deliver();
void Finish();  // waits until all work is done and delivered: for tests and for the end of a run

// From the main thread, where the task is completed as well.
template <class F>
auto Run(F work) {
  using Result = std::invoke_result_t<F&>;
  struct Job {
    F work;
    TaskSource<Result> done;
  };
  Job* job = new Job{std::move(work), {}};
  Task<Result> task = job->done.task();
  Do([job] {
    std::function<void()> end;
    try {
      if constexpr (std::is_void_v<Result>) {
        job->work();
        end = [job] { job->done.Complete(); };
      } else {
        auto result = std::make_shared<Result>(job->work());
        end = [job, result] { job->done.Complete(std::move(*result)); };
      }
    } catch (...) {
      end = [job, error = std::current_exception()] { job->done.Fail(error); };
    }
    Post([job, end = std::move(end)] {
      end();
      delete job;
    });
  });
  return task;
}

}  // namespace Workers
