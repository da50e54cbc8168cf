#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "base/AnyOf.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/render/Camera.h"

class Collider;

// Trees, posts, lamps, shelves and whatever else stands between the view and the person it is about fade away, each as
// a whole and only while it covers them; and so does what hides something that counts now, also beyond that person, and
// a board that shows the view its back. What stands on them goes along, and only their shadows are left. Walls and
// ceilings stay: nobody looks out of a room through them.
class InTheWay {
 public:
  struct Person {
    Vector3 middle;  // of what is to be seen of them
    float half;      // its height, in metres; 0: of nobody
    float ground;
    std::optional<Vector3> own = {};  // the middle of one's own body, where the view is about somebody beside it
  };
  // What people look at now, such as the face of who speaks, or a sign: its middle, and from there half of it to the
  // right and upwards.
  struct Goal {
    Vector3 middle, right, up;
    bool isRead = false;  // words: not even a corner of them is hidden, nor does a tint lie on them
  };
  static void Clear(const Camera& view, const Person& person);  // in each frame
  // For a view that shows a thing from close by: all that hides these places on it, whatever it is.
  static void Clear(const Camera& view, const Node& thing, const std::function<std::vector<Vector3>()>& places);
  // The view of that person may stand behind it, since it then fades away.
  static bool MayPass(const Collider& thing, Vector3 person);
  static void Leave();  // everything is whole again
  static inline PerRun<Event<std::vector<Goal>&>> GoalsAsked;
  static inline PerRun<AnyOf<const Node&>> IsMeant;  // one uses it now, or is about to: it stays
  static inline PerRun<AnyOf<>> AllStays;  // somebody works on a thing from close by: the view isn't about them
  static inline PerRun<Event<std::vector<Vector3>&>> FeetAsked;  // of all that is meant: it stays, and what carries it
};

// Says whether all that is below a node are walls and roofs, or may thin out. Without it, the size of each thing tells.
class PartOfBuilding final : public Component {
 public:
  bool isWall = true;
};
