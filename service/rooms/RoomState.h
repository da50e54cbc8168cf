#pragma once
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "rooms/wire/Owners.h"
#include "service/rooms/RoomBudget.h"

// Writes a room's lasting state as it changes. Never waits: a change has a number, and is on the disk once `Written`
// has reached that.
class RoomRecorder {
 public:
  enum class Part : uint8_t { Head, Place, Property, Kept, Owner, Asked, Waiting, Left };
  virtual uint64_t Put(uint64_t room, Part part, std::string key, std::string value) = 0;
  virtual uint64_t Drop(uint64_t room, Part part, std::string key) = 0;
  virtual void DropRoom(uint64_t room) = 0;
  virtual void PutAside(uint64_t room) = 0;  // it can't be read: its rows stay, elsewhere
  virtual uint64_t Written() const = 0;
  virtual bool Failing() const = 0;
  RoomBudget budget;

 protected:
  ~RoomRecorder() = default;
};

// Everything about a room that outlives its players' lines and a restart: places, properties, kept events and calls,
// who owns what. Decides nothing about sending.
class RoomState {
 public:
  struct Place {
    int32_t actor = 0;
    std::string user, nickname, secretHash;
    RoomTable properties;
    uint64_t taken = 0;  // number of the last record that had to arrive for sure
  };
  struct Kept {
    std::string record;  // as it is told to those who come later
    int32_t view = 0;    // of a call
    std::string name;
    int code = -1;  // of an event
    RoomValue content;
    std::string user;  // in whose share it counts
    // Of a call:
    int32_t Sender() const;
    uint32_t SaidAt() const;  // as RoomClock::Short
    RoomValue Arguments() const;
  };
  static constexpr size_t ManyHeirs = 200;  // of whom those who left nothing behind are forgotten
  static constexpr size_t MostKept = 100000, MostKeptBytes = 64 << 20, MostProperties = 20000,
                          MostPropertyBytes = 16 << 20, MostViews = 200000, MostAsked = 20000,
                          MostAskedBytes = 16 << 20, MostWaiting = 50000, MostWaitingBytes = 32 << 20,
                          LongestName = 400;  // of a value
  // One account may take a quarter of all that: others need room as well.
  static constexpr size_t Shares = 4;
  // Strokes on boards have room of their own, so that scribbles crowd out no things. Anybody may clear a full board.
  static constexpr size_t MostOnBoard = 20000, MostStrokes = 100000, MostStrokeBytes = 64 << 20;

  RoomState(uint64_t id, std::string name, Protocol::RoomOptions options, RoomRecorder& recorder);
  RoomState(const RoomState&) = delete;
  ~RoomState();
  // Stored rows carry the number of the form in which they were written, since they hold records of the wire as well.
  // Older forms are still read; rooms that can't be are put aside.
  static constexpr uint32_t Format = Protocol::Version;
  // From what a recorder was given. None when it makes no sense.
  struct Row {
    RoomRecorder::Part part;
    std::string key, value;
    uint32_t version = Format;
  };
  using Rows = std::vector<Row>;
  static std::unique_ptr<RoomState> Restore(uint64_t id, const Rows& rows, RoomRecorder& recorder);
  void Forget() { recorder_->DropRoom(id_); }
  uint64_t changed() const { return changed_; }  // the number of the latest change
  uint64_t Written() const { return recorder_->Written(); }
  bool Failing() const { return recorder_->Failing(); }

  uint64_t id() const { return id_; }
  const std::string& name() const { return name_; }
  const Protocol::RoomOptions& options() const { return options_; }
  const std::map<int32_t, Place>& places() const { return places_; }
  const std::map<uint64_t, Kept>& kept() const { return kept_; }
  const RoomTable& properties() const { return properties_; }
  const Owners& owners() const { return owners_; }

  int32_t AddPlace(std::string user, std::string nickname, std::string secretHash, RoomTable properties);
  // Its properties go, its content stays; what it owned passes to the heir (0: to whoever is master).
  void RemovePlace(int32_t actor, int32_t heir);

  // The room gets a part of what all may keep, if there is one left. `isNew`: whoever opens it has a new account.
  void SetAside(bool isNew);
  void SetNew(const std::string& user, bool isNew);  // how old somebody's account is

  // Counts for somebody, until the room closes, what it remembers beside all this. False: they have no room for it.
  bool Remember(const std::string& user, size_t bytes);

  // Values that wait for somebody who left, by account.
  void LeaveBehind(const std::string& user, const RoomTable& values);
  RoomTable PickUp(const std::string& user);
  void ForgetLeft();

  // False when it came before.
  bool TakeOnce(int32_t actor, uint64_t number);

  // Requests to the master, until one has decided them: the next gets what the last left.
  struct Asked {
    std::string event, user;  // the latter: in whose share it counts
  };
  const std::map<uint64_t, Asked>& asked() const { return asked_; }
  bool Ask(std::string event);  // false when there are too many
  void Handled(uint64_t upTo);

  // Events that wait until each of their receivers has heard them, by number. Answers it, or 0 when there are too many.
  uint64_t Wait(const std::vector<int32_t>& receivers, const std::string& event);
  void Heard(int32_t actor, uint64_t upTo);
  void WaitElsewhere(int32_t from, int32_t to);  // the same person has a new place
  struct Waiting {
    std::string event, user;  // the latter: in whose share it counts
  };
  const std::map<uint64_t, Waiting>& waitingFor(int32_t actor) { return waiting_[actor]; }

  // Changes all or nothing.
  enum class Outcome { Done, NotAsExpected, NoRoom };
  Outcome ChangeProperties(int32_t actor, const RoomTable& changes, const RoomTable& expected, const std::string& user);
  bool SetProperties(int32_t actor, const RoomTable& changes, const RoomTable& expected) {
    return ChangeProperties(actor, changes, expected, {}) == Outcome::Done;
  }

  std::string WriterOf(int32_t actor, const RoomKey& key) const;  // by account; of the room's values (0) alone
  size_t ThingsOf(const std::string& user) const;                 // how many objects he made that are still there
  bool KeepEvent(uint8_t code, std::string record);
  // With a limit the view's oldest calls make room.
  bool KeepCall(int32_t view, std::string name, std::string record, size_t most = 0);
  // Forgets events of all senders. An event goes when it holds at least what the filter holds.
  void ForgetEvents(uint8_t code, const RoomValue& filter);
  void ForgetStrokes(int32_t board,
                     const std::function<bool(const std::string& user, int32_t author, int32_t group)>& which);
  void ForgetCalls(int32_t view, const std::function<bool(const Kept&)>& which);
  std::vector<const Kept*> CallsOf(int32_t view) const;

  // The objects that people made, and which of those are their bodies: what is made of this.
  static constexpr std::string_view Person = "PC/Player";
  bool Exists(int32_t view) const { return objects_.contains(view); }
  bool IsBody(int32_t view) const { return bodies_.contains(view); }
  std::vector<int32_t> BodiesOf(int32_t actor) const;

  bool SetOwner(int32_t view, int32_t actor);
  bool SetFreeForAll(int32_t view, bool free, const std::string& by = {});
  bool FreeForAll(int32_t view) const { return freeForAll_.contains(view); }

 private:
  RoomState(uint64_t id, RoomRecorder& recorder) : id_(id), recorder_(&recorder) {}
  void Put(RoomRecorder::Part part, std::string key, std::string value);
  void Drop(RoomRecorder::Part part, std::string key);
  void ForgetHeirs();
  void SaveHead();
  void SaveOwner(int32_t view);
  bool HasRoomForView(const std::string& user);
  void SavePlace(const Place& place);
  void Bring(int32_t actor, const RoomTable& properties);
  bool Keep(Kept kept);
  bool HasRoomFor(const Kept& kept);
  bool HasRoomFor(const std::string& user, size_t bytes) const;
  void Index(uint64_t number, const Kept& kept);
  void ForgetKept(uint64_t number);
  void NoteObject(const Kept& kept, bool exists);
  std::string UserOf(int32_t actor) const;
  void AddAsked(uint64_t number, std::string event);

  uint64_t id_;
  std::string name_;
  Protocol::RoomOptions options_;
  RoomRecorder* recorder_;
  std::map<int32_t, Place> places_;
  RoomTable properties_;
  std::map<uint64_t, Kept> kept_;  // by number, which is their order
  std::unordered_map<int32_t, std::set<uint64_t>> callsOf_;
  std::map<uint8_t, std::set<uint64_t>> eventsOf_;
  std::unordered_map<int32_t, std::set<uint64_t>> strokesOn_;  // by board
  std::map<uint64_t, Asked> asked_;
  std::unordered_set<int32_t> objects_;                     // by view
  std::set<int32_t> bodies_;                                // of these
  std::map<int32_t, std::map<uint64_t, Waiting>> waiting_;  // by receiver
  std::map<std::string, RoomTable> left_;                   // by user
  Owners owners_;
  std::set<int32_t> freeForAll_;
  int32_t lastActor_ = 0;
  uint64_t lastKept_ = 0, lastAsked_ = 0, lastWaiting_ = 0;
  size_t mostViews_ = 0;  // that were given away or are free for all, at any time
  size_t strokes_ = 0, strokeBytes_ = 0;
  size_t keptBytes_ = 0, propertyBytes_ = 0, askedBytes_ = 0, waitingCount_ = 0, waitingBytes_ = 0;
  // What people have here. Small things take memory, too.
  struct Share {
    static constexpr size_t Each = 200;  // bytes for each record, beside its own
    bool isNew = false;
    size_t records = 0, kept = 0, bytes = 0, strokes = 0, strokeBytes = 0, things = 0, asked = 0, askedBytes = 0,
           propertyBytes = 0, waitingBytes = 0, leftBytes = 0, otherBytes = 0;
    size_t All() const {
      return bytes + strokeBytes + askedBytes + propertyBytes + waitingBytes + leftBytes + otherBytes + records * Each;
    }
  };
  // Counts for somebody, in this room and in all.
  void Take(const std::string& user, size_t Share::* what, size_t bytes);
  void Return(const std::string& user, size_t Share::* what, size_t bytes);
  void NoteChange(const std::string& user, const Share& own, size_t before);
  std::map<std::string, Share> shares_;                   // by user
  std::unordered_map<std::string, std::string> writers_;  // of the room's properties, by their keys
  size_t taken_ = 0;                                      // by all of them
  std::optional<bool> ownPart_;                           // see SetAside: for a new account or not
  uint64_t changed_ = 0;
};
