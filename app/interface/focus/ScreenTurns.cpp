/*
 * Keeps the waiting windows sorted by kind and lets one be open at a time. In each frame the open
 * one is asked first, then late ones are dropped, and the next one takes two passes: one raises
 * Begins, a later one opens it if nothing has come between.
 */
#include "app/interface/focus/ScreenTurns.h"

#include <algorithm>
#include <utility>

#include "app/interface/focus/ScreenBusy.h"
#include "base/Only.h"
#include "engine/scene/Scene.h"

namespace {
Only<ScreenTurns> turns;
}

void ScreenTurns::Ask(Window window) {
  if (!turns) turns = Scenes::Active().Add("ScreenTurns").Add<ScreenTurns>();  // a room's windows end with it
  auto& waiting = turns->waiting_;
  // Behind those of the same kind, so equals open in the order in which they asked.
  waiting.insert(std::ranges::upper_bound(waiting, window.kind, {}, &Window::kind), std::move(window));
}

void ScreenTurns::Drop(Kind kind) {
  if (turns) std::erase_if(turns->waiting_, [kind](const Window& window) { return window.kind == kind; });
}

void ScreenTurns::OnFrame() {
  if (open_ && open_()) return;
  open_ = nullptr;
  std::erase_if(waiting_, [](const Window& window) { return window.holds && !window.holds(); });
  if (waiting_.empty() || (*Held)() || (*ScreenBusy::With)()) return;
  // What the last task has just opened is read first.
  if ((waiting_.front().kind == AllDone || waiting_.front().letsRead) && ScreenBusy::Now()) return;
  if (!std::exchange(cleared_, true)) return (*Begins)();
  cleared_ = false;
  const Window next = std::move(waiting_.front());
  // Out of the list before it opens, as open may itself call Ask and change the list.
  waiting_.erase(waiting_.begin());
  next.open();
  open_ = next.isOpen;
}
