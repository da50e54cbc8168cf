/*
 * Keeps the program's focus and pause state and raises events only on a change. A wish to close
 * puts the questions in mayClose one by one, and End follows only if all agree.
 */
#include "engine/scene/Application.h"

#include <algorithm>

#include "base/PerRun.h"

namespace {
PerRun<Application> application;
PerRun<bool> asks;

Task<> CloseIfAllAgree() {
  // A copy, as the list may change while an answer is awaited.
  const std::vector<std::function<Task<bool>()>> all = application->mayClose;
  bool agree = true;
  for (auto may = all.rbegin(); agree && may != all.rend(); ++may) agree = co_await (*may)();
  asks = false;
  if (agree) application->End();
}
}  // namespace

Application& Application::Now() { return application; }

void Application::SetFocused(bool value) {
  if (focused == value) return;
  focused = value;
  focusChanged(value);
  if (!value) left();
}

void Application::SetPaused(bool value) {
  if (paused == value) return;
  paused = value;
  pauseChanged(value);
  if (value) left();
}

void Application::AskToClose() {
  // True while a round of questions is under way, so a second wish starts no second round.
  if (!std::exchange(asks.Get(), true)) CloseIfAllAgree().Forget();
}
