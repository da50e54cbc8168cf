#pragma once
#include <atomic>

#include "rooms/Cause.h"
#include "rooms/web/Dial.h"
#include "rooms/wire/Protocol.h"

// A client's line to the rooms, on the network thread: keeps itself alive and in time however long the main thread
// is busy. What arrives waits here until the main thread fetches it.
class RoomLine final : WebSocket::Listener, public std::enable_shared_from_this<RoomLine> {
 public:
  struct Arrivals {
    bool opened = false, ended = false;
    Cause cause = Cause::None;
    std::string error;
    std::vector<std::string> messages;
  };
  struct Traffic {
    std::atomic<uint64_t> bytesIn = 0, bytesOut = 0, packetsIn = 0, packetsOut = 0;
    std::atomic<bool> counted = false;
  };
  static constexpr double Silence = 10, Beat = 2;  // seconds

  explicit RoomLine(Web& web) : web_(web) {}
  void KeepTimeOf(const RoomLine& before);  // to the same service
  // Set before Open: sees each record first, on the network thread, and answers whether it took it.
  std::function<bool(std::string_view)> direct;
  // From the main thread.
  void Open(const std::string& url, std::string hello);
  void Send(std::string records);
  void Close();  // whatever still arrives is nobody's any more
  void Fetch(Arrivals& into);
  // Milliseconds of the server's clock; 0 before it is known.
  uint64_t ServerTime() const;
  bool stuck() const { return unsent_ > 256 << 10; }  // streams are better left out
  Traffic traffic;

  // For tests of what a broken line does.
  void Break();
  void Freeze(bool frozen);  // nothing arrives meanwhile
  void Mute(bool muted);     // nothing leaves meanwhile

 private:
  void OnBytes(std::string_view message) override;
  void OnDrained() override { unsent_ = 0; }
  void OnClosed(int code, std::string_view reason) override;
  void Live(Dial::Outcome outcome);
  void KeepAlive();
  void OnClock(WireReader& record);
  void End(Cause cause, const std::string& error);
  static int64_t Now();

  Web& web_;
  std::string hello_;
  std::shared_ptr<WebSocket> socket_;
  double heard_ = 0, beatAt_ = 0;
  int beats_ = 0;
  std::vector<std::pair<int64_t, int64_t>> samples_;  // how long a question took, and the difference of the clocks
  std::atomic<int64_t> ahead_ = INT64_MIN;            // of the server's clock
  mutable std::atomic<uint64_t> lastTime_ = 0;
  std::atomic<size_t> unsent_ = 0;
  std::optional<std::vector<std::string>> muted_;  // what was to be sent while nothing leaves
  std::atomic<bool> closed_ = false;
  std::mutex lock_;
  Arrivals arrivals_;  // under the lock
};
