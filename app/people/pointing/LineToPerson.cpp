/*
 * Decides in pixels whether a line meets somebody's body before it passes over anybody else's.
 * Leads first needs the face to be in the picture with no wall before it, then finds the person to
 * whom the head belongs among the people around. Bodies are upright boxes, worked out from where
 * the feet stand each time.
 */
#include "app/people/pointing/LineToPerson.h"

#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/PeopleBefore.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Rects.h"

namespace {

// From head to feet, in pixels, with their arms; nothing if they are behind the eye.
std::optional<Rect> BodyOf(const Node& person, const Camera& eye) {
  constexpr float Tall = 1.75f, Half = 0.32f, Nearest = 0.2f;  // metres
  const Vector3 feet = person.position(), top = eye.ToScreen(feet + Up * Tall), bottom = eye.ToScreen(feet);
  if (top.z < Nearest) return std::nullopt;
  // With the head at x 400, the feet at 420 and a half of 40, the box reaches from 360 to 460.
  const float half = eye.ToScreen(feet + Up * Tall + eye.node().rotation() * Right * Half).x - top.x;
  const float low = bottom.z < Nearest ? eye.Area().y : bottom.y;  // who is right before the eye stands below it
  const float left = std::min(top.x, bottom.z < Nearest ? top.x : bottom.x) - half;
  return Rect{left, low, std::abs(top.x - bottom.x) + 2 * half, top.y - low};
}

}  // namespace

bool LineToPerson::SeesFace(const Camera& eye, Vector3 head) {
  constexpr float Before = 0.5f;  // metres: their own body hides nothing
  const Vector3 from = eye.node().position();
  return QueltSight::Line(from, head + (from - head).Unit() * Before, nullptr);
}

bool LineToPerson::Leads(const Node& head, Vector2 from, Vector2 through) {
  const Camera* eye = QueltViewer::Camera();
  if (!eye) return false;
  const Vector3 face = eye->ToScreen(head.position());
  if (face.z <= 0 || !eye->Area().Contains({face.x, face.y}) || !SeesFace(*eye, head.position())) return false;
  const auto isTheirs = [&](const Node& person) { return head.IsBelow(person); };
  const std::vector<Node*>& others = PeopleBefore::All();
  const auto speaker = std::ranges::find_if(others, [&](const Node* one) { return isTheirs(*one); });
  // Also empty if the head belongs to none of these people; then the line leads to nobody.
  const std::optional<Rect> body = speaker != others.end() ? BodyOf(**speaker, *eye) : std::nullopt;
  // As far as their face, unless the line leads past them.
  const Vector2 way = through - from;
  // The line keeps its direction but gets the length from its start to the face. From (0, 0)
  // through (30, 40), with the face at (60, 80), the factor is 100 / 50 = 2. The lower limit
  // avoids dividing by 0 when both points are the same.
  const Vector2 end = from + way * (Vector2{face.x - from.x, face.y - from.y}.Length() / std::max(way.Length(), 0.01f));
  if (!body || !RunsThrough(*body, from, end)) return false;
  const auto isInTheWay = [&](const Node& person) {
    const std::optional<Rect> seen = BodyOf(person, *eye);
    return seen && RunsThrough(*seen, from, end);
  };
  const PlayerNetworkSetup* me = PlayerNetworkSetup::Instance.Get();
  // One's own body counts like that of others, unless it fades from view.
  if (me && !OwnBodyFade::Fades(me->node()) && isInTheWay(me->node())) return false;
  return std::ranges::none_of(others, [&](const Node* one) { return !isTheirs(*one) && isInTheWay(*one); });
}
