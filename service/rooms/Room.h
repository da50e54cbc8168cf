#pragma once
#include "service/rooms/Peer.h"
#include "service/rooms/RoomLog.h"
#include "service/rooms/RoomState.h"

class RoomClock;

// One room at work. It lives on one loop, so that its order needs no lock; every few milliseconds each member gets
// all that is new in one write.
class Room final : public Peer::Home, public std::enable_shared_from_this<Room> {
 public:
  // What a room tells the lobby. Callable from any thread.
  class Front {
   public:
    virtual void PlaceFreed(uint64_t room) = 0;
    virtual void ShownChanged(uint64_t room, RoomTable shown) = 0;
    virtual void ComesBack(std::shared_ptr<Peer> peer) = 0;  // between two loops

   protected:
    ~Front() = default;
  };
  static constexpr double Turn = 0.012, Silence = 10;  // seconds
  static constexpr size_t MostBehind = 32 << 20;

  Room(Front& front, NetLoop& loop, const RoomClock& clock, std::unique_ptr<RoomState> state);
  uint64_t id() const { return state_->id(); }
  NetLoop& loop() const { return loop_; }
  RoomTable Shown() const;

  // The rest belongs to its loop. Whoever enters comes from the lobby, where his place was counted.
  void Begin();
  void Enter(std::shared_ptr<Peer> peer, std::string nickname, RoomTable properties);
  void Return(std::shared_ptr<Peer> peer, int32_t actor, std::string_view secret);
  void Follow(std::shared_ptr<Peer> voice, int32_t actor, std::string_view secret);
  void End();

 private:
  struct Member {
    std::shared_ptr<Peer> peer, voice;  // none while he is away
    double keptUntil = 0;
    uint8_t spokenGroup = 0;
    std::array<bool, 256> hears{true};
    std::string unheard;  // voice of this turn
  };

  void Take(Peer& peer, Protocol::Say what, WireReader& record) override;
  void Lost(Peer& peer) override;
  void OnEvent(Peer& peer, WireReader& record);
  void OnCall(Peer& peer, WireReader& record);
  void OnProperties(Peer& peer, WireReader& record);
  void OnOwner(Peer& peer, Protocol::Say what, WireReader& record);
  void OnStream(Peer& peer, WireReader& record);
  void OnVoice(Peer& peer, Protocol::Say what, WireReader& record);
  void OnLeave(Peer& peer, bool stay);

  template <class F>
  void Announce(Protocol::Tell kind, F fill, int32_t except = 0, int32_t only = 0);
  void ToReceivers(std::string_view record, Protocol::To to, const std::vector<int32_t>& some, int32_t sender);
  void Arrive(Member& member, int32_t actor, const std::string& secret);
  void Away(int32_t actor);
  void Lapse(int32_t actor);
  void SendBack(std::shared_ptr<Peer> peer);
  void ChooseMaster();
  int32_t ActingOwner(int32_t view) const;  // the master where nobody owns it
  void SetOwner(int32_t view, int32_t actor);
  void Refuse(Peer& peer, const char* what);

  void Plan();
  void TakeTurn();
  void Look();

  Front& front_;
  NetLoop& loop_;
  const RoomClock& clock_;
  std::unique_ptr<RoomState> state_;
  RoomLog log_;
  std::map<int32_t, Member> members_;
  int32_t master_ = 0;
  bool planned_ = false, ended_ = false;
};
