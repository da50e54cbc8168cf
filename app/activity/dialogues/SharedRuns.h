#pragma once
#include "app/activity/dialogues/SharedRun.h"

namespace Quelt::Creator {

// All dialogues that groups have in the room. Finds those that lost their driver, and keeps people and characters in
// one at a time.
class SharedRuns final : public Component {
 public:
  struct Setup {
    SharedRun::Dialogue dialogue;
    DialogueCast cast;
    std::string mode;
    std::vector<int32_t> people;
    std::map<std::string, int32_t> roles;  // by speaker
    int32_t picker = 0;                    // 0: who starts it
    bool late = true, record = true;
    std::string whom;  // see SharedState
  };
  // None if nobody of its people is in the room, or a character talks with others already, as the person here hears.
  static SharedRun* Start(Setup setup);
  static SharedRun* Find(std::string_view id);
  static void Stop(const std::string& dialogue, const std::vector<int32_t>& people);  // those that one of them is in
  static bool IsDrivenBy(const RoomPlayer* player);                                   // one of them
  static bool IsBusy(int32_t actor);                                                  // takes part in one
  static std::vector<RoomPlayer*> PeopleOf(const std::string& dialogue);              // also of one that has just ended
  static void Boot();

  void OnCreate() override;
  void OnFrame() override;

 private:
  using Runs = std::map<std::string, Own<SharedRun>, std::less<>>;
  static Runs& All();
  static std::vector<Own<SharedRun>> Live();
  static void Apply(const std::string& id, const std::string& text);
  static void EndDouble(SharedRun& run);
  static SharedRun* For(const RoomPlayer& newcomer);
  static void TakeOrphans();
  static void HearStop(RoomPlayer* by, const std::string& id);
  static void HearEvent(RoomPlayer* by, const Json& content);

  void HearRoom(const RoomTable& changes);
  void HearInRoom(bool in);
  void HearArrived(RoomPlayer& player);
  void HearLeft(RoomPlayer& player);
  void HearAway(RoomPlayer&);
  void HearGroup(RoomPlayer* player, const std::string&);
  void HearMaster() { TakeOrphans(); }
  void HearPlayer(RoomPlayer* player, const RoomTable& changes);
};

}  // namespace Quelt::Creator
