/*
 * Queues each event raised through GameEvents with its time in whole seconds, and at every
 * sendInterval logs how many there were and empties the queue.
 */
#include "app/classroom/props/StatisticsManager.h"

#include <ctime>

#include "base/Log.h"
#include "engine/scene/Clock.h"

void StatisticsManager::OnCreate() {
  // A second one goes before it listens, so no event is queued twice.
  if (Instance) return Destroy(node());  // one counts for all
  Instance = this;
  GameEvents::OnEventTriggered->Listen(this, &StatisticsManager::LogEvent);
}

void StatisticsManager::LogEvent(const std::string& name, const Json& values) {
  eventQueue.push_back({name, values, static_cast<int64_t>(std::time(nullptr))});
}

void StatisticsManager::OnFrame() {
  timer_ += Clock::RealDelta();
  if (timer_ < sendInterval) return;
  timer_ = 0;
  SendData();
}

void StatisticsManager::SendData() {
  if (eventQueue.empty()) return;
  Log::Info("Sending " + std::to_string(eventQueue.size()) + " events to server...");
  eventQueue.clear();
}
