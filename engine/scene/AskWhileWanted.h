#pragma once
#include "base/Task.h"
#include "engine/scene/Waits.h"

// Asks for what may be out of reach for a moment, as when the line is down: again after 4, 16 and 64 s, as long as
// somebody wants it. Gives what came last, which is nothing if it never came.
//
//   Own<SoundClip> clip = co_await AskWhileWanted([&] { return Sounds::Load(link); }, [&] { return link_ == link; });
template <class Ask, class Wanted>
auto AskWhileWanted(Ask ask, Wanted wanted) -> decltype(ask()) {
  auto found = co_await ask();
  for (const float pause : {4.0f, 16.0f, 64.0f}) {
    if (found || !wanted()) break;
    co_await RealSeconds(pause);
    if (wanted()) found = co_await ask();
  }
  co_return found;
}
