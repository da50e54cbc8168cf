#include "app/people/pointing/HeadsInView.h"

#include <optional>

#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/LabelSpot.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"

namespace {

struct Seen {
  int64_t frame = -1;
  const Camera* eye = nullptr;
  std::vector<Rect> areas;
};
PerRun<Seen> seen;

// What one sees of one's own head and back, as a share of the picture: a prompt on it seems to belong to oneself.
std::optional<Rect> OwnBack(const Camera& eye) {
  constexpr float Width = 1.1f;  // of the head's height
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const Animator* body = me ? me->node().Get<Animator>() : nullptr;
  const Node* top = QueltHumanoid::HeadTop(body);
  if (!top || OwnBodyFade::Fades(me->node())) return std::nullopt;
  const Rect screen = eye.Area();
  const auto seen = [&](HumanBone bone) { return eye.ToScreen(body->Bone(bone)->position()); };
  const Vector3 above = eye.ToScreen(top->position()), neck = seen(HumanBone::Head), hips = seen(HumanBone::Hips);
  if (above.z <= 0 || hips.z <= 0) return std::nullopt;
  const float width = Width * (above.y - neck.y);
  return Rect{(above.x - width / 2 - screen.x) / screen.width, (hips.y - screen.y) / screen.height,
              width / screen.width, (above.y - hips.y) / screen.height};
}

void Find(const Camera& eye, std::vector<Rect>& found) {
  constexpr float Half = 0.16f, Standing = 1.58f, Nearest = 0.4f, Farthest = 6;  // metres
  std::vector<Vector3> heads;
  LabelSpot::People.Get()(heads);
  for (Vector3& feet : heads) feet = feet + Up * Standing;
  for (const Ref<PlayerNetworkSetup>& one : *PlayerNetworkSetup::Live) {
    const bool isOther = one && !(one == PlayerNetworkSetup::Instance.Get());
    const Animator* body = isOther ? one->node().Get<Animator>() : nullptr;
    const Node* top = body && body->node().shown() ? QueltHumanoid::HeadTop(body) : nullptr;
    if (top) heads.push_back(top->position() - Up * Half);
  }
  if (const std::optional<Rect> back = OwnBack(eye)) found.push_back(*back);
  const Rect screen = eye.Area();
  for (const Vector3& head : heads) {
    const Vector3 seen = eye.ToScreen(head);
    if (seen.z < Nearest || seen.z > Farthest) continue;
    const float half = eye.ToScreen(head + eye.node().rotation() * Right * Half).x - seen.x;
    found.push_back({(seen.x - half - screen.x) / screen.width, (seen.y - half - screen.y) / screen.height,
                     2 * half / screen.width, 2 * half / screen.height});
  }
}

}  // namespace

const std::vector<Rect>& HeadsInView::Now(const Camera& eye) {
  if (seen->frame != Clock::Frame() || seen->eye != &eye) {
    seen->frame = Clock::Frame();
    seen->eye = &eye;
    seen->areas.clear();
    Find(eye, seen->areas);
  }
  return seen->areas;
}
