/*
 * Decides whether the user can see a thing. Visible asks for its presence, then casts rays from
 * the eye or else from the player's head, and for drawn things leaves the last word to
 * QueltSightGpu. Noticed also wants the thing in the picture, or close by just below it. All rays
 * end in IsFree, which takes the rule for what may be passed as a function.
 */
#include "app/people/pointing/QueltSight.h"

#include "app/interface/kit/QueltParts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/moving/InTheWay.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "engine/physics/Physics.h"

using Quelt::UI::QueltParts;

namespace {
constexpr float HeadHeight = 1.6f;  // metres
}

bool QueltSight::Visible(Node* target, const Bounds& area, const Node* ignore) {
  Node* eye = QueltViewer::Eye();
  // Presence comes first, so a thing that isn't here fails even without an eye. After that, a
  // missing target or eye counts as visible.
  if (target && Presence::Of(*target) != Presence::Here) return false;
  if (!target || !eye) return true;
  if (!Clear(eye->position(), target, area, ignore)) {
    // In the third person the camera may look from behind a wall at somebody who stands before it.
    PlayerNetworkSetup* player = DeviceManager::IsHeadset() ? nullptr : PlayerNetworkSetup::Instance.Get();
    // A headset gets no second try: there only the eye's own view counts.
    if (!player || !Clear(player->node().position() + Up * HeadHeight, target, area, ignore)) return false;
  }
  // A sound shows nowhere: the way to it counts alone.
  bool drawn = std::ranges::any_of(QueltParts::Renderers(target),
                                   [](const Renderer* part) { return part->ActiveAndEnabled() && part->mesh(); });
  return !drawn || QueltSightGpu::Seen(target, area, ignore);
}

bool QueltSight::Noticed(Node* target, const Bounds& area, const Node* ignore) {
  return (IsInPicture(area) && Visible(target, area, ignore)) || LiesBelowPicture(target, area, ignore);
}

// The middle must lie in front of the camera and inside the picture, or the visible part must
// exceed a fifth of it both ways: over 200 by 100 pixels of 1000 by 500. A headset, or no camera,
// always passes.
bool QueltSight::IsInPicture(const Bounds& area) {
  constexpr float Large = 0.2f;  // of the picture: one may stand right before such a thing, and see no middle
  const Camera* camera = DeviceManager::IsHeadset() ? nullptr : QueltViewer::Camera();
  if (!camera) return true;
  const Rect picture = camera->Area(), seen = OnScreen(*camera, area);
  const Vector3 middle = camera->ToScreen(area.center());
  return (middle.z > 0 && picture.Contains(Vector2{middle.x, middle.y})) ||
         (seen.width > Large * picture.width && seen.height > Large * picture.height);
}

// Measured from the nearest place of the box, so a long thing counts by its close end. The dot
// product drops what has its middle behind the view direction.
bool QueltSight::LiesBefore(Vector3 feet, const Node& eye, const Bounds& area) {
  constexpr float Close = 1;  // metres
  const Vector3 nearest = NearestIn(area, feet);
  return FlatDistance(feet, nearest) <= Close && Dot(area.center() - feet, AlongGround(eye.forward())) >= 0;
}

// Phones show less of the floor than one reaches.
bool QueltSight::LiesBelowPicture(Node* target, const Bounds& area, const Node* ignore) {
  constexpr float Ahead = 0.4f;  // of the picture's width
  const Camera* camera = QueltViewer::Camera();
  const PlayerNetworkSetup* me = DeviceManager::IsHeadset() ? nullptr : PlayerNetworkSetup::Instance.Get();
  if (!target || !camera || !me || Presence::Of(*target) != Presence::Here) return false;
  const Vector3 feet = me->node().position(), middle = area.center();
  // The upper side is tested, so the thing counts only if even its top is under the lower edge. In
  // a picture 1000 pixels wide it must be less than 400 from the centre line.
  const Vector3 top = camera->ToScreen({middle.x, area.max.y, middle.z});
  const Rect picture = camera->Area();
  const float aside = std::abs(top.x - picture.center().x) / picture.width;
  return top.z > 0 && top.y < picture.y && aside < Ahead && LiesBefore(feet, camera->node(), area) &&
         Clear(feet + Up * HeadHeight, target, area, ignore);
}

// Falls back from what is drawn to solid colliders, and then to a box without size at the node, so
// callers always get a place to look at.
Bounds QueltSight::DrawnArea(const Node* target) {
  Bounds area;
  for (Renderer* renderer : QueltParts::Renderers(target)) {
    if (renderer->ActiveAndEnabled() && renderer->mesh()) area.Add(renderer->WorldBounds());
  }
  if (!area.Empty()) return area;
  for (Collider* collider : QueltParts::Colliders(target)) {
    if (collider->ActiveAndEnabled() && !collider->trigger()) area.Add(collider->bounds());
  }
  return area.Empty() ? Bounds{target->position(), target->position()} : area;
}

Rect QueltSight::OnScreen(const Camera& camera, const Bounds& area) {
  Vector2 least{1e9f, 1e9f}, most{-1e9f, -1e9f};
  for (int corner = 0; corner < 8; ++corner) {
    // The bits of the number choose the sides: corner 5 takes max x, min y and max z.
    const Vector3 at = camera.ToScreen({corner & 1 ? area.max.x : area.min.x, corner & 2 ? area.max.y : area.min.y,
                                        corner & 4 ? area.max.z : area.min.z});
    // Points nearer than the near plane don't project usefully. If all eight are skipped, width
    // and height come out negative, and so they do for a box wholly outside the picture.
    if (at.z <= camera.near) continue;
    least = {std::min(least.x, at.x), std::min(least.y, at.y)};
    most = {std::max(most.x, at.x), std::max(most.y, at.y)};
  }
  const Rect all = camera.Area();
  const float left = std::max(least.x, all.x), below = std::max(least.y, all.y);
  return {left, below, std::min(most.x, all.right()) - left, std::min(most.y, all.top()) - below};
}

// To its middle, its sides, its top and its foot.
bool QueltSight::Clear(Vector3 from, const Node* target, const Bounds& area, const Node* ignore) {
  Vector3 center = area.center(), half = area.size() * 0.5f, way = center - from, side = Cross(Up, way);
  // Looking straight up or down leaves no sideways direction, so a fixed one stands in.
  side = side.LengthSquared() > 1e-6f ? side.Unit() : Right;
  Vector3 rise = Cross(way, side).Unit();
  if (Line(from, center, target, ignore)) return true;
  for (Vector3 axis : {side, rise}) {
    // Goes halfway from the middle to the edge as seen along the axis: a box 2 m wide along it is
    // tried 0.5 m to each side. One free ray of the five is enough.
    Vector3 reach = axis * (std::abs(axis.x) * half.x + std::abs(axis.y) * half.y + std::abs(axis.z) * half.z) * 0.5f;
    if (Line(from, center + reach, target, ignore) || Line(from, center - reach, target, ignore)) return true;
  }
  return false;
}

template <class F>
bool QueltSight::IsFree(Vector3 from, Vector3 to, F mayPass) {
  // The ray ends a little before its goal, so a surface right at the goal doesn't block it. What
  // is left at 1 cm or less counts as free.
  float length = Distance(from, to) - Short;
  if (length <= 0.01f) return true;
  std::array<Physics::Hit, 32> hits;
  size_t count = Physics::CastAll({from, to - from}, hits, length, {Physics::Filter::Usual, Physics::Filter::Pass});
  // Each hit has to be passable; one that isn't blocks the ray, and no hits at all means free.
  return std::ranges::all_of(std::span(hits).first(count),
                             [&](const Physics::Hit& hit) { return mayPass(*hit.collider); });
}

bool QueltSight::Line(Vector3 from, Vector3 to, const Node* target, const Node* ignore) {
  return IsFree(from, to, [&](const Collider& met) { return Passable(met, target, ignore); });
}

bool QueltSight::LineThroughGlass(Vector3 from, Vector3 to, const Node* target) {
  return IsFree(from, to, [&](const Collider& met) { return Passable(met, target) || InTheWay::MayPass(met, from); });
}

// The target's own colliders never hide it, nor do players, things that aren't present or what
// `Carried` accepts. Parents count too, so a collider deep inside the target or the ignored node
// passes.
bool QueltSight::Passable(const Collider& collider, const Node* target, const Node* ignore) {
  const Node& node = collider.node();
  return (target && node.IsBelow(*target)) || (ignore && node.IsBelow(*ignore)) || node.Above<PlayerNetworkSetup>() ||
         Presence::Of(node) != Presence::Here || (*Carried)(node);
}
