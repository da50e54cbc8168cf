#pragma once
#include "rooms/wire/Chat.h"
#include "rooms/wire/Drawing.h"
#include "service/rooms/Peer.h"
#include "service/rooms/Rights.h"
#include "service/rooms/RoomLog.h"
#include "service/rooms/RoomState.h"
#include "service/routing/WhatIsHere.h"

class RoomClock;

// One room at work. It lives on one loop, so that its order needs no lock; every few milliseconds each member gets
// all that is new in one write.
class Room final : public Peer::Home, public std::enable_shared_from_this<Room> {
 public:
  // The room's messages to the lobby. Callable from any thread.
  class Front {
   public:
    virtual void PlaceFreed(uint64_t room) = 0;
    virtual void ShownChanged(uint64_t room, RoomTable shown) = 0;
    virtual void ComesBack(std::shared_ptr<Peer> peer) = 0;  // between two loops
    virtual void SentOut(uint64_t room, const std::string& user) = 0;
    virtual void Decides(const std::string& room, const std::string& user) = 0;  // from now on
    // He has named documents that the others may therefore read; see ShownDocuments.
    virtual void Named(const std::string& room, const std::string& user, const std::set<std::string>& documents) = 0;
    // One of his places got a line, or lost it.
    virtual void LineChanged(const std::string& room, const std::string& user, bool up) = 0;
    // The values that somebody leaves for the rest of the session. Empty: they are back, and have them again.
    virtual void Left(const std::string& room, const std::string& user, const RoomTable& values) = 0;
    // Whether the service has just answered him that, to this question.
    virtual bool WasAnswered(const std::string& user, std::string_view question, std::string_view said) = 0;
    virtual RoomRights RightsOf(const std::string& user, int64_t scene) const = 0;
    // The files and templates that a scene is made of, read where no room waits for it. None: nobody can tell.
    using Offers = std::optional<std::vector<std::string>>;
    virtual void ReadOffers(int64_t scene, std::function<void(Offers)> done) = 0;  // from another thread

   protected:
    ~Front() = default;
  };
  static constexpr double Turn = 0.012, Silence = 10, Farewell = 3;  // seconds
  static constexpr size_t MostBehind = 16 << 20;
  static constexpr int MostReadings = 10;     // of people's rights, in a second
  static constexpr double OffersEvery = 0.5;  // seconds between two readings of what the scene is made of
  // Limits for one account: half the places here, but at least these; and so many things that he made without being an
  // author or the master.
  static constexpr size_t FewPlaces = 4, MostThings = 3000;
  static constexpr size_t MostGoneWords = 2000;  // values that were taken away, and when
  // Members pay for their messages by the bytes that go out to others.
  static constexpr double OutPerSecond = 64 << 20;

  // `scene` is the one whose people meet here; 0: none.
  Room(Front& front, NetLoop& loop, const RoomClock& clock, const Rights& rights, int64_t scene,
       std::unique_ptr<RoomState> state);
  uint64_t id() const { return state_->id(); }
  NetLoop& loop() const { return loop_; }
  static RoomTable ShownOf(const RoomState& state);

  // The rest belongs to its loop. Whoever enters comes from the lobby, where his place was counted.
  void Begin();
  void Enter(std::shared_ptr<Peer> peer, std::string nickname, RoomTable properties, const RoomRights& rights);
  void Return(std::shared_ptr<Peer> peer, int32_t actor, std::string_view secret);
  void Follow(std::shared_ptr<Peer> voice, int32_t actor, std::string_view secret);
  void ShowOut(const std::string& user);                            // wherever he stands
  void RightsChanged();                                             // of some who may be here
  std::optional<WhatIsHere> Around(const std::string& user) const;  // none: he isn't here
  std::vector<RoomSeat> SeatsOf(const std::string& user) const;     // those whose line is up
  std::string WhoEdits(std::string_view page) const;                // his account; empty: nobody does
  void SessionEnded() { state_->ForgetLeft(); }
  bool HoldsUnsavedWork() const;  // changes to its scene, which nobody has let go
  void End();

 private:
  struct Member {
    std::shared_ptr<Peer> peer, voice;  // none while he is away
    double keptUntil = 0;
    int drops = 0;        // of his line
    double steadyAt = 0;  // from when on it is trusted again
    // The room as he finds it, once his place is written: its head, and then what it keeps, from this number to that.
    std::string welcome;
    uint64_t keptFrom = 0, keptTo = 0;
    std::string waited;  // what waits for him comes last
    bool IsNew() const { return !welcome.empty() || keptFrom < keptTo || !waited.empty(); }
    uint8_t spokenGroup = 0;
    std::array<bool, 256> hears{true};
    std::string unheard;  // voice of this turn
    uint64_t toldTaken = 0;
    bool muted = false;
    std::set<int32_t> askedBy;  // newcomers whom he may bring up to date
    Chat::Pace writing;
  };

  void Take(Peer& peer, Protocol::Say what, WireReader& record) override;
  void Handle(Peer& peer, Protocol::Say what, WireReader& record);
  void Lost(Peer& peer) override;
  void OnEvent(Peer& peer, WireReader& record);
  void OnCall(Peer& peer, WireReader& record);
  void OnChat(Peer& peer, int32_t view, bool toAll, std::string_view arguments);
  void OnBotAnswer(Peer& peer, int32_t view, bool toOthers, std::string_view arguments);
  void OnProperties(Peer& peer, WireReader& record);
  uint64_t DropOlder(const Peer& peer, RoomTable& changes, RoomTable& expected);
  void NoteLastWords(const Peer& peer, const RoomTable& changes, uint64_t saidAt);
  void OnDrawing(Peer& peer, Protocol::Keep keep, const RoomValue& content, std::string_view raw);
  void EndLearnersLines(int32_t board);
  void TellOfBoard(int32_t author, Drawing::Kind kind, std::initializer_list<int32_t> numbers, int32_t only = 0);
  bool MayClear(const Peer& peer, int32_t board) const;
  void OnOwner(Peer& peer, Protocol::Say what, WireReader& record);
  void OnStream(Peer& peer, WireReader& record);
  void OnVoice(Peer& peer, Protocol::Say what, WireReader& record);
  bool IsInGroup(int32_t actor, uint8_t group) const;
  void OnLeave(Peer& peer, bool stay);
  void OnForgetCalls(Peer& peer, WireReader& record);
  static bool IsNewer(const RoomState::Kept& theirs, const Peer& peer);
  std::vector<std::string> NewerThan(const Peer& peer) const;

  // Whether he is one of those, for what a row says of them; with what he talks about.
  bool May(const Peer& peer, unsigned who, int32_t view = 0) const;
  bool MaySend(const Peer& peer, uint8_t code, const RoomValue& content) const;
  bool MayWrite(const Peer& peer, int32_t actor, const RoomKey& key) const;
  std::string ToldAs(const Peer& peer, int32_t view, std::string_view name, unsigned also = 0) const;
  bool MayPlace(const Peer& peer, const RoomValue& spawned);
  bool MayDescribe(const Peer& peer, std::string_view call, std::string_view arguments);
  bool KnowsOffer(const std::string& name) const;
  bool IsOffered(const std::string& name) const { return anythingPasses_ || KnowsOffer(name); }
  bool BringsUnknown(const Peer& peer, Protocol::Say what, WireReader record) const;
  // `by`: the maker who has named them; empty: the scene itself.
  void Offer(const std::vector<std::string>& names, const std::string& by = {});
  void NoteOffers();
  void NoteDocuments(const std::string& user, std::string_view said);
  void ReadOffers();
  void TakeOffers(const Front::Offers& saved);
  const RoomRights& RightsOf(const std::string& user);
  // The part of a person's rights that the others read in his properties.
  static std::array<std::pair<std::string_view, bool>, 2> ToldOf(const RoomRights& rights) {
    return {{{"hs", rights.hosts}, {"ed", rights.edits || rights.writes}}};
  }
  void Weigh(int32_t actor);
  void WeighAll();
  void ReadRights();
  bool Moderate(int32_t view, std::string_view name, std::string_view arguments);
  void LiftOrders();
  void Mark(std::string key, RoomValue value);
  bool IsMarked(const std::string& key) const;
  void OnBody(Peer& peer, int32_t view);
  void EndBody(int32_t actor, int32_t view);

  template <class F>
  void Announce(Protocol::Tell kind, F fill, int32_t except = 0, int32_t only = 0);
  static constexpr int Leading = 3;
  int FitToDecide(int32_t actor) const;  // 0: not at all
  int32_t WhoShouldDecide() const;
  void Relieve();
  void HandOver();
  void TellMaster(uint64_t number, std::string_view event);
  bool KeepUntilHeard(Protocol::To to, std::vector<int32_t> some, int32_t sender, const std::string& event);
  void ToReceivers(std::string_view record, Protocol::To to, const std::vector<int32_t>& some, int32_t sender);
  void Arrive(Member& member, int32_t actor, const std::string& secret);
  void Away(int32_t actor);
  void Lapse(int32_t actor, bool keeps = true);  // keeps: what lasts, until he returns
  bool EndIfSilent(int32_t actor, double seconds);
  std::vector<int32_t> PlacesOf(const std::string& user) const;
  std::vector<int32_t> PlacesLeft(const std::string& user) const;
  int32_t NumberNow(int32_t actor) const;
  void KeepLasting(int32_t actor);
  RoomTable LastingOf(const RoomTable& values) const;
  void GiveAfterwards(int32_t actor, const RoomTable& changes);
  void GoOnThere(int32_t actor, const RoomTable& before, const RoomTable& lasting);
  template <class F>
  void SendBack(std::shared_ptr<Peer> peer, Protocol::Tell kind, F fill);
  void ChooseMaster();
  int32_t ActingOwner(int32_t view) const;  // the master where nobody owns it
  bool SpeaksFor(const Peer& peer, int32_t view) const;
  bool MayMake(const Peer& peer, int32_t view) const;
  bool MayEnd(const Peer& peer, int32_t view) const;
  bool ChangesHands(int32_t view) const;
  void SetOwner(int32_t view, int32_t actor);
  void OnHold(Peer& peer, WireReader& record);
  bool HeldByAnother(int32_t view, int32_t actor) const;
  void Refuse(Peer& peer, const char* what, std::string_view name = {});
  void RefuseFull(Peer& peer, const char* what);
  bool MakeRoomFor(const std::string& user);
  bool WelcomeOn(Member& member);

  void Plan();
  uint64_t Written();
  void TakeTurn();
  void Look();

  Front& front_;
  NetLoop& loop_;
  const RoomClock& clock_;
  const Rights& rights_;
  const int64_t scene_;
  std::unique_ptr<RoomState> state_;
  RoomLog log_;
  std::map<int32_t, Member> members_;
  std::map<std::string, RoomRights> known_;  // by user
  std::map<int32_t, std::string> gone_;      // users of the latest places that ended
  struct Moved {
    std::string secretHash;
    int32_t to = 0;
  };
  std::map<int32_t, Moved> moved_;             // the latest places whose person has come back to another one
  std::unordered_map<int32_t, int32_t> held_;  // views that somebody has in his hands, and who
  int32_t master_ = 0;
  uint64_t relieved_ = 0;  // once the master has heard the event of this number, another one decides
  double relievedAt_ = 0;
  // Who was the last to write a value that anybody may write, and when they said so: others may come back and have said
  // something before that, or since.
  struct LastWord {
    int32_t actor = 0;
    uint64_t at = 0;
  };
  std::unordered_map<std::string, LastWord> lastWords_;
  // Up to here members may hear what happened. From `mark_` on it waits until the room's change of that number is
  // written.
  uint64_t written_ = 0, mark_ = 0, markChange_ = 0;
  bool planned_ = false, ended_ = false;
  int readings_ = 0;              // of people's rights, within this second
  std::set<std::string> offers_;  // files and templates that the room or its scene has had
  bool anythingPasses_ = false;   // nobody can tell what the scene has
  bool readsOffers_ = false;
  double offersReadAt_ = 0;
  std::set<int32_t> waitForOffers_;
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
