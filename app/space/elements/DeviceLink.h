#pragma once
#include "base/Event.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

// Keeps an element where a real device says. While it is on, whoever owns the element asks the backend once a second,
// and its pose reaches the others like any other.
class DeviceLink final : public Component {
 public:
  static constexpr const char* Call = "StartIot";  // of the room
  static constexpr double Every = 1;               // seconds
  bool on() const { return on_; }
  void Switch(bool on);
  Event<bool> Changed;

  void OnFrame() override;

 private:
  Task<> Ask();
  bool on_ = false, asking_ = false;
  double next_ = 0;
};
