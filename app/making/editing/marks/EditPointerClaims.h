#pragma once
#include "engine/render/Camera.h"

namespace Quelt::Editing {

// A tool with handles of its own in the world: it may take a press before things are moved or selected.
class IEditPointerClaim {
 public:
  virtual bool TryPress(Vector2 point, const Camera& view) = 0;  // true takes it
  virtual void Drag(Vector2 point, const Camera& view) = 0;      // each frame while it is held
  virtual void Release(bool completed) = 0;                      // false when it was cancelled

 protected:
  ~IEditPointerClaim() = default;
};

// The tools that are asked, in the order in which they came. Whoever adds itself removes itself before it ends.
class EditPointerClaims {
 public:
  static void Add(IEditPointerClaim* claim);
  static void Remove(IEditPointerClaim* claim);
  static bool Has(const IEditPointerClaim* claim);
  static IEditPointerClaim* Press(Vector2 point, const Camera& view);
};

}  // namespace Quelt::Editing
