#pragma once
#include "service/rooms/Moderation.h"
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
    virtual void SentOut(uint64_t room, const std::string& user) = 0;
    virtual RoomRights RightsOf(const std::string& user, int64_t scene) const = 0;

   protected:
    ~Front() = default;
  };
  static constexpr double Turn = 0.012, Silence = 10, Farewell = 3;  // seconds
  static constexpr size_t MostBehind = 32 << 20;

  // `scene` is the one whose people meet here; 0: none.
  Room(Front& front, NetLoop& loop, const RoomClock& clock, int64_t scene, std::unique_ptr<RoomState> state);
  uint64_t id() const { return state_->id(); }
  NetLoop& loop() const { return loop_; }
  static RoomTable ShownOf(const RoomState& state);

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
    std::vector<std::string> welcome;  // the room as he finds it; waits until his place is written
    uint8_t spokenGroup = 0;
    std::array<bool, 256> hears{true};
    std::string unheard;  // voice of this turn
    uint64_t toldTaken = 0;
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
  bool Decides(const Peer& peer, int32_t view) const;
  bool KeepsOrder(const std::string& user) const;
  bool Writes(const Peer& peer) const;
  bool Edits(const Peer& peer) const;
  bool StreamsEdits(Peer& peer) const;
  bool Moderate(Peer& peer, int32_t view, std::string_view name, std::string_view arguments);
  void Mark(std::string key, bool on);
  void ShowOut(const std::string& user);

  template <class F>
  void Announce(Protocol::Tell kind, F fill, int32_t except = 0, int32_t only = 0);
  void HandOver();
  void TellMaster(uint64_t number, std::string_view event);
  void ToReceivers(std::string_view record, Protocol::To to, const std::vector<int32_t>& some, int32_t sender);
  void Arrive(Member& member, int32_t actor, const std::string& secret);
  void Away(int32_t actor);
  void Lapse(int32_t actor);
  template <class F>
  void SendBack(std::shared_ptr<Peer> peer, Protocol::Tell kind, F fill);
  void ChooseMaster();
  int32_t ActingOwner(int32_t view) const;  // the master where nobody owns it
  void SetOwner(int32_t view, int32_t actor);
  void OnHold(Peer& peer, WireReader& record);
  bool HeldByAnother(int32_t view, int32_t actor) const;
  void Refuse(Peer& peer, const char* what);

  void Plan();
  uint64_t Written();
  void TakeTurn();
  void Look();

  Front& front_;
  NetLoop& loop_;
  const RoomClock& clock_;
  const int64_t scene_;
  std::unique_ptr<RoomState> state_;
  RoomLog log_;
  std::map<int32_t, Member> members_;
  std::unordered_map<int32_t, int32_t> held_;  // views that somebody has in his hands, and who
  int32_t master_ = 0;
  // Up to here members may hear what happened. From `mark_` on it waits until the room's change of that number is
  // written.
  uint64_t written_ = 0, mark_ = 0, markChange_ = 0;
  bool planned_ = false, ended_ = false;
};

template <class F>
void Room::Announce(Protocol::Tell kind, F fill, int32_t except, int32_t only) {
  static thread_local std::string record;
  record.clear();
  Protocol::Append(record, kind, fill);
  log_.Add(record, except, only);
  Plan();
}

// The last record is told once he has left this loop: what he answers to it is for the lobby.
template <class F>
void Room::SendBack(std::shared_ptr<Peer> peer, Protocol::Tell kind, F fill) {
  peer->actor = 0;
  std::string last;
  Protocol::Append(last, kind, fill);
  peer->MoveTo(loop_, [front = &front_, peer, last] {
    peer->Send(last);
    front->ComesBack(peer);
  });
}
