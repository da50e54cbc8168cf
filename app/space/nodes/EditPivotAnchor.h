#pragma once
#include <optional>

#include "engine/scene/Node.h"

// The point of a thing about which it turns and grows. -0.5 and 0.5 are the sides of its box, 0 is the middle. What is
// seen of it is shifted, so that this point stands at the thing's own place.
class EditPivotAnchor final : public Component {
 public:
  static Vector3 Clamp(Vector3 pivot);

  const std::optional<Bounds>& RestBounds();  // without the shift; none until something is to be seen
  void Forget() { bounds_.reset(); }          // it has another size now
  void Renew();                               // something else is seen, with the same pivot
  Vector3 Pivot() const { return pivot_; }
  bool HasPivot() const { return set_; }
  bool CanMovePivot() const { return Visual() != nullptr; }
  // Says where the thing must go now, so that nothing seems to have moved.
  Vector3 Apply(Vector3 pivot);
  Vector3 Clear();                        // the same, with the pivot that its model has
  Vector3 FromWorldPoint(Vector3 world);  // the pivot that is there
  Vector3 PointOf(Vector3 pivot);         // where that pivot is, in the thing's own measure
  void OnEnable() override;

 private:
  Node* Visual() const;
  void Measure();
  Vector3 Shift(Node& visual, Vector3 offset);
  Routine ApplyInTime();
  std::optional<Bounds> bounds_;
  Vector3 pivot_, offset_;
  Ref<Node> shifted_;  // by that offset
  bool set_ = false, waits_ = false;
};
