#pragma once
#include <functional>

#include "base/Math.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// On the mark of a place, for makers: close to the eye it makes way for what stands there. Its name is read from
// farther away.
class FadesNear final : public Component {
 public:
  static constexpr float Gone = 2.5f, Whole = 5;  // metres from the eye
  static float Solid(float away) { return Clamp01((away - Gone) / (Whole - Gone)); }

  std::function<float(Vector3 eye)> away;  // metres; none: to where it stands
  void OnLateFrame() override;

 private:
  float solid_ = 1;
};

}  // namespace Quelt::Creator
