#pragma once
#include "app/activity/paths/QueltPath.h"
#include "app/making/editing/marks/EditPointerClaims.h"

namespace Quelt::Creator {

// The stop whose page is open can be dragged over the floor, while the others stay. One at a place takes that along.
class StopHandle final : public Component, public Editing::IEditPointerClaim {
 public:
  static void Boot();
  static void Drop(QueltPath& path, size_t stop, Vector3 place);
  void OnEnable() override { Editing::EditPointerClaims::Add(this); }
  void OnDisable() override { Editing::EditPointerClaims::Remove(this); }
  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;

 private:
  Ref<QueltPath> path_;
  size_t stop_ = 0;
  Vector2 from_;
  std::optional<Vector3> to_;  // none: it hasn't moved yet
  Ref<LineRenderer> way_;      // to where it would go
};

}  // namespace Quelt::Creator
