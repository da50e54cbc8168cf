#pragma once
#include "app/activity/paths/QueltPoint.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Puts whoever plays here on one of the points where people arrive: everybody takes another one, or another place
// around it, without asking the others. Points can be meant for a role or a team.
class QueltArrival final : public Component {
 public:
  static constexpr double GiveUpSeconds = 60, RoleTrySeconds = 30, RoleMoveSeconds = 180;
  static constexpr int Slots = 12;

  struct Place {
    QueltPoint* point = nullptr;
    int slot = 0;
  };
  // For the person of this number in the room, counted from 0. Only theirs: none that are for everybody.
  static Place Choose(int person, int32_t actor, bool onlyTheirs = false);
  static Vector3 Around(Vector3 feet, float heading, int slot);  // free, and as high
  // Something begins at one of the two places, and not at the other.
  static inline PerRun<AnyOf<Vector3, Vector3>> Parted;
  static inline PerRun<AnyOf<const TP&>> Awaits;  // what may part them is in the scene, but not here yet

  void OnStart() override;
  void OnFrame() override;

 private:
  void Wait();
  void SpreadHere();
  void LookAtNewest();
  void Arrive(const Place& at, bool move);
  void FollowRole();
  void KeepReturn();
  int Person() const;

  bool arrived_ = false, placedForRole_ = false;
  std::optional<float> entrance_;  // how one would look there if there were nothing to do
  double startedAt_ = 0, arrivedAt_ = 0, nextRoleTry_ = 0, nextReturn_ = 0;
};

}  // namespace Quelt::Creator
