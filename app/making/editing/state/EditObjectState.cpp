/*
 * Holds the limits and comparisons of an object's state, and the means to carry changes from one
 * object to others. The With methods return a changed copy whose value is within its limits.
 * MultiEditPolicy::Changed finds the blocks that differ by means of the comparisons here, and
 * Apply copies such blocks onto another state.
 */
#include "app/making/editing/state/EditObjectState.h"

namespace Quelt::Editing {

namespace {

// Compared with squared lengths, so it stands for a distance of about 0.00001.
constexpr float Tolerance = 9.9999994e-11f;  // squared

// NaN is caught first, because std::clamp would hand it back unchanged.
float Limited(float value, float least, float most, float otherwise) {
  return std::isnan(value) ? otherwise : std::clamp(value, least, most);
}

// The tolerance grows with the values: 1000 and 1000.0005 are alike, 1 and 1.00001 are not. The
// tiny floor makes two zeros alike, since 0 < 0 would be false.
bool Alike(float a, float b) { return std::abs(a - b) < std::max(1e-6f * std::max(std::abs(a), std::abs(b)), 1e-37f); }

}  // namespace

// Also sets HasPivot, so a pivot of zero chosen here still differs from having none.
EditTransformBlock EditTransformBlock::WithPivot(Vector3 pivot) const {
  const auto limited = [](float value) { return Limited(value, -0.5f, 0.5f, 0); };
  return {{limited(pivot.x), limited(pivot.y), limited(pivot.z)}, true};
}

bool EditTransformBlock::operator==(const EditTransformBlock& other) const {
  return HasPivot == other.HasPivot && (Pivot - other.Pivot).LengthSquared() < Tolerance;
}

EditPhysicsBlock EditPhysicsBlock::WithMass(float mass) const {
  EditPhysicsBlock changed = *this;
  changed.Mass = Limited(mass, 0.001f, 100000, 1);
  return changed;
}

bool EditPhysicsBlock::operator==(const EditPhysicsBlock& other) const {
  return UsesGravity == other.UsesGravity && IsKinematic == other.IsKinematic && IsTrigger == other.IsTrigger &&
         IsMeshCollider == other.IsMeshCollider && FrozenPosition == other.FrozenPosition &&
         FrozenRotation == other.FrozenRotation && Alike(Mass, other.Mass);
}

EditInteractionBlock EditInteractionBlock::WithDistance(float metres) const {
  EditInteractionBlock changed = *this;
  changed.DistanceMetres = Limited(metres, 0, 100, DefaultDistanceMetres);
  return changed;
}

bool EditInteractionBlock::operator==(const EditInteractionBlock& other) const {
  return IsGrabbable == other.IsGrabbable && IsDistanceGrabbable == other.IsDistanceGrabbable &&
         Alike(DistanceMetres, other.DistanceMetres);
}

bool EditAppearanceBlock::operator==(const EditAppearanceBlock& other) const {
  if (HasTint != other.HasTint || IsVisible != other.IsVisible) return false;
  const float r = Tint.r - other.Tint.r, g = Tint.g - other.Tint.g, b = Tint.b - other.Tint.b,
              a = Tint.a - other.Tint.a;
  // Without a tint on both sides the colours mean nothing and are not compared.
  return !HasTint || r * r + g * g + b * b + a * a < Tolerance;
}

// One differing field marks its whole block: a new mass alone gives Physics.
EditStateBlocks MultiEditPolicy::Changed(const EditObjectState& from, const EditObjectState& to) {
  using enum EditStateBlocks;
  return (from.Identity == to.Identity ? None : Identity) | (from.Transform == to.Transform ? None : Transform) |
         (from.Physics == to.Physics ? None : Physics) | (from.Interaction == to.Interaction ? None : Interaction) |
         (from.Appearance == to.Appearance ? None : Appearance) | (from.GroupId == to.GroupId ? None : Group);
}

// Blocks are copied whole. If only the mass was changed, the target also takes gravity, colliders
// and frozen axes from the source.
EditObjectState MultiEditPolicy::Apply(EditObjectState target, const EditObjectState& source, EditStateBlocks blocks) {
  using enum EditStateBlocks;
  if (Has(blocks, Identity)) target.Identity = source.Identity;
  if (Has(blocks, Transform)) target.Transform = source.Transform;
  if (Has(blocks, Physics)) target.Physics = source.Physics;
  if (Has(blocks, Interaction)) target.Interaction = source.Interaction;
  if (Has(blocks, Appearance)) target.Appearance = source.Appearance;
  if (Has(blocks, Group)) target.GroupId = source.GroupId;
  return target;
}

}  // namespace Quelt::Editing
