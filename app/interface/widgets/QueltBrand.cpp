/*
 * Builds a row of the round sign and the name under the given parent, and hands the row back so
 * that its owner can place it elsewhere.
 */
#include "app/interface/widgets/QueltBrand.h"

#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

Box& QueltBrand::Build(Node& parent) {
  Box& brand = Factory::Rect(parent, "Brand");
  brand.SetAnchors({0, 1}).SetPivot({0, 1}).SetSize({160, 36}).SetAnchoredPosition({32, -36});
  Factory::Row(brand, 11, {}, Align::MiddleLeft);
  Node& sign = Factory::Rect(brand, "Sign");
  Factory::Size(sign, 36, 36);
  Factory::Outline(sign, "Ring", ColorRole::Accent, 18, 5);
  // A door: an arch on a step.
  for (auto [radius, height] : {std::pair{6.0f, 13.0f}, {1.0f, 7.0f}}) {
    Image& part = Factory::Panel(sign, "Door", ColorRole::TextPrimary, radius);
    part.pointerTarget = false;
    part.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0}).SetSize({12, height}).SetAnchoredPosition({0, -7});
  }
  Label& name = Factory::Text(brand, "Name", TextRole::Heading, "", "Quelt", Align::MiddleLeft);
  name.SetWrap(false);
  return brand;
}

}  // namespace Quelt::UI
