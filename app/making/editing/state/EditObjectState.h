#pragma once
#include <string>

#include "base/Math.h"

// How a placed thing is, beside where it is: what a creator changes, what undo brings back, and what is copied along.
// Values are compared with a little tolerance.
namespace Quelt::Editing {

enum class EditStateBlocks : uint32_t {
  None = 0,
  Identity = 1,
  Transform = 2,
  Physics = 4,
  Interaction = 8,
  Appearance = 16,
  Group = 32,
  All = 63
};
constexpr EditStateBlocks operator|(EditStateBlocks a, EditStateBlocks b) { return EditStateBlocks(int(a) | int(b)); }
constexpr EditStateBlocks operator&(EditStateBlocks a, EditStateBlocks b) { return EditStateBlocks(int(a) & int(b)); }
constexpr EditStateBlocks operator~(EditStateBlocks a) { return EditStateBlocks(int(EditStateBlocks::All) & ~int(a)); }

enum class EditFrozenAxes : uint8_t { None = 0, X = 1, Y = 2, Z = 4, All = 7 };

struct EditIdentityBlock {
  std::string Name;
  bool IsLocked = false;  // nobody moves it
  EditFrozenAxes LockedAxes = EditFrozenAxes::None;
  bool operator==(const EditIdentityBlock&) const = default;
};

// Fields with limits are set by the `With` of their name.
struct EditTransformBlock {
  Vector3 Pivot;          // in the thing's own box: 0 is its middle, -0.5 and 0.5 are its sides
  bool HasPivot = false;  // else it turns about the point that its model has for that
  EditTransformBlock WithPivot(Vector3 pivot) const;
  bool operator==(const EditTransformBlock& other) const;
};

struct EditPhysicsBlock {
  bool UsesGravity = true, IsKinematic = true, IsTrigger = true, IsMeshCollider = false;
  EditFrozenAxes FrozenPosition = EditFrozenAxes::None, FrozenRotation = EditFrozenAxes::None;
  float Mass = 1;  // kilograms
  EditPhysicsBlock WithMass(float mass) const;
  bool operator==(const EditPhysicsBlock& other) const;
};

struct EditInteractionBlock {
  static constexpr float DefaultDistanceMetres = 3;
  bool IsGrabbable = true, IsDistanceGrabbable = true;
  float DistanceMetres = DefaultDistanceMetres;  // from which it can be taken
  EditInteractionBlock WithDistance(float metres) const;
  bool operator==(const EditInteractionBlock& other) const;
};

struct EditAppearanceBlock {
  bool HasTint = false;
  Color Tint{1, 1, 1, 1};  // only means something together with HasTint
  bool IsVisible = true;
  EditAppearanceBlock WithTint(const Color& tint) const { return {true, tint, IsVisible}; }
  EditAppearanceBlock WithoutTint() const { return {false, {1, 1, 1, 1}, IsVisible}; }
  bool operator==(const EditAppearanceBlock& other) const;
};

struct EditObjectState {
  EditIdentityBlock Identity;
  EditTransformBlock Transform;
  EditPhysicsBlock Physics;
  EditInteractionBlock Interaction;
  EditAppearanceBlock Appearance;
  std::string GroupId;  // empty: it stands alone
  bool operator==(const EditObjectState&) const = default;
  bool IsDefault() const { return *this == EditObjectState(); }
};

// Which parts of a state a change concerns, when several things are changed at once.
namespace MultiEditPolicy {
EditStateBlocks Changed(const EditObjectState& from, const EditObjectState& to);
EditObjectState Apply(EditObjectState target, const EditObjectState& source, EditStateBlocks blocks);
constexpr bool Has(EditStateBlocks blocks, EditStateBlocks one) { return (blocks & one) != EditStateBlocks::None; }
// The parts of a change that the other selected things get, too.
constexpr EditStateBlocks Fannable(EditStateBlocks changed, bool includeName) {
  return includeName ? changed : changed & ~EditStateBlocks::Identity;
}
}  // namespace MultiEditPolicy

}  // namespace Quelt::Editing
