/*
 * Keeps a plate's tail on the head of a named speaker. PointAt() looks the head up once; each late
 * frame then projects it to the screen and points or hides the tail. Whether the line really leads
 * there is asked only now and then, and `leads_` holds the answer in between.
 */
#include "app/interface/panels/SpeechTail.h"

#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

SpeechTail& SpeechTail::On(Node& plate, Color paper) {
  return plate.Add<SpeechTail>([&](SpeechTail& made) { made.tail_ = UI::PlateTail::On(plate, {}, paper); });
}

void SpeechTail::PointAt(const std::string& name) {
  head_ = Ref<Node>(*HeadOf && !name.empty() ? (*HeadOf)(name) : nullptr);
  nextLook_ = 0;
}

bool SpeechTail::LeadsToThem(Vector3 seen) const {
  const Vector3 there = node().world().Inverse().Point(seen);
  const auto tail = UI::PlateTail::Find({}, node().Get<Box>()->rect(), Vector2{there.x, there.y});
  if (!tail || !*LeadsTo) return false;
  const auto inPixels = [&](Vector2 place) {
    const Vector3 pixel = node().world().Point(Vector3{place.x, place.y, 0});
    return Vector2{pixel.x, pixel.y};
  };
  return (*LeadsTo)(*head_, inPixels(tail->foot), inPixels(tail->tip));
}

// Whoever walks past doesn't make it flicker.
void SpeechTail::OnLateFrame() {
  constexpr double Every = 0.2, StaysAway = 1;  // seconds
  const Camera* eye = head_ && head_->shown() ? Camera::Main() : nullptr;
  const Vector3 seen = eye ? eye->ToScreen(head_->position()) : Vector3{};
  if (seen.z <= 0) return tail_->Hide();
  // A tail that was just lost waits a whole second for the next look, otherwise it is 0.2 s.
  // PointAt() zeroes `nextLook_`, so a new speaker doesn't have to wait.
  if (const double now = Clock::RealTime(); now >= nextLook_) {
    const bool led = std::exchange(leads_, LeadsToThem(seen));
    nextLook_ = now + (led && !leads_ ? StaysAway : Every);
  }
  if (leads_) return tail_->PointAt(seen);
  tail_->Hide();
}

}  // namespace Quelt::Creator
