#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/Event.h"
#include "base/Task.h"

// The state and the events of the program as a whole. The window reports them; tests play them.
struct Application {
  std::string version = "0.1";  // of this build
  bool focused = true, paused = false, quitting = false;
  bool seen = true;  // the window isn't put away: else nothing is drawn, while everything else goes on

  Event<bool> focusChanged, pauseChanged;
  Event<> left;    // no longer seen or used: focus lost or paused. A good moment to save
  Event<> ending;  // the last word before everything is taken down
  Event<> lowMemory;

  // Asked one after another before the program ends by the user's wish, the latest first. One `false` keeps it open.
  std::vector<std::function<Task<bool>()>> mayClose;

  static Application& Now();
  void SetFocused(bool focused);
  void SetPaused(bool paused);
  void AskToClose();
  void End() { quitting = true; }  // with this frame
};
