#pragma once
#include <atomic>
#include <deque>

#include "rooms/net/WebSocket.h"
#include "rooms/wire/Protocol.h"

// One connected client as the service sees it. It is at home in the lobby or in a room, and lives on the loop of
// its home.
class Peer final : public WebSocket::Listener, public std::enable_shared_from_this<Peer> {
 public:
  class Home {
   public:
    virtual void Take(Peer& peer, Protocol::Say what, WireReader& record) = 0;
    virtual void Lost(Peer& peer) = 0;  // the line ended; it is at home nowhere now

   protected:
    ~Home() = default;
  };
  // The rates that one client may keep up. Sending more makes that client wait, never others.
  static constexpr double RecordsPerSecond = 3000, BytesPerSecond = 4 << 20, BurstSeconds = 8;
  // So much of his messages is read at once: between two such pieces the loop serves everybody else. What it costs
  // counts as well, since some records are a thousand times the work of others.
  static constexpr double Slice = 0.002, ShareOfLoop = 0.1;

  // Counted in `online` for as long as he is connected.
  Peer(std::shared_ptr<WebSocket> socket, const class RoomClock& clock, std::atomic<uint32_t>& online,
       std::shared_ptr<void> asStranger = nullptr);
  ~Peer() { --online_; }

  void MoveIn(NetLoop& loop, Home& home);
  // From inside a call of his home: leaves this loop and, on the other one, runs `arrive`. Ask there whether he is
  // still connected.
  void MoveTo(NetLoop& to, std::function<void()> arrive);

  template <class F>
  void Tell(Protocol::Tell kind, F fill) {
    std::string record;
    Protocol::Append(record, kind, fill);
    Send(record);
  }
  void Send(std::string_view records) { socket_->Send(records); }
  size_t Unsent() const { return socket_->line().Unsent(); }
  uint64_t taken() const { return socket_->line().taken(); }
  bool connected() const { return socket_->line().open(); }
  // It is known who he is: until then he has little to say.
  void Trust(std::string who);
  static constexpr size_t LargestOfStrangers = 4 << 10;
  void Charge(double seconds) { owes_ += seconds; }  // for what his records make others do
  // From inside Take: nothing more is read until GoOn, which begins with the same record again.
  void Hold();
  void Release();
  void Close(int cause);  // tells the client why; his home hears nothing
  double heard() const { return heard_; }
  uint64_t sentAt() const { return sentAt_; }  // the server's time at which the current message left the client

  std::string user;
  double trustedAt = 0;
  int32_t actor = 0;                           // in his room
  uint32_t version = Protocol::OldestVersion;  // of what he understands
  // Notes of the room in which he is: how far he has read, and how much he may still send.
  uint64_t position = 0;
  bool lagging = false;
  double movedAt = 0;  // when his line last took something
  uint64_t takenThen = 0;
  int refused = 0, toldFull = 0;
  unsigned may = 0;  // see Rights::Who
  bool frozen = false;
  bool wasHeld = false;  // for his current record
  // He has taken back the calls of this name. The next one takes their place, and was said then.
  struct {
    int32_t view = 0;
    std::string call;
    uint64_t saidAt = 0;
  } replaces;

 private:
  void OnBytes(std::string_view message) override;
  void OnClosed(int code, std::string_view reason) override;
  std::string_view Read(std::string_view records);
  void Spend(size_t bytes);
  void Rest(double seconds);
  void GoOn();

  std::shared_ptr<WebSocket> socket_;
  std::shared_ptr<void> asStranger_;  // see Server
  const RoomClock& clock_;
  std::atomic<uint32_t>& online_;
  NetLoop* loop_ = nullptr;
  Home* home_ = nullptr;
  double heard_ = 0;
  uint64_t sentAt_ = 0;
  double owes_ = 0;  // seconds of what he may send
  double owesSince_ = 0;
  struct Unread {
    std::string records;
    uint64_t sentAt;
  };
  std::deque<Unread> unread_;  // of messages that took too long
  bool resting_ = false;       // nothing is read meanwhile
  bool held_ = false;          // the same, until somebody releases him
  bool costly_ = false;        // his last records took long, so the next ones are measured
  int moves_ = 0;
};
