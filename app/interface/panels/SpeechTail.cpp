#include "app/interface/panels/SpeechTail.h"

#include "app/interface/panels/CreatorUI.h"
#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

// Its lower half lies within the plate, below the words.
SpeechTail& SpeechTail::On(Node& plate, Color paper) {
  constexpr float Side = 27;
  constexpr Vector3 Slender{0.8f, 1.3f, 1};
  Box& tail = Factory::Rect(plate, "Tail");
  CreatorUI::Loose(tail);
  tail.SetAnchors({0, 0}).SetSize({});
  tail.node().SetLocalScale(Slender);
  tail.node().SetIndex(0);
  tail.node().SetActive(false);
  Image& tip = Factory::Rect(tail, "Tip").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  tip.SetColor(paper);
  tip.box().SetSize({Side, Side});
  tip.node().SetLocalRotation(Quaternion::Around(Forward, 45));
  return plate.Add<SpeechTail>([&](SpeechTail& made) { made.tail_ = tail; });
}

void SpeechTail::PointAt(const std::string& name) {
  head_ = Ref<Node>(*HeadOf && !name.empty() ? (*HeadOf)(name) : nullptr);
}

std::optional<SpeechTail::Place> SpeechTail::Find() const {
  constexpr float Corner = 30, Steepest = 40;  // units, degrees
  const Camera* eye = head_ && head_->shown() ? Camera::Main() : nullptr;
  const Box& plate = *node().Get<Box>();
  const std::array<Vector3, 4> corners = plate.Corners();
  const float pixels = corners[2].x - corners[0].x;
  if (!eye || pixels <= 0) return std::nullopt;
  const Vector2 size = plate.size();
  const Vector3 seen = eye->ToScreen(head_->position());
  const Vector2 at = Vector2{seen.x - corners[0].x, seen.y - corners[0].y} * (size.x / pixels);
  const Vector2 screen = Screen::Size();
  const auto beside = [&](bool isAtRight) {
    return Place{{isAtRight ? size.x : 0, size.y / 2}, isAtRight ? -90.0f : 90.0f};
  };
  if (seen.z <= 0 || seen.x < 0 || seen.x > screen.x || seen.y > screen.y)
    return beside(Dot(head_->position() - eye->node().position(), eye->node().rotation() * Right) > 0);
  if (at.y <= size.y && (at.x < 0 || at.x > size.x)) return beside(at.x > 0);
  if (at.y <= size.y) return std::nullopt;  // it covers them
  const float foot = std::clamp(at.x, Corner, std::max(size.x - Corner, Corner));
  const float aside = std::atan2(foot - at.x, at.y - size.y) * ToDegrees;
  return Place{{foot, size.y}, std::clamp(aside, -Steepest, Steepest)};
}

void SpeechTail::OnLateFrame() {
  constexpr float Still = 0.5f;  // units: it doesn't tremble
  const std::optional<Place> place = Find();
  if (tail_->node().active() != place.has_value()) tail_->node().SetActive(place.has_value());
  if (!place || (place->foot - tail_->anchoredPosition()).Length() < Still) return;
  tail_->SetAnchoredPosition(place->foot);
  tail_->node().SetLocalRotation(Quaternion::Around(Forward, place->angle));
}

}  // namespace Quelt::Creator
