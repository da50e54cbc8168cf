#pragma once
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "rooms/RoomClient.h"

namespace Quelt::Creator {

// The hub's knowledge of the room: its values, with one's own writes that the room hasn't confirmed yet, and outside of
// one those of this device. Hears what happens there, and tells the hub's listeners.
struct HubRoom final : Object {
  static constexpr uint8_t RequestCode = 70, NoticeCode = 71;
  static constexpr int32_t TheRoom = 0, Myself = -1;  // in place of an actor number
  // Marks a player as a guest for show, who came with somebody's program. Activities don't count them.
  static constexpr const char* ExtraKey = Protocol::ForShow;
  static HubRoom& Now();

  HubRoom();
  JoinedRoom* Here() const;  // that one is in, or comes back to
  bool IsHere() const { return entered_ && Here(); }
  bool Decides() const { return decides_ && client_.IsMaster(); }
  const std::vector<RoomPlayer*>& Everyone();
  std::vector<RoomPlayer*> WhoLeft() const;
  const RoomPlayer* left = nullptr;  // who sent what is handled now, if they have left since

  std::string_view Read(const RoomPlayer* player, std::string_view key);
  std::string_view ReadRoom(std::string_view key);
  std::vector<std::pair<std::string, std::string>> StartingWith(const RoomPlayer* player, std::string_view prefix);
  void Wrote(const RoomPlayer* player, const std::string& key, const RoomValue& value);  // null: the room's
  void KeepHere(int32_t whose, const std::string& key, const RoomValue& value);
  std::string_view TextOf(const RoomValue* value);
  double flowed() const { return flowed_; }  // seconds in which the room's news came through

  // Of notices that reach this device in another one.
  static bool MayTell(std::string_view kind, RoomPlayer* by);
  static void Tell(std::string_view kind, RoomPlayer* by, const std::string& text);

 private:
  struct Place {
    int32_t whose;
    std::string_view key;
    bool operator==(const Place&) const = default;
  };
  struct Written {
    std::string key;
    RoomValue value;
    double at;
  };
  struct HashOfPlace {
    size_t operator()(const Place& place) const {
      return std::hash<std::string_view>()(place.key) * 31 + static_cast<size_t>(place.whose);
    }
  };
  using Values = std::unordered_map<Place, std::unique_ptr<Written>, HashOfPlace>;

  static bool IsExtra(const JoinedRoom& room, const RoomPlayer& player);
  void Put(Values& values, int32_t whose, const std::string& key, const RoomValue& value);
  void Drop(Values& values, Values::iterator found);
  const RoomValue* Fresh(int32_t whose, std::string_view key) const;  // what was written here a moment ago
  void Confirm(int32_t whose, const RoomTable& changes);
  void Clear();
  void ForgetMine();

  void OnJoined();
  void BeforeNews();
  void BeginToDecide();
  void Leave();
  void OnLeft();
  void LeftAfterDrop();
  void OnEvent(const RoomEvent& event);
  void OnRoomChanged(const RoomTable& changes);
  void OnPlayerChanged(RoomPlayer& player, const RoomTable& changes);
  void OnPlayerCame(RoomPlayer& player);
  void OnPlayerLeft(RoomPlayer& player);
  void OnAwayChanged(RoomPlayer& player);
  void OnMaster(RoomPlayer* player);
  void EndFrame();

  RoomClient& client_;
  bool entered_ = false;  // its world has opened here, and all have heard of the room
  bool decides_ = false;
  Values written_, here_;
  double flowed_ = 0;
  std::vector<RoomPlayer*> everyone_;
  std::map<int32_t, Own<RoomPlayer>> gone_;  // as they were when they left this room
  int64_t everyoneAt_ = -1;
  // Texts read in this frame stay valid until its end.
  std::vector<std::unique_ptr<Written>> replaced_;
  std::unordered_set<std::string> plain_;  // values that are no texts, as texts
};

}  // namespace Quelt::Creator
