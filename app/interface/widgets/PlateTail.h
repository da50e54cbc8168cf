#pragma once
#include <optional>

#include "engine/interface/graphics/Graphic.h"

namespace Quelt::UI {

// The tail of a plate: it shows whom or what the plate speaks of, and looks like a part of it. Its whole foot stands on
// the straight part of an edge; only the tip leans. Where it can't be whole, there is none.
//
//   PlateTail& tail = PlateTail::On(plate, {.foot = 24, .length = 20, .corner = 16}, paper);
//   tail.PointAt(head.position());  // in each frame
class PlateTail final : public Graphic {
 public:
  // In units of the plate.
  struct Form {
    float foot = 24, length = 20;
    float corner = 16;  // the radius of those of the plate
    float longest = 0;  // above 0: it ends at what it points at, up to this length, and points there from farther away
  };
  struct Shape {
    Vector2 foot, tip;
    Vector2 half;  // from the middle of the foot to its end
  };
  static PlateTail& On(Node& plate, const Form& form, const Color& paper);

  void PointAt(Vector3 place);  // in pixels, if the plate lies on the screen
  void Hide() { node().SetActive(false); }
  const Shape& shape() const { return shape_; }  // from the middle of the plate
  static std::optional<Shape> Find(const Form& form, const Rect& plate, Vector2 place);

 protected:
  void Paint(Brush& brush) override;

 private:
  Form form_;
  Shape shape_;
};

}  // namespace Quelt::UI
