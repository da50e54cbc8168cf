/*
 * Compares the selected node with the last one seen in each late frame; when it has changed, the
 * old ring is destroyed and a control that is no text field gets a new one.
 */
#include "app/interface/widgets/QueltFocusRing.h"

#include "app/interface/kit/QueltUIFactory.h"
#include "engine/interface/EventSystem.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Scene.h"

namespace Quelt::UI {

void QueltFocusRing::Install() { Scenes::Kept().Add("QueltFocusRing").Add<QueltFocusRing>(); }

Image& QueltFocusRing::Draw(Node& control) {
  QueltTheme* theme = QueltThemes::Current();
  // The corners grow by as much as the ring stands out: without a theme, 10 + 2 * 2 = 14.
  float width = theme ? theme->metrics.focusRingWidth : 2, radius = (theme ? theme->metrics.radiusMedium : 10) + 2 * width;
  Image& ring = QueltUIFactory::Outline(control, "Focus", ColorRole::FocusRing, radius, static_cast<int>(width));
  QueltUIFactory::Stretch(ring.box(), -2 * width);
  // A control that lays out its children must not make room for the ring.
  QueltUIFactory::Size(ring).SetIgnored(true);
  return ring;
}

void QueltFocusRing::OnLateFrame() {
  Node* selected = EventSystem::Selected();
  if (selected == shown_.Get()) return;
  if (ring_) Destroy(*ring_);
  ring_ = nullptr;
  shown_ = Ref<Node>(selected);
  if (selected && selected->Get<Control>() && !selected->Get<TextField>()) ring_ = Ref<Node>(Draw(*selected));
}

}  // namespace Quelt::UI
