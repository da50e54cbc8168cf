/*
 * Gives small draggable parts a reach in millimetres around their middle, and sizes that depend on
 * the device. Hit first tries the part's own shape, then the reach, and at last gives way to a
 * nearer part on the same canvas.
 */
#include "app/interface/screen/FingerReach.h"

#include <algorithm>

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"

namespace Quelt::UI {

void FingerReach::ShowHeld(Node& dot, bool held) {
  if (DeviceManager::IsMobile()) dot.SetLocalScale(One * (held ? Held : 1));
}

float FingerReach::Dot() { return QueltPhoneSize::IsPhone() ? 32 : QueltPhoneSize::IsTablet() ? 28 : 18; }

float FingerReach::BesideCard() {
  constexpr float Free = 11;  // from the edge to the words
  // With a dot of 32 this is 16 - 11 = 5, with 28 it is 3, and with 18 it would be -2 and becomes
  // 0.
  return std::max(Dot() / 2 - Free, 0.0f);
}

float FingerReach::End(float usual) { return QueltPhoneSize::IsPhone() ? 40 : QueltPhoneSize::IsTablet() ? 24 : usual; }

float FingerReach::DistanceTo(Vector3 place) const {
  const Vector2 middle = box().rect().center();
  return (node().world().Point({middle.x, middle.y, 0}) - place).Length();
}

bool FingerReach::Hit(Vector2 point) const {
  if (Visual::Hit(point)) return true;
  Canvas& canvas = *this->canvas();
  const float drawn = node().world().Direction(Right).Length() / canvas.Root().node().world().Direction(Right).Length();
  // Reach is in the part's own units, as the point is: drawn at half size, it takes twice as many
  // units to cover the same millimetres. The lower bound keeps a part scaled to nothing from
  // dividing by zero.
  const float reach = QueltFingerSize::Millimetres(node(), around) / std::max(drawn, 0.01f);
  const Vector2 away = point - box().rect().center();
  if (std::abs(away.x) > reach || std::abs(away.y) > reach) return false;
  const Vector3 place = node().world().Point({point.x, point.y, 0});
  const float own = DistanceTo(place);
  // Distances are compared in the world, since the parts may be scaled differently. At equal
  // distance neither gives way.
  return std::ranges::none_of(canvas.Parts(), [&](const Canvas::Part& part) {
    const auto* other = part.visual ? As<FingerReach>(*part.visual) : nullptr;
    return other && other != this && other->pointerTarget && other->DistanceTo(place) < own;
  });
}

}  // namespace Quelt::UI
