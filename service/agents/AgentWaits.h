#pragma once
#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "base/data/Json.h"

// Outcomes of calls that may take long: a person thinks, a scene is mapped. Who waits hears after some seconds that it
// takes longer, and asks again by the call's number. From any thread.
class AgentWaits {
 public:
  using Outcome = std::function<void(Json)>;
  using Timer = std::function<void(double seconds, std::function<void()> work)>;
  static constexpr double Patience = 10, Kept = 600;  // seconds
  static constexpr size_t Most = 4;                   // of one key that nobody has answered yet

  explicit AgentWaits(Timer after) : after_(std::move(after)) {}
  std::string Begin(const std::string& key);  // its number; empty when too many of this key are open
  void Finish(const std::string& number, Json outcome);
  void Await(const std::string& key, const std::string& number, Outcome tell);

 private:
  struct Call {
    std::string key;
    std::optional<Json> outcome;
    Outcome waits;
    int asked = 0;  // how often somebody has begun to wait
  };
  void Tire(const std::string& number, int asked);

  const Timer after_;
  std::mutex lock_;
  std::map<std::string, Call> calls_;  // under the lock
};
