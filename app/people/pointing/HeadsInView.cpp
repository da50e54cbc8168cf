/*
 * Finds heads in the picture of a camera and keeps their areas for one frame. Now does the work
 * when first asked: it gathers the heads of characters and other players, turns them into areas,
 * and puts one's own back after them if it is seen. OfOthers and OwnBack go through Now and split
 * its list by the count of others. Asking with another camera in the same frame fills the same
 * list anew, so a span or reference from before must not be kept.
 */
#include "app/people/pointing/HeadsInView.h"

#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/OwnBack.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/LabelSpot.h"
#include "app/people/pointing/QueltSight.h"
#include "base/Rects.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {

struct Seen {
  int64_t frame = -1;
  const Camera* eye = nullptr;
  std::vector<Rect> areas;  // of the others, then of one's own back
  size_t others = 0;
};
PerRun<Seen> seen;

constexpr float Half = 0.16f;  // metres: of a head

void FindOthers(const Camera& eye, std::vector<Rect>& found) {
  constexpr float Farthest = 10;  // metres
  std::vector<Vector3> heads;
  HeadsInView::AddCharacters(heads);
  for (const Ref<PlayerNetworkSetup>& one : *PlayerNetworkSetup::Live) {
    const bool isOther = one && !(one == PlayerNetworkSetup::Instance.Get());
    const std::optional<Vector3> head = isOther ? HeadsInView::MiddleOf(one->node().Get<Animator>()) : std::nullopt;
    if (head) heads.push_back(*head);
  }
  for (const Vector3& head : heads) {
    if (const std::optional<Rect> area = HeadsInView::AreaOf(head, eye, Farthest)) found.push_back(*area);
  }
}

}  // namespace

std::optional<Vector3> HeadsInView::MiddleOf(const Animator* body) {
  const Node* top = body && body->node().shown() ? QueltHumanoid::HeadTop(body) : nullptr;
  return top ? std::optional(top->position() - Up * Half) : std::nullopt;
}

void HeadsInView::AddCharacters(std::vector<Vector3>& heads) {
  constexpr float Standing = 1.58f;  // metres above their feet
  const size_t before = heads.size();
  (*LabelSpot::People)(heads);
  // Listeners append feet to the list. What the caller had in it before is already a head and must
  // not be raised.
  for (Vector3& feet : std::span(heads).subspan(before)) feet = feet + Up * Standing;
}

std::optional<Rect> HeadsInView::AreaOf(Vector3 head, const Camera& eye, float farthest) {
  constexpr float Nearest = 0.4f;  // metres
  const Vector3 seen = eye.ToScreen(head);
  if (seen.z < Nearest || seen.z > farthest) return std::nullopt;
  // Measured along the eye's own right, so it doesn't matter how the head is turned. With the
  // middle at x 500 and this point at 540, half is 40 and the square 80 pixels wide.
  const float half = eye.ToScreen(head + eye.node().rotation() * Right * Half).x - seen.x;
  return ShareOf({seen.x - half, seen.y - half, 2 * half, 2 * half}, eye.Area());
}

std::span<const Rect> HeadsInView::OfOthers(const Camera& eye) { return std::span(Now(eye)).first(seen->others); }

std::optional<Rect> HeadsInView::OwnBack(const Camera& eye) {
  // Now may change the count of others, so it has to run before that is read.
  const std::vector<Rect>& all = Now(eye);
  return all.size() > seen->others ? std::optional(all.back()) : std::nullopt;
}

const std::vector<Rect>& HeadsInView::Now(const Camera& eye) {
  if (seen->frame != Clock::Frame() || seen->eye != &eye) {
    seen->frame = Clock::Frame();
    seen->eye = &eye;
    seen->areas.clear();
    FindOthers(eye, seen->areas);
    seen->others = seen->areas.size();
    if (const std::optional<Rect> back = ::OwnBack::SeenBy(eye)) seen->areas.push_back(*back);
  }
  return seen->areas;
}

bool HeadsInView::SeesFace(const Camera& eye, Vector3 head) {
  constexpr float Before = 0.5f;  // metres: their own body hides nothing
  const Vector3 from = eye.node().position();
  // For a head 4 metres away the line ends after 3.5.
  return QueltSight::Line(from, head + (from - head).Unit() * Before, nullptr);
}
