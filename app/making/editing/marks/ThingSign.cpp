/*
 * Rescales a sign each late frame, so that it covers about 54 pixels from near and never grows
 * beyond its made size.
 */
#include "app/making/editing/marks/ThingSign.h"

#include "app/making/editing/handles/EditGizmoView.h"

namespace Quelt::Editing {

void ThingSign::OnLateFrame() {
  constexpr float Pixels = 54;  // on a screen 1080 pixels high
  const Camera* view = Camera::Main();
  const Node* thing = node().parent();
  if (!view || !thing) return;
  const float share = std::min(EditGizmoView::MetresFor(*view, node().position(), Pixels) / width, 1.0f);
  const Vector3 scale = thing->worldScale();
  // Divides by the thing's own scale to cancel it: a share of 0.5 under a scale of 2 gives 0.25.
  // The floor avoids dividing by zero.
  const auto back = [share](float by) { return share / std::max(std::abs(by), 1e-3f); };
  const Vector3 size{back(scale.x), back(scale.y), back(scale.z)}, now = node().localScale();
  if ((size - now).LengthSquared() > 1e-6f * now.LengthSquared()) node().SetLocalScale(size);
}

}  // namespace Quelt::Editing
