/*
 * Answers how the body of this device's player stands to a thing: how far, touching, inside,
 * looking at it, holding it. `Measure` builds the body from the headset or the avatar, and
 * `TryGetBody` keeps it for the frame in `now`, which also keeps the one list of colliders that
 * the body touches. Distance and containment go by a thing's usable colliders and fall back on its
 * drawn box. Touching and being inside first ask the listeners of `inside`, whose answer stands.
 */
#include "app/blocks/world/triggers/LocalPlayerProbe.h"

#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "base/PerRun.h"
#include "engine/headset/HeadsetRig.h"
#include "engine/physics/Mover.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "rooms/RoomPlayer.h"

namespace {

using Measured = LocalPlayerProbe::Body;
constexpr float Height = 1.75f, LeastHeight = 0.5f;  // metres

std::optional<Measured> Measure() {
  Measured body;
  if (const HeadsetOrigin* origin = HeadsetOrigin::Current.Get()) {
    float floor = origin->node().position().y;
    body.feet = origin->head ? origin->head->node().position() : origin->node().position();
    body.head = body.feet + Up * (origin->head ? 0.1f : Height);
    body.feet.y = floor;
    // Keeps the upper measuring point, 0.15 below the head, above the lower one, 0.25 over the
    // feet.
    body.head.y = std::max(body.head.y, floor + LeastHeight);
    // A head may be beyond a wall, but its wearer isn't.
    if (const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get()) {
      const Vector3 stands = player->node().position();
      body.head = {stands.x, body.head.y, stands.z};
      body.feet = {stands.x, floor, stands.z};
    }
    return body;
  }
  const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  if (!player) return std::nullopt;
  body.feet = player->node().position();
  float height = Height;
  const Mover* walker = player->node().Get<Mover>();
  if (walker && walker->enabled() && walker->height() > LeastHeight) {
    height = walker->height();
    // The centre is half a height above the feet: at 0.9, with a height of 1.8, it gives feet at
    // 0.
    body.feet = walker->node().world().Point(walker->center()) - Up * (height / 2);
  }
  body.head = body.feet + Up * height;
  return body;
}

struct Frame {
  int64_t measured = -1, touched = -1;
  std::optional<Measured> body;
  std::array<Collider*, 64> around{};  // what the body touches
  size_t count = 0;
};
PerRun<Frame> now;

// Returns whether there was a usable collider at all, so that callers know when to go by the drawn
// box.
template <class F>
bool EachCollider(const Node& thing, F visit) {
  bool any = false;
  for (const Collider* collider : thing.AllBelow<Collider>()) {
    if (!collider->ActiveAndEnabled() || collider->kind() == Collider::Kind::None) continue;
    any = true;
    visit(*collider);
  }
  return any;
}

Vector3 ClosestPoint(const Node& thing, Vector3 point) {
  Vector3 closest;
  float least = INFINITY;
  bool any = EachCollider(thing, [&](const Collider& collider) {
    Vector3 candidate = collider.ClosestPoint(point);
    float distance = Distance(candidate, point);
    if (distance < least) {
      least = distance;
      closest = candidate;
    }
  });
  if (any) return closest;
  const Bounds area = LocalPlayerProbe::AreaOf(thing);
  return area.Empty() ? thing.position() : NearestIn(area, point);
}

bool Contains(const Node& thing, Vector3 point) {
  bool inside = false;
  bool any = EachCollider(thing, [&](const Collider& collider) {
    // A point counts as inside a collider when the collider's closest point is, within 1 mm, the
    // point itself.
    inside = inside || Distance(collider.ClosestPoint(point), point) < 0.001f;
  });
  return any ? inside : LocalPlayerProbe::AreaOf(thing).Contains(point);
}

}  // namespace

std::optional<Measured> LocalPlayerProbe::TryGetBody() {
  // The exchange notes this frame and returns the last one measured, so later asks in the frame
  // get the same body, also when that is none.
  if (std::exchange(now->measured, Clock::Frame()) != Clock::Frame()) now->body = Measure();
  return now->body;
}

namespace {
// Measures from three points on the body's axis and takes off the radius. With feet at 0 and head
// at 1.75 they lie at 0.25, 0.925 and 1.6; a wall 1 metre from the axis is 0.7 away. No body, no
// thing or a thing that is away gives infinity.
float DistanceFrom(const std::optional<Measured>& body, const Node* thing, Presence::For whom) {
  if (!body || !thing || Presence::Of(*thing, whom) == Presence::Away) return INFINITY;
  const Vector3 low = body->feet + Up * 0.25f, high = body->head - Up * 0.15f;
  float least = INFINITY;
  for (float share : {0.0f, 0.5f, 1.0f}) {
    Vector3 from = Lerp(low, high, share);
    least = std::min(least, Distance(ClosestPoint(*thing, from), from));
  }
  return std::max(least - body->radius, 0.0f);
}
}  // namespace

float LocalPlayerProbe::DistanceTo(const Node* thing) { return DistanceFrom(TryGetBody(), thing, Presence::For::Me); }

float LocalPlayerProbe::DistanceTo(const Node* thing, const RoomPlayer* who) {
  if (!who || who->local) return DistanceTo(thing);
  const PlayerNetworkSetup* avatar = AvatarOf(who);
  if (!avatar) return INFINITY;
  const Vector3 feet = avatar->node().position();
  // Of others only the avatar's place is used, with the usual height and radius.
  return DistanceFrom(Measured{feet, feet + Up * Height}, thing, Presence::For::Room);
}

// The world is asked once for all.
bool LocalPlayerProbe::IsTouching(const Node& thing) {
  std::optional<bool> known;
  (*inside)(thing, known);
  if (known) return *known;
  auto body = TryGetBody();
  if (!body) return false;
  if (std::exchange(now->touched, Clock::Frame()) != Clock::Frame()) {
    now->count = Physics::TouchCapsule(body->feet + Up * 0.25f, body->head - Up * 0.15f, body->radius + TouchDistance,
                                       now->around, {.triggers = Physics::Filter::Count});
  }
  for (size_t i = 0; i < now->count; ++i) {
    if (now->around[i]->node().IsBelow(thing)) return true;
  }
  // A thing with no collider can't be in that list, so it goes by the distance to its drawn box.
  return !thing.Below<Collider>() && DistanceTo(&thing) <= TouchDistance;
}

bool LocalPlayerProbe::IsInside(const Node& thing) {
  std::optional<bool> known;
  (*inside)(thing, known);
  if (known) return *known;
  auto body = TryGetBody();
  // Either point will do: with feet at 0 and head at 1.75 they lie at 0.25 and 0.7, so both low
  // things and those that begin higher up are noticed.
  return body && Presence::Of(thing) != Presence::Away &&
         (Contains(thing, body->feet + Up * 0.25f) || Contains(thing, body->Centre()));
}

Bounds LocalPlayerProbe::AreaOf(const Node& thing) {
  Bounds area;
  if (EachCollider(thing, [&](const Collider& collider) { area.Add(collider.bounds()); })) return area;
  for (const Renderer* renderer : thing.AllBelow<Renderer>()) area.Add(renderer->WorldBounds());
  return area;
}

namespace {
float AngleBetween(Vector3 a, Vector3 b) {
  const float lengths = a.Length() * b.Length();
  // Rounding can carry the quotient just past 1, for which the arc cosine has no value.
  return lengths > 0 ? std::acos(std::clamp(Dot(a, b) / lengths, -1.0f, 1.0f)) : 0;
}

// How far off what they look at its middle may be: half of its size, as one sees it from so far away.
float ConeOf(const Bounds& area, float distance) {
  // A cube of 1 metre has a diagonal of 1.73, which gives 0.52 seen from 3 metres: about 10
  // degrees.
  return std::atan2(std::max(0.3f * area.size().Length(), 0.1f), distance);
}

// A view over the shoulder doesn't have in its middle what the person stands before.
bool IsBeforePerson(const Bounds& area, const Node& eye) {
  constexpr float AtEyes = 0.4f;                                    // metres
  constexpr float Aside = 10 * ToRadians, UpDown = 35 * ToRadians;  // heads turn that far up and down by themselves
  const PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  const auto body = LocalPlayerProbe::TryGetBody();
  // With the eye this near to the head, the view is the person's own, which `IsLookingAt` has
  // already tested.
  if (!player || !body || Distance(body->head, eye.position()) < AtEyes) return false;
  const Vector3 way = area.center() - body->head, flat = AlongGround(way);
  const float cone = ConeOf(area, flat.Length());
  return AngleBetween(AlongGround(player->node().forward()), flat) <= std::max(cone, Aside) &&
         AngleBetween(flat, way) <= std::max(cone, UpDown);
}
}  // namespace

bool LocalPlayerProbe::IsLookingAt(Node& thing, float furthest) {
  const Node* eye = QueltViewer::Eye();
  const Bounds area = eye ? AreaOf(thing) : Bounds();
  if (area.Empty()) return false;
  const Vector3 way = area.center() - eye->position();
  const float distance = way.Length();
  // So near there is no direction to measure.
  if (distance < 0.01f) return true;
  if (distance > furthest) return false;
  constexpr float Narrowest = 6 * ToRadians;
  const bool isAhead = AngleBetween(eye->forward(), way) <= std::max(ConeOf(area, distance), Narrowest);
  return (isAhead || IsBeforePerson(area, *eye)) && QueltSight::Visible(&thing, area);
}

bool LocalPlayerProbe::IsHolding(const Node& thing) {
  const auto* pose = thing.Above<QueltNetworkTransform>();
  // Being held isn't enough, as another player may hold it: the authority must be here too.
  return pose && pose->IsHeld() && pose->HasAuthority();
}
