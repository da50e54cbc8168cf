/*
 * Keeps a visual joined to its canvas: turning on, turning off and a new parent all lead to
 * Rejoin, which leaves the old canvas before it joins the new one.
 */
#include "engine/interface/canvas/Visual.h"

bool Visual::Hit(Vector2 point) const { return box().rect().Contains(point); }

void Visual::OnEnable() {
  box();
  Rejoin();
}

void Visual::OnDisable() { Rejoin(); }

void Visual::OnParentChanged(Keep) { Rejoin(); }

void Visual::Rejoin() {
  Canvas* now = ActiveAndEnabled() ? Canvas::Of(node()) : nullptr;
  Canvas* before = canvas_->Get();
  if (now == before) return;
  if (before) before->Leave(*this);
  canvas_ = Ref<Canvas>(now);
  if (now) now->Join(*this);
}
