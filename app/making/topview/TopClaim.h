#pragma once
#include "app/making/editing/EditGroupMove.h"
#include "app/making/editing/marks/EditPointerClaims.h"

class QueltTopView;

// What a press on the map does: a tap selects, a drag moves what it took along the ground, or else the map.
class TopClaim final : public Quelt::Editing::IEditPointerClaim {
 public:
  static constexpr float Slop = 8;    // pixels, on a screen 1080 high, within which a press is still a tap
  static constexpr float Large = 25;  // metres: whoever drags a larger thing means the map
  explicit TopClaim(QueltTopView& top) : top_(top) {}

  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;
  void Abandon();  // what is being moved goes back

 private:
  using IEditTarget = Quelt::Editing::IEditTarget;
  using EditPose = Quelt::Editing::EditPose;
  enum class Doing : int32_t { Nothing = 0, Waiting = 1, Sliding = 2, Moving = 3 };
  bool Movable(const IEditTarget& target) const;
  void StartMoving(const Camera& view);
  void MoveTo(Vector3 ground);
  void Finish(bool completed);

  QueltTopView& top_;
  Doing doing_ = Doing::Nothing;
  Ref<IEditTarget> pressed_;
  Vector2 pressedAt_, last_;
  bool additive_ = false, dragged_ = false;
  EditPose before_;  // of the pressed one
  Vector3 grabbed_;  // where the press met the height at which it stands
  Quelt::Editing::EditGroupMove group_;
};
