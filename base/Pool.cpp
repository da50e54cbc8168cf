/*
 * Outside the address sanitizer, blocks of up to 4096 bytes come from free lists, one per thread
 * and per size in steps of 32; larger ones go to operator new. Give needs the size that Take got,
 * since it picks the list.
 */
#include "base/Pool.h"

#include <new>

#if defined(__has_feature)
#if __has_feature(address_sanitizer)
#define PLAIN_MEMORY 1
#endif
#endif

namespace {
#ifndef PLAIN_MEMORY
constexpr size_t Step = 32, Largest = 4096, Batch = 16;

struct Free {
  Free* next;
};
thread_local constinit Free* freed[Largest / Step + 1] = {};

void* Refill(size_t slot) {
  // Slot 3 means 96 bytes, so 16 blocks are cut from one piece: the first is returned, fifteen are
  // listed.
  size_t size = slot * Step, count = size <= 512 ? Batch : 1;
  char* memory = static_cast<char*>(::operator new(size * count));
  for (size_t i = 1; i < count; ++i) {
    freed[slot] = new (memory + i * size) Free{freed[slot]};
  }
  return memory;
}
#endif
}  // namespace

void* Pool::Take(size_t size) {
#ifndef PLAIN_MEMORY
  if (size <= Largest) {
    size_t slot = (size + Step - 1) / Step;
    Free* memory = freed[slot];
    if (!memory) return Refill(slot);
    freed[slot] = memory->next;
    return memory;
  }
#endif
  return ::operator new(size);
}

void Pool::Give(void* memory, size_t size) noexcept {
#ifndef PLAIN_MEMORY
  if (size <= Largest) {
    size_t slot = (size + Step - 1) / Step;
    freed[slot] = new (memory) Free{freed[slot]};
    return;
  }
#endif
  ::operator delete(memory);
}
