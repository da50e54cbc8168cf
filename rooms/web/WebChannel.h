#pragma once
#include <deque>

#include "base/Event.h"
#include "rooms/web/Dial.h"

// One WebSocket of text messages for somebody on the main thread. Serves a single connection. All that he hears
// comes in his own Pump.
class WebChannel final : public Object {
 public:
  static constexpr size_t LargestMessage = 262144;
  static constexpr double PingEvery = 20, Patience = 45;  // seconds

  explicit WebChannel(Web& web) : web_(web) {}
  ~WebChannel() override { Close(); }

  // False when the address makes no sense.
  bool Open(const std::string& url, const Dial::Headers& headers = {});
  void Send(std::string text);  // dropped while it is not open
  void Close();                 // with 1000; nothing is heard after it
  void Pump();

  Event<> Opened;
  Event<const std::string&> Message;
  // The other side's code, 1000 when it gave none, 1009 when a message was too long, 1006 for any failure.
  Event<int> Closed;

 private:
  struct Side;
  Web& web_;
  std::shared_ptr<Side> side_;
  bool ended_ = false;
};
