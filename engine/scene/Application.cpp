#include "engine/scene/Application.h"

#include <algorithm>

#include "base/PerRun.h"

namespace {
PerRun<Application> application;
}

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
  auto all = mayClose;
  if (std::all_of(all.begin(), all.end(), [](const auto& may) { return may(); })) End();
}
