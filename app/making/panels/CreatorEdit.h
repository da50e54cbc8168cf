#pragma once
#include <functional>
#include <optional>

#include "base/AnyOf.h"
#include "base/Math.h"
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// Where the creator's tools put new things, and how they move and choose things.
class CreatorEdit {
 public:
  struct Spot {
    Vector3 place;
    float heading = 0;  // degrees, clockwise from the world's z axis
  };
  // ---- said by the editing session
  static inline PerRun<AnyOf<>> flying;                           // the camera has left the person
  static inline PerRun<Action<RuntimeMadeObject&, bool>> choose;  // true: the camera goes there as well
  // As one thing to undo, once the element is ours; false where somebody keeps it.
  static inline PerRun<std::function<Task<bool>(Ref<RuntimeMadeObject>, Vector3, Quaternion)>> move;

  static Spot Here();      // where the person stands and looks, or the floor below the camera that has left them
  static Spot Standing();  // where the person stands, wherever the camera is
  static Vector3 Floor(Vector3 at, float above = 0.6f);  // below it; people and things without a body don't count
  struct Met {
    Vector3 point, normal;        // the normal points out of what was met
    const Node* thing = nullptr;  // the element, as `See` tells it; none: the building
  };
  using Surface = std::optional<Met>;
  using Skips = std::function<bool(const Node&)>;
  // The nearest surface that one sees along a ray with a direction of length 1, whether or not people bump into it.
  static Surface See(const Ray& ray, float length, const Skips& skips = {});
  // The first thing with a body, or what one sees there; else the ground, going on.
  static Surface Meet(const Ray& ray, float length, bool passable = false);
  static std::optional<Vector3> PointerOnWorld(Vector2 pixel);
  static std::optional<Vector3> Looked();            // on the floor, by who flies over the space
  static Vector3 Free(Vector3 spot, float heading);  // the nearest place beside it where nothing stands yet
  static Spot NewSpot();                             // what one looks at, or two metres ahead
  static Spot NewSpot(float ahead, float aside);

  // Chooses what was just made, once it is there, and opens its page; unless the person has gone on to something else.
  static Task<> SelectNew(Ref<RuntimeMadeObject> made, std::string tabId = {}, bool frame = false);
};

}  // namespace Quelt::Creator
