#pragma once
#include <algorithm>

#include "base/Event.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

class RuntimeMadeObject;

// Keeps what makers change in a window, such as the roles or a film: soon after their last change, and at once when the
// window closes. Nobody is asked anything. What they move in the space itself is saved by `SceneSaver`.
class WindowSaver final : public Component {
 public:
  enum class State { Saved, Saving, NotSaved, Never };  // the last: where everybody tries things out
  static constexpr double SaveAfter = 3, AgainAfter = 15, MostBetween = 120;  // seconds
  static inline Only<WindowSaver> Instance;
  static inline PerRun<Event<>> Changed;  // what `Now` says

  static State Now();
  static void SaveSoon();  // for a window that shows what may not be saved yet

  void OnCreate() override;
  void OnFrame() override;

 private:
  void HearChange(RuntimeMadeObject& element);
  void HearSaved();
  void Want();
  Task<> Save();

  bool wanted_ = false, saving_ = false, failed_ = false;
  double saveAt_ = 0, again_ = AgainAfter;
};
