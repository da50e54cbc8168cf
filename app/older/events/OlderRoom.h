#pragma once
#include <memory>
#include <unordered_map>

#include "app/network/hub/QueltCreatorNet.h"

namespace Quelt::Creator {

// What the room keeps of older events and tasks, and what the device that decides is asked.
struct OlderRoom {
  static constexpr const char *EventKey = "older.event.", *RunKey = "older.run.";  // with the event's id
  static constexpr const char* TasksKey = "older.tasks";
  static constexpr const char* ReadKey = "older.read";    // all that was stored is here
  static constexpr const char* OddKey = "older.odd";      // stored records that the program can't read
  static constexpr const char* TurnKey = "older.turn";    // counts what makers change
  static constexpr const char* SavedKey = "older.saved";  // the turn that was saved last

  static constexpr const char *AskPut = "older.put", *AskDelete = "older.delete", *AskArm = "older.arm",
                              *AskFire = "older.fire", *AskSaved = "older.saved";
  static constexpr const char *AskAddTask = "older.task.add", *AskRemoveTask = "older.task.remove",
                              *AskMoveTask = "older.task.move", *AskRunTasks = "older.tasks.run";

  // By the device that decides. Here it counts at once.
  static void Write(const RoomTable& changes);
  static inline PerRun<Event<const RoomTable&>> Changed;  // by anybody

  static bool Ready() { return !QueltCreatorNet::RoomInfo(ReadKey).empty(); }
  static double Now();          // seconds, by the room's clock
  static RoomValue NextTurn();  // makers have changed something: the scene isn't saved any more
  static void Boot();
};

// The records that the room keeps under one prefix, by their ids, as this device knows them.
template <class T>
class RoomEntries final : public Object {
 public:
  using Entry = std::shared_ptr<const T>;
  explicit RoomEntries(std::string prefix) : prefix_(std::move(prefix)) {
    OlderRoom::Changed->Listen(this, &RoomEntries::HearRoom);
    QueltCreatorNet::InRoomChanged->Listen(this, &RoomEntries::HearInRoom);
  }
  Event<const std::string&, const Entry&, const Entry&> Changed;  // an id, what was there, and what is
  Event<> Refilled;                                               // after many of these: another room

  const std::unordered_map<std::string, Entry>& all() const { return all_; }
  Entry Find(std::string_view id) const {
    const auto found = all_.find(std::string(id));
    return found == all_.end() ? nullptr : found->second;
  }
  // Into what is then written to the room.
  void Put(RoomTable& changes, const std::string& id, const T& record) const {
    changes[prefix_ + id] = ::Record::Write(record, ::Record::Blocks);
  }
  void Remove(RoomTable& changes, const std::string& id) const { changes[prefix_ + id] = RoomValue(); }

 private:
  void Take(const std::string& id, std::string_view text) {
    Entry next;
    if (!text.empty()) {
      Reading<T> read = ::Record::Read<T>(text, ::Record::Blocks);
      if (!read) return Log::Warning("[Older] '" + prefix_ + id + "' can't be read: " + read.why);
      next = std::make_shared<const T>(std::move(*read));
    }
    Entry before = Find(id);
    if (before == next || (before && next && *before == *next)) return;
    if (next)
      all_[id] = next;
    else
      all_.erase(id);
    Changed(id, before, next);
  }
  void HearRoom(const RoomTable& changed) {
    for (const auto& [name, _] : changed) {
      const std::string* key = name.text();
      // What one has written since counts more than an older word that comes back.
      if (key && key->starts_with(prefix_)) Take(key->substr(prefix_.size()), QueltCreatorNet::RoomInfo(*key));
    }
  }
  void HearInRoom(bool) {
    std::unordered_map<std::string, Entry> gone = all_;
    for (const auto& [key, text] : QueltCreatorNet::RoomInfoStartingWith(prefix_)) {
      const std::string id = key.substr(prefix_.size());
      gone.erase(id);
      Take(id, text);
    }
    for (const auto& [id, _] : gone) Take(id, {});
    Refilled();
  }

  const std::string prefix_;
  std::unordered_map<std::string, Entry> all_;
};

}  // namespace Quelt::Creator
