#pragma once
#include "app/making/editing/state/EditTarget.h"
#include "base/PerRun.h"

class EditPivotAnchor;
class QueltNetworkTransform;
class RuntimeMadeObject;
struct NewMeasure;

// An element as editing sees it. Stands on every element; what is changed here is told to the whole room.
class QueltEditTarget final : public Quelt::Editing::IEditTarget {
 public:
  using EditPose = Quelt::Editing::EditPose;
  using EditObjectState = Quelt::Editing::EditObjectState;
  static std::vector<QueltEditTarget*> All();
  static QueltEditTarget* Find(std::string_view id);

  RuntimeMadeObject& element() const;
  bool IsLocked() const { return State().Identity.IsLocked; }

  std::string Id() const override;
  bool IsAlive() const override;
  bool IsSurroundings() const override;
  std::optional<Bounds> RestBounds() const override;
  const EditObjectState& State() const override;
  void ApplyState(const EditObjectState& wanted) override;
  bool IsNetworked() const override;
  bool HasAuthority() const override;
  void RequestAuthority() override;
  void MoveTo(const EditPose& pose) override { MoveInPlay(pose, pose); }
  void MoveInPlay(const EditPose& pose, const EditPose& home) override;  // a locked one only goes where undo puts it

  void OnCreate() override;
  void OnDestroy() override;

 private:
  EditObjectState Read() const;
  void TellPhysics(Quelt::Editing::EditPhysicsBlock now, const Quelt::Editing::EditPhysicsBlock& next) const;
  NewMeasure TakePivot(const Quelt::Editing::EditTransformBlock& next) const;
  void TellProps(const EditObjectState& next, const NewMeasure& measure) const;
  void ShowPivot();
  void RPC_SetPivot(float x, float y, float z);
  void RPC_ClearPivot();

  mutable EditObjectState state_;
  double toldUntil_ = -1;  // until then the room may not have told yet what was changed here
  bool gone_ = false;
};
