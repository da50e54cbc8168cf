#pragma once
#include "app/links/headset/HubCastSource.h"
#include "app/links/headset/HubOverlay.h"
#include "base/Only.h"
#include "base/Task.h"
#include "base/data/Json.h"

namespace Quelt::HeadsetHub {
class HubBridge;
}

// Lets a trainer lead this headset: asks the hub service for orders, carries them out, and reports how things are.
// Without such a service, as on desktops, there is none of it.
class HubHeadsetAgent final : public Component {
 public:
  static constexpr double PollInterval = 0.25, StatusInterval = 1;  // seconds
  static constexpr int OrdersPerPoll = 4;
  static inline Only<HubHeadsetAgent> Instance;
  static void Boot();

  bool Handle(std::string_view order);  // false: it holds a value of the wrong sort
  std::string StatusJson() const;
  HubOverlay& overlay() const { return *overlay_; }
  HubCastSource& cast() const { return *cast_; }

  void OnCreate() override;
  void OnFrame() override;

 private:
  void Poll(double now);
  bool Join(const Json& order);
  static bool SignIn(const Json& order);
  static Task<> GoToLounge();
  Task<> FindScenes(std::string part);

  Ref<HubOverlay> overlay_;
  Ref<HubCastSource> cast_;
  double nextPoll_ = 0, nextStatus_ = 0, measuredFrom_ = 0;
  int frames_ = 0;
  double rate_ = 0;                    // frames per second
  std::optional<std::string> notLed_;  // why the last order to go somewhere isn't followed; empty: they are there
  Json scenes_;                        // that the trainer asked for
  int searches_ = 0;
};
