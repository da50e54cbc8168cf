#pragma once
#include "app/making/editing/RestingPlace.h"
#include "engine/render/Camera.h"

namespace Quelt::Editing {

// Slides a thing over what is under the pointer: floors, tables and shelves, or along the wall at which it hangs. What
// hangs in the air keeps its height.
class EditSlide {
 public:
  EditSlide(const Node& thing, RestingPlace::Skips own, Vector2 pointer, const Camera& view);
  // None where the pointer shows no place for it.
  std::optional<EditPose> To(Vector2 pointer, const Camera& view, float grid);

 private:
  std::optional<Vector3> OnLevel(const Ray& sight, float height) const;
  std::optional<EditPose> BehindThings(const Ray& foot);
  RestingPlace::Thing thing_;
  Vector2 foot_, back_;          // from the pointer, in pixels
  std::optional<float> floats_;  // at this height
  bool covered_ = false;         // things before it hide the point on which it stands
};

}  // namespace Quelt::Editing
