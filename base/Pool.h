#pragma once
#include <cstddef>

// Memory for the many small things that come and go each frame: objects and the frames of coroutines.
// Each thread keeps what it has freed; with the sanitizers on, memory comes straight from the system.
namespace Pool {

void* Take(size_t size);
void Give(void* memory, size_t size) noexcept;

}  // namespace Pool
