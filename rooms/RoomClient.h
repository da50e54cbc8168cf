#pragma once
#include <deque>
#include <unordered_set>

#include "base/Event.h"
#include "rooms/RoomLine.h"
#include "rooms/RoomPlayer.h"
#include "rooms/RoomPost.h"
#include "rooms/RoomView.h"
#include "rooms/wire/Owners.h"

// Something that happened in the room, with a code that its features agreed on.
struct RoomEvent {
  static constexpr uint8_t CallCode = 200, PropertiesCode = 253;  // how the client's own traffic shows up
  uint8_t code = 0;
  int32_t sender = 0;
  RoomValue content;
  bool again = false;  // a call that ran here before the line dropped
};

// A program's place in the rooms: connecting, joining, and everything that is shared there. Everything is told in
// `Pump`, one thing after another, in the order that the service gave it; nothing is true here before it said so.
class RoomClient final : public Object {
 public:
  enum class State { Idle, Connecting, Ready, Lobby, Joining, Joined, Leaving };
  using Options = Protocol::RoomOptions;
  using How = Protocol::How;
  using To = Protocol::To;
  using Keep = Protocol::Keep;

  explicit RoomClient(Web& web);
  ~RoomClient() override;

  State state() const { return state_; }
  bool ready() const { return state_ == State::Ready || state_ == State::Lobby || state_ == State::Joined; }
  Cause lastCause() const { return lastCause_; }
  uint32_t online() const { return online_; }  // players, while in the lobby

  // With "ticket", "version" and "platform", or nothing. Does nothing while not idle.
  void Connect(const std::string& url, RoomTable identity);
  void Disconnect(Cause cause = Cause::ClientLogic);
  void EnterLobby();
  // To the place that a dropped line left behind. False when there is none.
  bool ReconnectAndRejoin();

  void JoinByName(const std::string& name);
  void JoinMatch(const RoomTable& expected);
  void JoinOrCreate(const RoomTable& expected, const std::string& name, const Options& options);
  void Create(const std::string& name, const Options& options);
  void Leave(bool keepPlace = false);

  JoinedRoom* room() const { return room_.Get(); }
  JoinedRoom* left() const { return left_.Get(); }  // after a dropped line: the room as it was then
  bool MayReturn() const { return left_ && !place_.secret.empty(); }
  RoomPlayer& me() { return *me_; }  // also outside a room; his properties travel with the next join
  bool IsMaster() const { return room_ && room_->master == me_->actor; }

  void Raise(uint8_t code, RoomValue content, To to = To::Others, Keep keep = Keep::No);
  void RaiseTo(const std::vector<int32_t>& actors, uint8_t code, RoomValue content);
  void ForgetEvents(uint8_t code, RoomValue filter) { Raise(code, std::move(filter), To::Others, Keep::Remove); }
  RoomPost post{*this};  // for what a dropped line must not lose
  // With expected values, all of which must hold; else nothing changes and nothing is told. What is written while the
  // line is down goes out after the return.
  void SetRoomProperties(const RoomTable& changes, const RoomTable& expected = {}) { post.Set(0, changes, expected); }
  void SetProperties(RoomPlayer& player, const RoomTable& changes);

  int32_t AllocateViewId();  // 0 outside a room
  RoomView* FindView(int32_t id) const;
  std::vector<RoomView*> Views() const;

  // The clock that all in the room share. It goes on while the line is down; before the first line it is this program's
  // own.
  uint64_t Now() const;          // milliseconds, as SentBy has them
  int32_t Milliseconds() const;  // wraps; never 0
  double Seconds() const;

  // While held, what happens in the room waits; the line itself stays alive. Commands still go out with each Pump,
  // one's own streams when WriteStreams is called.
  void Hold(bool held) { held_ = held; }
  bool held() const { return held_; }
  bool upToDate() const { return !held_ && queue_.empty(); }
  void WriteStreams();
  void Flush();
  int streamsPerSecond = 20;
  bool streamsWithPump = true;  // else whoever has frames writes them, when they are due and everything has moved
  bool StreamsDue() const;
  void Pump();

  // Decides whether the client takes notice of an event, its own calls included. Set after a rejoin, to pass over
  // what is already here.
  std::function<bool(const RoomEvent&)> filter;

  // Whether it has all objects of the room. One that has only a few passes over what is told to the others; else that
  // is a fault, and noted in the log.
  bool hasAllViews = true;

  // While it returns true, this client can't decide yet: questions to the master wait, and go to the next one if it
  // leaves.
  std::function<bool()> notReady;

  Event<> Connected, LobbyEntered, OnlineChanged, RoomJoined, RoomLeft;
  Event<> BeforeNews;  // in a room, whenever nothing is held: what happened there is told next
  Event<const std::string&> Refused;
  Event<const std::string&> NotTaken;  // the room has no room left for what this client sent; others don't have it
  Event<Cause> Disconnected;
  Event<How, int, const std::string&> JoinFailed;
  Event<RoomPlayer&> PlayerEntered, PlayerLeft;  // for good; the latter comes after the news of who decides now
  Event<RoomPlayer&> PlayerAway, PlayerBack;     // the line dropped, and the place was kept
  Event<RoomPlayer*> MasterChanged;
  Event<const RoomEvent&> Happened;
  Event<const RoomTable&> RoomPropertiesChanged;
  Event<RoomPlayer&, const RoomTable&> PropertiesChanged;

  struct Totals {
    uint64_t bytesIn = 0, bytesOut = 0, packetsIn = 0, packetsOut = 0;
  };
  void CountTraffic(bool on);
  Totals traffic() const;
  RoomLine* line() const { return line_.get(); }

  // Voice connects with the address and identity of the last Connect, and with the room's secret.
  struct Place {
    std::string room, secret;
    int32_t actor = 0;
  };
  const std::string& url() const { return url_; }
  const RoomTable& identity() const { return identity_; }
  const Place& place() const { return place_; }

 private:
  friend class RoomView;
  friend RoomPost;
  template <class F>
  void Say(Protocol::Say what, F fill) {
    const size_t before = out_.size();
    Protocol::Append(out_, what, fill);
    if (before && out_.size() > Protocol::LargestRecord) FlushUpTo(before);
  }
  void FlushUpTo(size_t size);
  void OpenLine(std::string hello, bool knowsTime);
  void Join(How how, const std::string& name, const RoomTable& expected, const Options& options);
  void Take(std::string_view record);
  bool TakeOwn(Protocol::Tell what, WireReader& record);
  void TakeRoom(Protocol::Tell what, WireReader& record);
  void OnJoined(WireReader& record);
  // How it was when the line dropped.
  struct Before {
    Own<JoinedRoom> room;  // none on a first visit
    std::vector<std::pair<int32_t, int32_t>> owners;
    std::map<int32_t, RoomTable> changes;  // of the players' properties, since then
    std::set<int32_t> away;
  };
  void TakePlayers(JoinedRoom& room, Before& before);
  void TellMissed(const Before& before);
  void TellProperties(RoomPlayer* player, const RoomTable& changes);
  void OnPlayerCame(WireReader& record);
  void OnPlayerLeft(WireReader& record);
  void OnEvent(WireReader& record);
  void OnCall(WireReader& record);
  void OnProperties(WireReader& record);
  void OnStream(WireReader& record, bool play);
  void OnOwner(int32_t view, int32_t actor);
  bool WaitForView(int32_t view, std::string_view record);
  void TellEarly();
  void Run(RoomView& view, std::string_view name, const RoomList& arguments, const SentBy& by);
  void Note(std::string_view name, int32_t view, const char* why);
  void Ended(Cause cause, const std::string& error);
  void OutOfRoom();
  int32_t ActingOwner(int32_t view) const;
  void TellTaking();
  std::vector<std::pair<int32_t, int32_t>> OwnersNow() const;
  void TellNewOwners(const std::vector<std::pair<int32_t, int32_t>>& before);
  void Shrink();
  void DecideAsked();
  uint64_t Whole(uint32_t time) const;

  Web& web_;
  std::shared_ptr<RoomLine> line_;
  std::string url_;
  State state_ = State::Idle;
  Cause lastCause_ = Cause::None;
  How how_ = How::ByName;
  bool identified_ = false, held_ = false, rejoining_ = false;
  bool awaited_ = false;  // somebody waits for what is to be sent
  uint32_t online_ = 0;
  Own<RoomPlayer> me_;
  Own<JoinedRoom> room_, left_;  // the latter: that the line dropped from
  Place place_;
  RoomTable identity_, changedAway_;
  std::optional<Cause> ending_;
  Owners owners_;
  std::unordered_map<int32_t, RoomView*> views_;
  int32_t lastView_ = 0, missed_ = 0;
  uint64_t answering_ = 0, handled_ = 0, toldHandled_ = 0;  // requests, as the master
  uint64_t heard_ = 0, toldHeard_ = 0;                      // events that waited until they are heard
  std::deque<std::string> queue_, asked_;                   // what happened; what others ask the master
  // Calls to parts of the scene that don't stand here yet, by their numbers.
  struct Early {
    static constexpr size_t Most = 4 << 20;  // bytes
    std::map<int32_t, std::vector<std::string>> calls;
    std::unordered_set<size_t> known;  // their hashes
    size_t bytes = 0;
  } early_;
  std::string out_;
  double flushedAt_ = 0, streamedAt_ = 0;
};
