#pragma once
#include <functional>
#include <optional>

#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

// Finds where a thing can stand or hang, among all that one sees: on floors and furniture, or at a wall.
class RestingPlace {
 public:
  using Skips = std::function<bool(const Node&)>;
  struct Thing {
    EditPose pose;                 // as it is turned now
    Bounds box;                    // along its own axes, in metres of the world
    std::optional<Vector3> hangs;  // at a wall or ceiling that faces this way; none: it stands
    float level = 0;               // the height of the floor or the table on which it stands, or above which it floats
    Skips own;                     // its parts, and what goes along with it, are nothing to stand on
    const Node* node = nullptr;
    bool isNew = false;    // nobody has turned it yet: furniture is put with its back to the wall
    float Lowest() const;  // of its corners
  };
  static Thing Of(const Node& node, Skips own = {});

  struct Place {
    EditPose pose;
    std::optional<Vector3> hangs;
    float level = 0;
  };
  using Found = std::optional<Place>;
  // The nearest place along a ray from the viewer's eye. `foot` leads to the point on which the thing stands, `back` to
  // the one at which it hangs. All that is found can be seen from there.
  static Found Along(const Ray& foot, const Ray& back, const Thing& thing);
  // On the surface at this point; none where it can't carry the thing.
  static Found On(Vector3 point, const Thing& thing);
  // Above a floor at `level`: too high for a step, too low for another storey. Furniture and people don't stand there.
  static bool IsOnTable(float height, float level);
  // Where nobody can see any of it, since it is inside something or under the ground: the nearest place above that.
  static std::optional<EditPose> OutOfHiding(const Thing& thing);

  static bool IsSeenFrom(Vector3 eye, const EditPose& pose, const Thing& thing);
  // Its maker has given its foot, or the middle of its back, as its own place.
  static bool IsMadeToStand(const Bounds& box);
  static bool IsMadeToHang(const Bounds& box);
};

}  // namespace Quelt::Editing
