#pragma once
#include "app/making/editing/marks/EditPointerClaims.h"
#include "app/space/physics/QueltHull.h"

class RuntimeMadeObject;

namespace Quelt::Creator {

// Round handles on the sides of a shape that people bump into: pulled, they make it larger or smaller. They stand on
// the one thing that is selected, while its shape is shown.
class HullHandles final : public Component, public Quelt::Editing::IEditPointerClaim {
 public:
  static constexpr float Least = 0.02f, LeastRadius = 0.01f;  // metres
  static void Ensure();

  bool TryPress(Vector2 point, const Camera& view) override;
  void Drag(Vector2 point, const Camera& view) override;
  void Release(bool completed) override;

  struct Shape {
    Vector3 centre, size;  // in the thing's own measure
  };
  struct Handle {
    Vector3 spot, out;  // in the world
    int axis = 0;
    float side = 1;
  };
  static std::vector<Handle> HandlesOf(const Node& thing, std::string_view kind, const Shape& shape);
  // Pulled outwards by that many metres; `both`: the opposite side as well.
  static Shape Resized(Vector3 scale, std::string_view kind, const Handle& handle, Shape shape, float metres,
                       bool both);

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;

 private:
  QueltHull* Target() const;
  const Handle* Nearest(Vector2 point, const Camera& view) const;
  void Cancel();
  void Draw(const Camera& view) const;

  std::vector<Handle> handles_;
  std::optional<Handle> held_;
  Ref<QueltHull> hull_;  // whose handle it is
  Shape before_, now_;
  float pressedAt_ = 0;
  int hovered_ = -1;
};

}  // namespace Quelt::Creator
