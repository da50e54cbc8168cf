#pragma once
#include <unordered_map>
#include <unordered_set>

#include "rooms/net/NetLoop.h"
#include "service/storage/Storage.h"

class Backend;

// Knows who is online, and since when the others are not; their friends hear of each change. Lines drop and come back,
// so somebody counts as online for a little longer than the line lasts. After a restart of the service, everybody has a
// minute to return.
class Presence final {
 public:
  static constexpr double Every = 0.5, Away = 10, AfterStart = 60;  // seconds
  static void AddTables(Storage& storage);

  // `people` answers who has a line right now.
  using People = std::function<std::unordered_set<int64_t>()>;
  Presence(Backend& backend, People people);
  ~Presence() { loop_.Stop(); }

 private:
  void Look();
  void Write(const std::vector<int64_t>& came, const std::vector<int64_t>& went);

  Backend& backend_;
  const People people_;
  std::unordered_map<int64_t, double> online_;  // until when, without a line
  NetLoop loop_{"quelt-presence"};
};
