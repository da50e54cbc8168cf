#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/data/Json.h"
#include "engine/scene/Node.h"

// Where any feature can say that something happened which is worth counting.
class GameEvents {
 public:
  static inline PerRun<Event<const std::string&, const Json&>> OnEventTriggered;
  static void TriggerEvent(const std::string& name, const Json& values = {}) { (*OnEventTriggered)(name, values); }
};

// Collects what was said there. Nothing of it leaves this device: the log tells how much there was.
class StatisticsManager final : public Component {
 public:
  struct StatEvent {
    std::string EventName;
    Json Data;
    int64_t Timestamp;  // seconds since 1970, UTC
  };
  static inline Only<StatisticsManager> Instance;
  std::vector<StatEvent> eventQueue;
  float sendInterval = 10;  // seconds

  void LogEvent(const std::string& name, const Json& values);
  void SendData();
  void OnCreate() override;
  void OnFrame() override;

 private:
  float timer_ = 0;
};
