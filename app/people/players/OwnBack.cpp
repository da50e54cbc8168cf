#include "app/people/players/OwnBack.h"

#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Rects.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"

std::optional<Rect> OwnBack::SeenBy(const Camera& eye) {
  constexpr float Width = 1.1f;  // of the head's height
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const Animator* body = me ? me->node().Get<Animator>() : nullptr;
  const Node* top = QueltHumanoid::HeadTop(body);
  if (!top || OwnBodyFade::Fades(me->node())) return std::nullopt;
  const auto seen = [&](HumanBone bone) { return eye.ToScreen(body->Bone(bone)->position()); };
  const Vector3 above = eye.ToScreen(top->position()), neck = seen(HumanBone::Head), hips = seen(HumanBone::Hips);
  if (above.z <= 0 || hips.z <= 0) return std::nullopt;
  const float width = Width * (above.y - neck.y);
  return ShareOf({above.x - width / 2, hips.y, width, above.y - hips.y}, eye.Area());
}
