#include "app/interface/panels/SpeechTail.h"

#include "engine/render/Camera.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

SpeechTail& SpeechTail::On(Node& plate, Color paper) {
  return plate.Add<SpeechTail>([&](SpeechTail& made) { made.tail_ = UI::PlateTail::On(plate, {}, paper); });
}

void SpeechTail::PointAt(const std::string& name) {
  head_ = Ref<Node>(*HeadOf && !name.empty() ? (*HeadOf)(name) : nullptr);
}

void SpeechTail::OnLateFrame() {
  const Camera* eye = head_ && head_->shown() ? Camera::Main() : nullptr;
  if (!eye) return tail_->Hide();
  const Vector2 screen = Screen::Size();
  const Vector3 seen = eye->ToScreen(head_->position());
  if (seen.z > 0 && Rect{0, 0, screen.x, screen.y}.Contains({seen.x, seen.y})) return tail_->PointAt(seen);
  const bool isAtRight = Dot(head_->position() - eye->node().position(), eye->node().rotation() * Right) > 0;
  const std::array<Vector3, 4> corners = node().Get<Box>()->Corners();
  tail_->PointAt({isAtRight ? 2 * screen.x : -screen.x, (corners[0].y + corners[2].y) / 2, 0});
}

}  // namespace Quelt::Creator
