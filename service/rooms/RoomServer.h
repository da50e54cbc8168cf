#pragma once
#include <atomic>

#include "rooms/Cause.h"
#include "service/net/Server.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"
#include "service/rooms/RoomStore.h"

// All rooms, and the lobby in which people find them. Everybody who connects first comes to the lobby's loop; it
// alone opens rooms, counts their places and closes them.
class RoomServer final : Peer::Home, Room::Front {
 public:
  // The user id that a ticket belongs to, or nothing.
  using CheckTicket = std::function<std::string(std::string_view)>;
  // The rights of a user in the rooms of a scene, or of none (0). From any thread.
  using AskRights = std::function<RoomRights(const std::string& user, int64_t scene)>;
  // Told what somebody had who left a room, as far as it lasts; nothing once he is back. From the rooms' threads.
  std::function<void(const std::string& room, const std::string& user, const RoomTable& values)> left =
      [](const std::string&, const std::string&, const RoomTable&) {};
  // Whether the chat-bot has just answered somebody that. From the rooms' threads.
  std::function<bool(const std::string& user, std::string_view question, std::string_view said)> answered =
      [](const std::string&, std::string_view, std::string_view) { return false; };
  // The files and templates that a scene (0: none) is made of; nothing where that can't be told. From threads on which
  // no room waits.
  std::function<std::optional<std::vector<std::string>>(int64_t scene)> offers = [](int64_t) { return std::nullopt; };
  static constexpr size_t FewPlaces = 300, MostRooms = 50;  // of one opener
  static constexpr size_t LongestOptions = 16 << 10;        // bytes with which a room may be opened
  static constexpr size_t MostLines = 40;                   // of one account in the lobby: a class may share one
  static constexpr double UnsavedKept = 24 * 3600;          // seconds
  static constexpr size_t MostUnsent = 1 << 20;             // bytes for somebody in the lobby who reads nothing
  static constexpr double LobbyNews = 3, HelloWithin = 10, NoteTime = RoomClock::NotedEvery / 1000.0;  // seconds

  explicit RoomServer(
      CheckTicket check, AskRights ask = [](const std::string&, int64_t) { return RoomRights(); },
      const Rights& rights = Rights::Standard());
  ~RoomServer();
  void Open(const std::filesystem::path& folder);  // brings back the rooms that were open
  void Serve(Server& server);
  void Close();
  // How many people are in rooms of a match key, such as "scene:7". From any thread.
  std::map<std::string, int, std::less<>> People() const;
  // Everybody who has been in a room since it was opened, by its name; none where it isn't open. From any thread.
  std::optional<std::vector<int64_t>> Guests(const std::string& room) const;
  // The people in a room right now, and whose device decides there; nobody if it isn't open. From any thread.
  Present WhoIsIn(const std::string& room) const;
  // The room in which somebody is. From any thread but those of the rooms.
  std::optional<WhatIsHere> Around(int64_t person);
  // All places of somebody, the newest room first; and who edits a page in a room of a scene, by account (0: nobody).
  // From any thread but those of the rooms.
  std::vector<RoomSeat> SeatsOf(int64_t person);
  int64_t WhoEdits(int64_t scene, std::string_view page);
  // Ends all lines of somebody whose tickets are no longer good. From any thread but those of the rooms.
  void SignedOut(int64_t person);
  // Applies changed rights in the rooms of a scene before it returns. From any thread but those of the rooms.
  void RightsChanged(int64_t scene);
  // Forgets what people who left a room had there. From any thread.
  void SessionEnded(const std::string& room);
  // Whether somebody has been in an open room in which another one has named any of these documents. From any thread.
  bool WasShown(int64_t person, int64_t by, const std::set<std::string>& documents) const;

 private:
  struct Listed {
    std::shared_ptr<Room> room;
    std::string name, match, opener;
    RoomTable shown;
    int64_t scene = 0;
    std::set<std::string> sentOut;  // users who don't come back as long as the room lives
    uint32_t places = 0, most = 0, emptyKept = 0;
    uint64_t emptyTimer = 0;
    bool rests = false;  // empty, but its makers have left something unsaved there: it waits for them
  };
  struct Visitor {
    std::shared_ptr<Peer> peer;
    double since = 0;
    bool inLobby = false;
  };

  void Take(Peer& peer, Protocol::Say what, WireReader& record) override;
  void Lost(Peer& peer) override;
  void PlaceFreed(uint64_t room) override;
  void ShownChanged(uint64_t room, RoomTable shown) override;
  void ComesBack(std::shared_ptr<Peer> peer) override;
  void SentOut(uint64_t room, const std::string& user) override;
  void Decides(const std::string& room, const std::string& user) override;
  void LineChanged(const std::string& room, const std::string& user, bool up) override;
  void Named(const std::string& room, const std::string& user, const std::set<std::string>& documents) override;
  void Left(const std::string& room, const std::string& user, const RoomTable& values) override {
    left(room, user, values);
  }
  bool WasAnswered(const std::string& user, std::string_view question, std::string_view said) override {
    return answered(user, question, said);
  }
  RoomRights RightsOf(const std::string& user, int64_t scene) const override { return ask_(user, scene); }
  void ReadOffers(int64_t scene, std::function<void(Front::Offers)> done) override;

  std::vector<std::shared_ptr<Room>> RoomsOf(int64_t scene);
  std::vector<std::shared_ptr<Room>> RoomsWith(int64_t person);  // where he has been, too
  static void InEach(std::vector<std::shared_ptr<Room>> rooms, const std::function<void(Room&)>& work);
  void Receive(std::shared_ptr<Peer> peer);
  void Dismiss(std::shared_ptr<Peer> peer, Cause why);
  void OnHello(Peer& peer, WireReader& record);
  void OnBack(Peer& peer, WireReader& record, bool voice);
  void OnJoin(Peer& peer, WireReader& record);
  Listed* Find(std::string_view name);
  Listed* Match(const RoomTable& expected, const std::string& user);
  bool IsAnothers(const Listed& room, const std::string& user) const;
  bool WasSentOut(const std::string& user, int64_t scene, const std::string& match) const;
  Listed& Enlist(std::unique_ptr<RoomState> state, NetLoop& loop);
  void CloseWhenEmpty(Listed& listed, double after);
  void RestOrClose(uint64_t room);
  void CloseRoom(uint64_t room);
  void Count(Listed& listed, int people);
  void Note(const std::string& room, const std::string& user);
  void Fail(Peer& peer, int code, const char* message);
  void TellOnline(Peer& peer);
  void Look();
  NetLoop& Choose();

  CheckTicket check_;
  AskRights ask_;
  const Rights& rights_;
  RoomClock clock_;
  RoomStore store_;
  std::atomic<uint32_t> online_ = 0, speaking_ = 0;
  uint64_t lastRoom_ = 0;
  std::map<uint64_t, Listed> rooms_;  // by number: the oldest first
  std::unordered_map<Peer*, Visitor> visitors_;
  std::unordered_map<std::string, double> signedOut_;  // when, by user, for as long as lines may be on their way here
  std::vector<std::unique_ptr<NetLoop>> loops_;
  NetLoop lobby_{"quelt-lobby"};
  std::unique_ptr<WorkPool> readers_ = std::make_unique<WorkPool>(2);
  double newsAt_ = 0, notedAt_ = 0;
  mutable std::mutex peopleLock_;
  std::map<std::string, int, std::less<>> people_;
  struct Guest {
    int lines = 0;      // none: he is away, or has left
    int64_t since = 0;  // when the first of them came, in seconds since 1970
    bool decides = false;
    int64_t decided = 0;          // until when, if others do since
    std::set<std::string> named;  // documents
  };
  std::map<std::string, std::map<int64_t, Guest>> guests_;  // by the names of rooms
};
