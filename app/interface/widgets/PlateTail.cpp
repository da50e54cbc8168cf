#include "app/interface/widgets/PlateTail.h"

#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

PlateTail& PlateTail::On(Node& plate, const Form& form, const Color& paper) {
  Box& box = QueltUIFactory::Rect(plate, "Tail");
  QueltUIFactory::Stretch(box);
  QueltUIFactory::Size(box).SetIgnored(true);
  box.node().SetIndex(0);
  box.node().SetActive(false);
  return box.node().Add<PlateTail>([&](PlateTail& made) {
    made.form_ = form;
    made.pointerTarget = false;
    made.SetColor(paper);
  });
}

std::optional<PlateTail::Shape> PlateTail::Find(const Form& form, const Rect& plate, Vector2 place) {
  constexpr float Steepest = 0.9f;  // the tip leans no further, in lengths of the tail
  constexpr float Flat = 0.4f;      // who is so little above a corner, for each unit beside it, is rather at the side
  const float margin = form.corner + form.foot / 2;
  const Vector2 low{plate.x + margin, plate.y + margin}, high{plate.right() - margin, plate.top() - margin};
  const Vector2 away{place.x - std::clamp(place.x, plate.x, plate.right()),
                     place.y - std::clamp(place.y, plate.y, plate.top())};
  const bool isBeside = away.x != 0 && low.y <= high.y && std::abs(away.y) <= Flat * std::abs(away.x);
  if (!isBeside && (away.y == 0 || low.x > high.x)) return std::nullopt;  // the plate covers them, or is too small
  const Vector2 along = isBeside ? Vector2{0, 1} : Vector2{1, 0};
  const Vector2 out = isBeside ? Vector2{std::copysign(1.0f, away.x), 0} : Vector2{0, std::copysign(1.0f, away.y)};
  const Vector2 foot = isBeside ? Vector2{place.x - away.x, std::clamp(place.y, low.y, high.y)}
                                : Vector2{std::clamp(place.x, low.x, high.x), place.y - away.y};
  const Vector2 way = place - foot;
  const float lean = std::clamp(Dot(way, along) / Dot(way, out), -Steepest, Steepest);
  if (form.longest > 0)
    return Shape{foot, foot + way * std::min(1.0f, form.longest / way.Length()), along * (form.foot / 2)};
  return Shape{foot, foot + (out + along * lean) * form.length, along * (form.foot / 2)};
}

void PlateTail::PointAt(Vector3 place) {
  const Vector3 here = node().parent()->world().Inverse().Point(place);
  const Rect plate = node().parent()->Get<Box>()->rect();
  const std::optional<Shape> found = Find(form_, plate, Vector2{here.x, here.y});
  node().SetActive(found.has_value());
  if (!found) return;
  const float still = form_.length / 40;  // it doesn't tremble with the view
  const Vector2 middle = plate.center();  // where its own box has its origin
  const Shape now{found->foot - middle, found->tip - middle, found->half};
  if (now.half == shape_.half && (now.foot - shape_.foot).Length() < still && (now.tip - shape_.tip).Length() < still)
    return;
  shape_ = now;
  Repaint();
}

// Its sides fade over a pixel, and its foot reaches so far into the plate that there is no seam.
void PlateTail::Paint(Brush& brush) {
  const Color paper = color(), clear = paper.WithAlpha(0);
  const float pixel = 1 / std::max(brush.density(), 0.01f);
  const Vector2 tip = shape_.tip, up = tip - shape_.foot;
  const Vector2 inwards = Vector2{shape_.half.y, shape_.half.x} * (pixel / std::max(shape_.half.Length(), 0.001f)),
                foot = shape_.foot - inwards * (Dot(up, inwards) < 0 ? -1.0f : 1.0f);
  brush.Triangle({foot - shape_.half, {}, paper}, {tip, {}, paper}, {foot + shape_.half, {}, paper});
  for (const Vector2 end : {foot - shape_.half, foot + shape_.half}) {
    const Vector2 side = tip - end;
    Vector2 soft = Vector2{-side.y, side.x} * (pixel / std::max(side.Length(), 0.001f));
    if (Dot(soft, end - foot) < 0) soft = -soft;
    brush.Triangle({end, {}, paper}, {tip, {}, paper}, {tip + soft, {}, clear});
    brush.Triangle({end, {}, paper}, {tip + soft, {}, clear}, {end + soft, {}, clear});
  }
}

}  // namespace Quelt::UI
