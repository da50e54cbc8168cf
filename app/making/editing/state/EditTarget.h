#pragma once
#include "app/making/editing/state/EditObjectState.h"
#include "app/network/poses/EditPose.h"
#include "base/Event.h"

namespace Quelt::Editing {

// A placed thing as editing sees it: the component on its root. Keep it as a `Ref`: it may be deleted by anybody.
class IEditTarget : public Component {
 public:
  virtual std::string Id() const = 0;
  virtual bool IsAlive() const { return !Ended(); }      // false as soon as it is being deleted
  virtual bool IsEditable() const { return true; }       // by this user, now
  virtual bool IsSurroundings() const { return false; }  // all else stands in it
  virtual std::optional<Bounds> RestBounds() const = 0;  // its box in its own measure; none before that is known

  virtual const EditObjectState& State() const = 0;
  virtual void ApplyState(const EditObjectState& state) = 0;  // the state is then equal to this one

  virtual bool IsNetworked() const = 0;
  virtual bool HasAuthority() const = 0;  // this device may write it
  virtual void RequestAuthority() = 0;    // the answer comes as AuthorityChanged
  virtual void MoveTo(const EditPose& pose) = 0;
  // The same while play has it elsewhere: it belongs `home`.
  virtual void MoveInPlay(const EditPose& pose, const EditPose&) { MoveTo(pose); }

  Event<> AuthorityChanged;  // won, lost or refused
  Event<> Despawned;

  EditPose Pose() const { return EditPose::Of(node()); }
  bool CanWrite() const { return !IsNetworked() || HasAuthority(); }
  void Claim();  // asks for it where that is needed

  static bool Lives(const Ref<IEditTarget>& target) { return target && target->IsAlive(); }
};

// The widest limits of places and sizes. What is no number becomes harmless.
namespace QueltSceneLimits {
inline constexpr float CoordinateLimit = 100000, MinScale = 0, MaxScale = 10000;
inline constexpr const char* SaveFormat = "0.####";
}  // namespace QueltSceneLimits

namespace EditTransformBounds {
inline float Clamp(float value, float least, float most, float otherwise) {
  return std::isnan(value) ? otherwise : std::clamp(value, least, most);
}
inline float ClampScale(float value) { return Clamp(value, QueltSceneLimits::MinScale, QueltSceneLimits::MaxScale, 1); }
inline float ClampCoordinate(float value) {
  return Clamp(value, -QueltSceneLimits::CoordinateLimit, QueltSceneLimits::CoordinateLimit, 0);
}
inline Vector3 ClampScale(Vector3 scale) { return {ClampScale(scale.x), ClampScale(scale.y), ClampScale(scale.z)}; }
inline Vector3 ClampPosition(Vector3 at) {
  return {ClampCoordinate(at.x), ClampCoordinate(at.y), ClampCoordinate(at.z)};
}
}  // namespace EditTransformBounds

}  // namespace Quelt::Editing
