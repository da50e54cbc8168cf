#pragma once
#include <map>
#include <set>

#include "app/activity/zones/QueltZone.h"
#include "app/network/hub/RoomEntries.h"
#include "base/Only.h"

class Collider;
class Renderer;

namespace Quelt::Creator {

// Who came into a zone or left it.
struct ZoneWho {
  RoomPlayer* player = nullptr;  // none, once they have left the room
  int32_t actor = 0;
  RuntimeMadeObject *character = nullptr, *thing = nullptr;
  bool IsPlayer() const { return player || actor > 0; }
  std::string Key() const;  // "3", "c:" or "o:" and an id
};

// Knows who is in which zone. Each device looks where its own person stands and tells the room; the one that decides
// does so for characters and things. All hear the same events.
//
// Nobody is in a zone while they edit, or before they see the room. What was there before one came is no news.
class QueltZonePresence final : public Component {
 public:
  static constexpr const char* InfoKey = "zn";                                  // of a player: ids of zones
  static constexpr std::string_view CharactersKey = "zc.", ObjectsKey = "zb.";  // of the room, with the zone's id
  static constexpr double LocalSeconds = 0.1, MasterSeconds = 0.25, LeaveGrace = 0.3, QuietGrace = 1.5;

  // ---- the person who plays here, also outside a room
  static inline PerRun<Event<QueltZone&>> LocalEntered;
  static inline PerRun<Event<QueltZone&, bool>> LocalLeft;  // true: they haven't gone, the zone has stopped counting
  static bool AmIn(const QueltZone* zone);
  static std::vector<QueltZone*> Mine();

  // ---- everybody, in a room. On every device: what is meant for the whole room must happen once
  static inline PerRun<Event<QueltZone&, const ZoneWho&>> Entered, Left;
  static inline PerRun<Event<QueltZone&, int>> CountChanged;
  static inline PerRun<Event<QueltZone&>> FirstIn, LastOut;
  static inline PerRun<Event<QueltZone&>> EveryoneIn;  // of those who count for results; hosts may stand elsewhere
  static bool IsIn(const RoomPlayer* player, const QueltZone* zone);
  static std::vector<RoomPlayer*> PlayersIn(const QueltZone* zone);
  static int CountIn(const QueltZone* zone);
  static std::vector<std::string> CharactersIn(const QueltZone* zone) { return Listed(CharactersKey, zone); }  // ids
  static std::vector<std::string> ObjectsIn(const QueltZone* zone) { return Listed(ObjectsKey, zone); }

  static void Boot();
  void OnCreate() override;
  void OnFrame() override;
  void LookForThings();  // by the device that decides

 private:
  static inline Only<QueltZonePresence> instance_;
  using Ids = std::vector<std::string>;  // sorted
  struct In {
    Ref<QueltZone> zone;
    double outSince = 0;  // 0: they stand in it
    double seen = 0;      // when it last counted
  };
  struct Known {  // of a zone, at the last look
    int count = 0;
    bool everyone = false;
  };
  static Ids Listed(std::string_view prefix, const QueltZone* zone);
  void LookForMe(double now);
  void Leave(size_t place, bool quiet);
  void LeaveAll();
  Ids MyIds() const;
  void ForgetWay() { feet_ = std::nullopt; }  // nobody walks from where they were to where they are put
  void Publish();
  void ReadEveryone();
  void Note(int32_t actor, RoomPlayer* player, Ids zones);
  void Count(QueltZone& zone);
  void ReadThings();
  void ReadThings(std::string_view prefix, QueltZone& zone);
  void Tell(std::string_view prefix, const QueltZone& zone);
  void FindThings();
  void HearRoom(bool in);
  void HearPlayer() { playersChanged_ = true; }
  void HearZones() { playersChanged_ = thingsChanged_ = true; }

  using Lists = RoomEntries<std::string>;
  const Own<Lists> characters_ = Make<Lists>(std::string(CharactersKey)),
                   objects_ = Make<Lists>(std::string(ObjectsKey));
  std::vector<In> mine_;
  std::optional<Vector3> feet_;  // at the last look
  std::string published_;
  std::map<int32_t, Ids> seen_;  // zones of players, by actor
  std::map<std::string, Known, std::less<>> known_;
  std::map<std::string, Ids, std::less<>> seenThings_;  // by key of the room
  bool playersChanged_ = true, thingsChanged_ = true;
  double nextLocal_ = 0, nextMaster_ = 0;

  struct Thing {
    RuntimeMadeObject* element;
    Ref<Collider> solid;
    Ref<Renderer> seen;
    Vector3 middle;
  };
  std::vector<Thing> things_;  // by x
  int contentSeen_ = -1;
  std::vector<std::string_view> found_;
  std::string key_, list_;
};

}  // namespace Quelt::Creator
