#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "base/Task.h"
#include "base/data/Json.h"
#include "engine/scene/Component.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Creator {

// The log of what people do in a room of a scene, for reports: a card was read, a question answered. The backend keeps
// it in sessions, one after another in each room. Each event stays with the session in which it happened, and waits in
// the Outbox until it has arrived. Whoever decides in the room also says who takes part.
class QueltSessions final : public Component {
 public:
  struct Happening {
    std::string sys, type, ref;  // the feature, what happened, and to what
    int ver = 0;                 // of that
    std::string run;
    std::optional<Json> data;
    std::string user;  // whom it is about, by account; empty: oneself
    bool anonymous = false;
    std::string session;  // an earlier one, that it still belongs to; empty: the one that one is in
    bool points = false;  // what somebody got: the service hears it from whoever leads, as long as one of them is here
  };
  static constexpr double StatesEvery = 10, RetryAfter = 10;  // seconds

  static void Record(const Happening& happening);  // only in rooms of a scene
  // Points of a session that is over change how it ended for this person. Told before they are forgotten.
  static void TellLate(RoomPlayer& player);
  static std::string Current();  // the id of the session that one is in; empty: none
  // The same as part of a route for the Outbox, also while the session is only opening. Empty outside of sessions.
  static std::string InRoute();
  static bool Ending() { return Instance && Instance->ending_; }
  static void End(Action<bool> done = {});  // for everybody in the room
  static inline PerRun<Event<>> Changed;
  // Features add what they know of a player to what is kept of him: his points, what he has done.
  static inline PerRun<Event<RoomPlayer*, Json&>> DescribePlayer;
  // The same for what happens, and for how the scene was set up: who reads it later may find another one.
  static inline PerRun<Event<Json&>> DescribeEvent, DescribeSetup;

  // All events of a session, the oldest first, of one feature or person if the filter names them: "sys=quiz&user=7".
  // None when they can't be had.
  static Task<std::optional<Json>> Events(std::string session, std::string filter = {});

  static int SceneOf(std::string_view room);  // from its name; 0 where it is none of a scene
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  static inline Only<QueltSessions> Instance;
  struct Session {
    std::string room, id;                      // no id: not open yet
    std::string begin;                         // when its first event happened, while it had no id
    double openAt = 0;                         // not before; below 0: once something happens in it
    std::map<std::string, std::string> known;  // what the backend knows of its players, by account
    std::string setup;                         // and of how it is set up

    std::string Place() const { return room + "@" + begin; }  // by which it can be found later
    std::string InRoute() const { return id.empty() ? "{session:" + Place() + "}" : id; }
    std::string Route() const { return "Sessions/events/" + InRoute(); }
    void Begin();  // something happens in it
  };
  using Shared = std::shared_ptr<Session>;

  void HearRoom(bool in);
  void HearPlayer(RoomPlayer*, const RoomTable& changes);
  void HearEnded(RoomPlayer*, const std::string& id);
  void HearTold(RoomPlayer*, const Json& told);
  void BeginNext();  // the session that was is over

  static RoomPlayer* Leader();
  static bool Reports();
  void Keep(const std::string& earlier, Json event);
  static Task<> TellLateSoon(std::string account);
  Task<> Work(Shared session);
  Task<> Open(Shared session);
  static Task<std::optional<std::string>> FindId(std::string place);
  Task<> SendPlayers(Shared session, bool all);
  static Task<> SendEvents(Session session);
  Task<> Finish(Action<bool> done);
  Json PlayersOf(const Session& session, bool all, std::map<std::string, std::string>& said) const;

  Shared here_;  // none outside of such rooms
  double nextStates_ = 0;
  bool working_ = false, ending_ = false;
};

}  // namespace Quelt::Creator
