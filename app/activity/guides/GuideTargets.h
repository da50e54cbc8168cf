#pragma once
#include <optional>

#include "app/making/panels/CreatorPick.h"
#include "base/Math.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

class QueltZone;

// Short texts that name something in the space to point at, look at or go to:
//
//   "zone:", "point:", "char:" or "object:" and the id of its element    "item:" and a kind of item, or
//   "item:tag:fruit" "player:" and their number in the room
//
// Nothing is remembered: each call sees the space as it is at that moment, so that things may move, come and go.
class GuideTargets {
 public:
  struct Place {
    Vector3 position;       // on the ground, below the middle of a thing
    Node* shape = nullptr;  // what can be outlined; zones and points have none
    bool reached = false;   // a zone in which the player here stands: nothing leads to its middle any more
  };
  // None while there is no such thing. Of items it is the nearest that the player here can see. `before`: the shape of
  // the last time, which stays as long as no other is clearly nearer.
  static std::optional<Place> Resolve(std::string_view target, const Node* before = nullptr);
  static Vector3 Bottom(const Node& thing);
  // In a zone, or before it with the chest in it: some are put onto a table, or end above the floor.
  static bool IsIn(const QueltZone& zone, Vector3 feet);
  static bool WentThrough(const QueltZone& zone, Vector3 from, Vector3 to);
  static std::string Say(std::string_view target);  // its name

  // ---- what one can choose in this space: the targets as ids, with their names
  using Options = CreatorPick::Options;
  static Options Everything();
  static Options Only(std::string_view target);  // that one of them, or none
  static Options Zones();
  static Options Points();
  static Options Characters();

  static bool IsRecord(const RuntimeMadeObject& element);  // keeps data or marks a place: it is no thing for people

  // ---- how far it is on foot
  static constexpr float OneFloor = 2;  // metres up or down; what is farther is on another floor
  static bool OnOneFloor(Vector3 a, Vector3 b);
  static float Away(Vector3 from, Vector3 to);  // along the ground, but never near while it is on another floor
};

}  // namespace Quelt::Creator
