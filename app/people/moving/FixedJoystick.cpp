#include "app/people/moving/FixedJoystick.h"

#include "app/people/moving/QueltTouchFingers.h"

void FixedJoystick::OnPointerDown(PointerEvent& event) {
  isSelected = true;
  QueltTouchFingers::Claim(event);
  Follow(event);
}

void FixedJoystick::OnPointerUp(PointerEvent& event) {
  QueltTouchFingers::Release(event);
  LetGo();
}

void FixedJoystick::Follow(const PointerEvent& event) {
  Box& box = node().Need<Box>();
  auto point = box.PointAt(event.position, event.pressView());
  if (!isSelected || !point) return;
  Vector2 middle{box.rect().x + box.width() / 2, box.rect().y + box.height() / 2};
  float reach = std::max(box.width() / 2, 1.0f);
  Vector2 way = (*point - middle) / reach;
  if (float length = way.Length(); length > 1) way = way / length;
  Horizontal = way.x;
  Vertical = way.y;
  if (handle) handle->SetAnchoredPosition(way * reach);
}

void FixedJoystick::LetGo() {
  isSelected = false;
  Horizontal = Vertical = 0;
  if (handle) handle->SetAnchoredPosition({});
}
