#pragma once
#include "app/making/editing/handles/EditSurfaceSnap.h"
#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

// Lets things rest on floors, on walls and on one another, upright and on the grid.
class EditSnapPolicy {
 public:
  static constexpr float ReachMetres = 0.6f;  // from which a surface draws things to it
  struct Surface {
    Vector3 Point, Normal;
    float Distance = 0;
    bool IsPlaced = false;  // it belongs to a placed thing
  };
  struct Placement {
    Vector3 Position;
    Quaternion Rotation;
    bool Snapped = false;
  };

  // Looks for a surface below, and where the user looks. `box` is the thing's, along its own axes but in metres of the
  // world; the thing itself is no surface.
  static Placement Settle(Vector3 loose, Quaternion facing, const Bounds& box, const Node* ignore, float grid,
                          Vector3 towards);
  static Placement Settle(Vector3 loose, Quaternion facing, const Bounds& box, const std::optional<Surface>& found,
                          EditSnapTo to, float grid);
  static Quaternion Align(Quaternion facing, Vector3 normal, Vector3 size);
  static bool IsPanel(Vector3 size);                                    // thin in one direction, as a picture is
  static float Reach(Quaternion turn, const Bounds& box, Vector3 way);  // from the middle of the box to its side
  // The place of a thing of which the middle of a side touches this point of a surface.
  static Vector3 Touching(Quaternion turn, const Bounds& box, Vector3 point, Vector3 outwards);
};

}  // namespace Quelt::Editing
