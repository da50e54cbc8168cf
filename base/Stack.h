#pragma once

// Coroutines that begin inside one another use the stack like calls do. Before it runs out, the next one
// begins on a stack of its own, so that scripts may nest as deep as memory allows.
namespace Stack {

bool Low();
void RunOnFresh(void (*work)(void*), void* data);

template <class F>
void RunOnFresh(F& work) {
  RunOnFresh([](void* data) { (*static_cast<F*>(data))(); }, &work);
}

}  // namespace Stack
