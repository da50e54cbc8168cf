/*
 * Tells when a thread's stack is nearly used up, and runs work on another one. `Low` compares the
 * current frame with a limit kept for each thread; `RunOnFresh` moves that limit to the new stack
 * while the work runs and puts it back afterwards, so that calls may nest. Stacks that are done
 * with wait in a list of their thread for the next call.
 */
#include "base/Stack.h"

#include <pthread.h>
#include <sys/mman.h>
#include <ucontext.h>

#include <cstdint>
#include <vector>

#include "base/Log.h"

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
#include <sanitizer/common_interface_defs.h>
#define WATCHED_STACKS 1
#endif
#endif

namespace {
constexpr size_t Size = 8 << 20, Reserve = 256 << 10;

thread_local constinit uintptr_t lowest = 0;  // below this the stack counts as used up
thread_local std::vector<void*> spare;

uintptr_t ThreadLowest() {
  pthread_attr_t attributes;
  void* start = nullptr;
  size_t size = 0;
  if (pthread_getattr_np(pthread_self(), &attributes) == 0) {
    pthread_attr_getstack(&attributes, &start, &size);
    pthread_attr_destroy(&attributes);
  }
  // The stack grows downwards, so `start` is its far end. If the system does not tell, it stays
  // null and the limit lies too low to be reached.
  return reinterpret_cast<uintptr_t>(start) + Reserve;
}

struct Switch {
  ucontext_t from, to;
  void (*work)(void*);
  void* data;
  void* oldStack = nullptr;
  const void* oldBottom = nullptr;
  size_t oldSize = 0;
};

void Enter(unsigned high, unsigned low) {
  // makecontext passes on only ints, so the pointer comes in two halves.
  auto* change = reinterpret_cast<Switch*>(static_cast<uintptr_t>(high) << 32 | low);
#ifdef WATCHED_STACKS
  __sanitizer_finish_switch_fiber(nullptr, &change->oldBottom, &change->oldSize);
#endif
  change->work(change->data);
#ifdef WATCHED_STACKS
  __sanitizer_start_switch_fiber(nullptr, change->oldBottom, change->oldSize);
#endif
}
}  // namespace

bool Stack::Low() {
  if (!lowest) [[unlikely]]
    lowest = ThreadLowest();
  return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) < lowest;
}

void Stack::RunOnFresh(void (*work)(void*), void* data) {
  void* memory;
  if (spare.empty()) {
    memory = mmap(nullptr, Size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    Expect(memory != MAP_FAILED, "No memory for another stack");
    // The lowest page is closed, so that running over the end faults instead of writing into other
    // memory.
    mprotect(memory, 4096, PROT_NONE);
  } else {
    memory = spare.back();
    spare.pop_back();
  }
  Switch change{.work = work, .data = data};
  getcontext(&change.to);
  change.to.uc_stack = {.ss_sp = memory, .ss_flags = 0, .ss_size = Size};
  // When `Enter` returns, the thread goes on behind swapcontext. `change` lives on the old stack,
  // which stands still until then.
  change.to.uc_link = &change.from;
  auto address = reinterpret_cast<uintptr_t>(&change);
  makecontext(&change.to, reinterpret_cast<void (*)()>(&Enter), 2, static_cast<unsigned>(address >> 32),
              static_cast<unsigned>(address));
  uintptr_t before = lowest;
  lowest = reinterpret_cast<uintptr_t>(memory) + Reserve;
#ifdef WATCHED_STACKS
  __sanitizer_start_switch_fiber(&change.oldStack, memory, Size);
#endif
  swapcontext(&change.from, &change.to);
#ifdef WATCHED_STACKS
  __sanitizer_finish_switch_fiber(change.oldStack, nullptr, nullptr);
#endif
  lowest = before;
  spare.push_back(memory);
}
