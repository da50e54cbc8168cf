#pragma once
#include "app/network/hub/HubMessage.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Through this the creator's features reach the other devices of a room: they ask the device that decides, tell
// players what happened, and share values. Outside a room it all works on this device alone.
//
//   QueltCreatorNet::OnRequest("gate.set", &QueltGate::Set);  // void(RoomPlayer* by, const GateSet& wish)
//   QueltCreatorNet::Request("gate.set", GateSet{.open = true});
class QueltCreatorNet {
 public:
  static constexpr double EchoSeconds = 3;  // how long one's own write counts more than what the room says

  // ---- messages. A handler's second parameter says how the message is read: a record, a Json or the plain text. The
  // first is who sent it: null outside a room, and when they have left. A later handler of a kind replaces the first.
  // `from` says who may send it: `OnNotice("item.took", &Bag::Took, &QueltCreatorNet::IsDecider)`. Before that, the
  // service asks its own table (service/rooms/Rights.cpp).
  using MaySend = bool (*)(const RoomPlayer* by);
  static bool Anybody(const RoomPlayer*) { return true; }  // what they may ask for, the handler finds out
  template <class F>
  static void OnRequest(std::string kind, F handler, MaySend from) {
    requests_.Get()[std::move(kind)] = {HubMessage::Reader(std::move(handler)), from};
  }
  template <class T, class M>
    requires std::derived_from<T, Object>
  static void OnRequest(std::string kind, T* object, M method, MaySend from) {
    requests_.Get()[std::move(kind)] = {HubMessage::Reader(object, method), from};
  }
  template <class F>
  static void OnNotice(std::string kind, F handler, MaySend from) {
    notices_.Get()[std::move(kind)] = {HubMessage::Reader(std::move(handler)), from};
  }
  template <class T, class M>
    requires std::derived_from<T, Object>
  static void OnNotice(std::string kind, T* object, M method, MaySend from) {
    notices_.Get()[std::move(kind)] = {HubMessage::Reader(object, method), from};
  }
  static bool IsDecider(const RoomPlayer* by);

  // To the device that decides: at once where this is the one.
  template <class T = std::string>
  static void Request(std::string_view kind, const T& message = {}) {
    SendRequest(kind, HubMessage::Write(message));
  }
  // To everybody, or to one. One's own copy of what everybody hears comes back in the room's order.
  template <class T = std::string>
  static void Notice(std::string_view kind, const T& message = {}, RoomPlayer* to = nullptr) {
    SendNotice(kind, HubMessage::Write(message), to);
  }
  template <class T>
  static void Notice(std::string_view kind, const T& message, const std::vector<RoomPlayer*>& to) {
    const std::string text = HubMessage::Write(message);
    for (RoomPlayer* player : to) SendNotice(kind, text, player);
  }

  // Notices of this kind wait for receivers whose line is down. Others are lost to them.
  static void KeepUntilHeard(std::string kind) { waiting_->insert(std::move(kind)); }

  // ---- who is here: also those whose line is down, for a minute, as they may come back
  static bool Online();   // in a room, or on the way back to it
  static bool Here();     // the same, and its world has opened on this device
  static bool Decides();  // outside a room, or as its master, from when its things stand here
  static RoomPlayer* Me();
  static const std::vector<RoomPlayer*>& EveryoneNow();  // by actor number; to be read at once
  static std::vector<RoomPlayer*> Everyone() { return EveryoneNow(); }
  static RoomPlayer* Find(int32_t actor);  // by the number of their line
  // By any number that they have had here. Whoever comes back after a crash has a new one, but is the same `person`:
  // what is kept about somebody, in the room or on a device, goes by that.
  static RoomPlayer* WhoIs(int32_t number);
  static int32_t MyNumber() { return Me() ? Me()->person : 0; }  // 0 outside a room
  static std::vector<RoomPlayer*> WhoLeft();                     // this room for good, since we came: as they were then
  static bool IsAway(const RoomPlayer* player) { return player && player->inactive; }  // the line is down
  static std::string AccountOf(const RoomPlayer* player);
  static std::string NameOf(const RoomPlayer* player);

  // ---- shared values. A null removes one. What is read is good until the end of the frame; empty where there is none.
  // Player null: oneself, outside a room.
  static std::string_view Info(const RoomPlayer* player, std::string_view key);
  static void SetInfo(RoomPlayer* player, const std::string& key, RoomValue value) {
    SetInfo(player, {{key, std::move(value)}});
  }
  static void SetInfo(RoomPlayer* player, const RoomTable& values);  // told together
  static std::string_view RoomInfo(std::string_view key);
  static void SetRoomInfo(const std::string& key, RoomValue value) { SetRoomInfo({{key, std::move(value)}}); }
  static void SetRoomInfo(const RoomTable& values);  // told together
  static std::vector<std::pair<std::string, std::string>> RoomInfoStartingWith(std::string_view prefix);
  static std::vector<std::pair<std::string, std::string>> InfoStartingWith(const RoomPlayer* player,
                                                                           std::string_view prefix);

  static inline PerRun<Event<RoomPlayer*, const RoomTable&>> PlayerChanged;
  static inline PerRun<Event<const RoomTable&>> RoomChanged;
  static inline PerRun<Event<const RoomTable&>> RoomWritten;  // by this device, at once; the room tells it again
  static inline PerRun<Event<RoomPlayer&>> PlayerArrived, PlayerLeft;  // for good; the latter after MasterChanged
  static inline PerRun<Event<RoomPlayer&>> AwayChanged;
  static inline PerRun<AnyOf<>> NotReady;       // things of the scene are on their way: one can't decide, requests wait
  static inline PerRun<Event<>> MasterChanged;  // also when this device begins to decide in the room that it entered
  // True: its world has opened, and what waited is told next. False: the room was left. Not told of a drop that one
  // comes back from, but of the return.
  static inline PerRun<Event<bool>> InRoomChanged;
  static inline PerRun<bool> Reconnecting{false};
  static inline PerRun<bool> Rejoined{false};  // while InRoomChanged tells of coming back after a drop

  static void Boot();

 private:
  struct Registered {
    HubMessage::Handler handler;
    MaySend from = &Anybody;
  };
  using Handlers = std::map<std::string, Registered, std::less<>>;
  static void SendRequest(std::string_view kind, const std::string& text);
  static void SendNotice(std::string_view kind, const std::string& text, RoomPlayer* to);
  static void Handle(Handlers& handlers, std::string_view kind, RoomPlayer* by, const std::string& text);
  static inline PerRun<Handlers> requests_, notices_;
  static inline PerRun<std::set<std::string, std::less<>>> waiting_;
  friend struct HubRoom;
};

}  // namespace Quelt::Creator
