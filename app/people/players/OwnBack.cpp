/*
 * Measures the player's own figure on the screen from the top of the head, the head bone, the hips
 * and the body's origin, and shapes rectangles from it. Both queries go through FigureIn and scale
 * their widths by the head's height in pixels, so they fit near and far alike. SeenBy gives
 * nothing while the body fades; PartsIn doesn't ask for that.
 */
#include "app/people/players/OwnBack.h"

#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/avatars/QueltHumanoid.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Rects.h"
#include "engine/animation/Animator.h"
#include "engine/render/Camera.h"

namespace {

// One's head, and how far down one's hips and feet are, in pixels.
struct Figure {
  float middle, top, neck, hips, feet;
  float head() const { return top - neck; }
};

std::optional<Figure> FigureIn(const Camera& eye) {
  PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const Animator* body = me ? me->node().Get<Animator>() : nullptr;
  const Node* top = QueltHumanoid::HeadTop(body);
  if (!top) return std::nullopt;
  const auto seen = [&](HumanBone bone) { return eye.ToScreen(body->Bone(bone)->position()); };
  const Vector3 above = eye.ToScreen(top->position()), hips = seen(HumanBone::Hips);
  // With the head's top or the hips behind the camera there is no figure. Feet behind it merely
  // count as the picture's lower edge.
  if (above.z <= 0 || hips.z <= 0) return std::nullopt;
  const Vector3 feet = eye.ToScreen(me->node().position());
  return Figure{above.x, above.y, seen(HumanBone::Head).y, hips.y, feet.z > 0 ? feet.y : eye.Area().y};
}

}  // namespace

std::optional<Rect> OwnBack::SeenBy(const Camera& eye) {
  constexpr float Width = 1.1f;  // of the head's height
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  const std::optional<Figure> own = me && !OwnBodyFade::Fades(me->node()) ? FigureIn(eye) : std::nullopt;
  if (!own) return std::nullopt;
  const float width = Width * own->head();
  return ShareOf({own->middle - width / 2, own->hips, width, own->top - own->hips}, eye.Area());
}

OwnBack::Parts OwnBack::PartsIn(const Camera& eye) {
  constexpr float Head = 1.1f, Arms = 1.4f, Legs = 1.1f, Hands = 0.35f;  // in heights of the head; the last: below hips
  const std::optional<Figure> own = FigureIn(eye);
  if (!own) return {};
  // With top 700, neck 600, hips 400 and feet 100, the head is 100 high and the hands are at 365.
  // The feet as lower limit keep the legs from a negative height.
  const float hands = std::max(own->hips - Hands * own->head(), own->feet);
  const auto part = [&](float width, float from, float to) {
    const float half = width * own->head() / 2;
    return Rect{own->middle - half, from, 2 * half, to - from};
  };
  return {part(Head, own->neck, own->top), part(Arms, hands, own->neck), part(Legs, own->feet, hands)};
}
