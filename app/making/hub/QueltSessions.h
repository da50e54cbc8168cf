#pragma once
#include <deque>

#include "base/Event.h"
#include "base/Json.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"
#include "rooms/RoomPlayer.h"

namespace Quelt::Creator {

// The log of what people do in a room of a scene, for reports: a card was read, a question answered. It is kept by the
// backend in sessions, one after another in each room. What happens goes out a few at a time, and is sent until it has
// arrived; each stays with the session in which it happened. Whoever decides in the room also says who takes part.
class QueltSessions final : public Component {
 public:
  struct Happening {
    std::string sys, type, ref;  // the feature, what happened, and to what
    int ver = 0;                 // of that
    std::string run;
    std::optional<Json> data;
    std::string user;  // whom it is about, by account; empty: oneself
    bool anonymous = false;
  };
  static constexpr double Every = 8, StatesEvery = 10, RetryAfter = 10, LastWord = 1;  // seconds
  static constexpr size_t MostAtOnce = 200;

  static void Record(const Happening& happening);  // only in rooms of a scene
  static std::string Current();                    // the id of the session that one is in; empty: none
  static bool Ending() { return Instance && Instance->ending_; }
  static void End(Action<bool> done = {});  // for everybody in the room
  static inline PerRun<Event<>> Changed;
  // Features add what they know of a player to what is kept of him: his points, what he has done.
  static inline PerRun<Event<RoomPlayer*, Json&>> DescribePlayer;

  static int SceneOf(std::string_view room);  // from its name; 0 where it is none of a scene
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  static inline Only<QueltSessions> Instance;
  struct Session {
    std::string room, id;  // no id: not open yet
    std::deque<Json> events;
    double openAt = 0;                         // not before
    std::map<std::string, std::string> known;  // what the backend knows of its players, by account
  };
  using Shared = std::shared_ptr<Session>;

  void HearRoom(bool in);
  void HearPlayer(RoomPlayer*, const RoomTable& changes);
  void HearEnded(RoomPlayer*, const std::string& id);
  void BeginNext();  // the session that was is over
  static bool MayClose();
  Task<> CloseSoon();
  bool Waits() const;  // something is left to send
  Shared Due() const;  // whose turn it is to say something

  Task<> Work(Shared session);
  Task<bool> Open(Shared session);
  Task<bool> SendEvents(Shared session);
  Task<bool> SendPlayers(Shared session, bool all);
  Task<> Finish(Action<bool> done);
  Json PlayersOf(const Session& session, bool all, std::map<std::string, std::string>& said) const;
  struct Reply {
    int status = 0;
    Json data;
  };
  static Task<Reply> Post(std::string route, Json body);

  std::deque<Shared> sessions_;  // those with something left to send, and the one that goes on
  Shared here_;                  // none outside of such rooms
  double nextEvents_ = 0, nextStates_ = 0;
  bool working_ = false, ending_ = false, closing_ = false, mayClose_ = false;
};

}  // namespace Quelt::Creator
