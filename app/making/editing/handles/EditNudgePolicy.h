#pragma once
#include "app/making/editing/handles/EditTool.h"
#include "app/network/poses/EditPose.h"

namespace Quelt::Editing {

// Moves, turns or stretches a thing by one step of the keys, as the viewer sees it.
class EditNudgePolicy {
 public:
  static constexpr float DefaultMetres = 0.1f, DefaultDegrees = 15, SizeStep = 0.05f, SmallestScale = 0.01f;
  struct Ask {
    Vector3 Axes;       // each -1, 0 or 1: to the viewer's right, up, away from the viewer
    float Uniform = 0;  // all of it larger or smaller
    bool Any() const { return Axes != Vector3{} || Uniform != 0; }
  };
  static EditPose Step(EditTool tool, const EditPose& from, const Ask& ask, EditSpace space, float metres,
                       float degrees, Vector3 view);
};

}  // namespace Quelt::Editing
