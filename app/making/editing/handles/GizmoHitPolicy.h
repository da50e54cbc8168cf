#pragma once
#include <span>

#include "app/making/editing/handles/EditTool.h"

namespace Quelt::Editing {

// Which handle lies under a pointer. All in pixels of the screen; what can't be seen there is no number.
class GizmoHitPolicy {
 public:
  static constexpr float DefaultGrabPixels = 44, DefaultCentrePixels = 34;
  static constexpr int RingSamples = 24, RingCount = 4;  // around x, y, z, and the one that faces the viewer

  struct Points {
    Vector2 Centre, Tips[3];
    float From[3]{};        // of the way to its tip, where an arm begins
    bool HasMiddle = true;  // a handle of its own there
    std::array<Vector2, size_t{RingSamples} * RingCount> Rings;
  };
  struct Found {
    GizmoAxis Axis = GizmoAxis::None;
    float Distance = std::numeric_limits<float>::infinity();
  };
  // The middle comes before the arms; of arms that are equally near, the last.
  static Found Pick(Vector2 pointer, const Points& points, float grab = DefaultGrabPixels,
                    float centre = DefaultCentrePixels);
  static Found PickRing(Vector2 pointer, const Points& points, float grab = DefaultGrabPixels);

  // Whatever the tool offers.
  struct Grabbed {
    GizmoGrab Grab = GizmoGrab::None;
    GizmoAxis Axis = GizmoAxis::None;
  };
  static Grabbed Grab(EditTool tool, Vector2 pointer, const Points& points, float reach = 1);
};

}  // namespace Quelt::Editing
