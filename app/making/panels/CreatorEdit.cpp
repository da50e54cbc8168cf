/*
 * Works out where new things are placed in the space, and selects a thing once it is made. Rays go
 * against bodies, and in See also against drawn surfaces, with Counts deciding which bodies
 * matter. Both NewSpot forms start from the person, the camera or the point looked at, stop short
 * of walls, drop to the floor and step aside from what already stands there. SelectNew is a
 * coroutine, so the thing may vanish while it waits.
 */
#include "app/making/panels/CreatorEdit.h"

#include "app/making/panels/GoesOnPlacing.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/DrawnSurface.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/AlongGround.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

namespace {

constexpr float DownFrom = 60, Sight = 500, FarthestLook = 40, Ahead = 2;  // metres

// People walk away, and what features put there for their own sake, such as zones and points, has no body. What lets
// people pass counts where one sees a thing.
bool Counts(const Physics::Hit& hit) {
  const Node& node = hit.collider->node();
  if (node.Above<PlayerNetworkSetup>() || node.Get<UnseenWall>()) return false;
  auto* element = node.Above<RuntimeMadeObject>();
  // A trigger counts only when it belongs to a made object whose bounds can be measured.
  if (hit.collider->trigger() && (!element || !EditBounds::TryMeasureWorld(element->node()))) return false;
  // Only a "mytext" object that has features is passed over here; one without features counts.
  return !element || element->features.empty() || element->mytype != "mytext";
}

// The nearest body that holds people up.
CreatorEdit::Surface Nearest(const Ray& ray, float length) {
  const std::vector<Physics::Hit> hits = Physics::CastAll(ray, length, {.triggers = Physics::Filter::Pass});
  const Physics::Hit* nearest = nullptr;
  for (const Physics::Hit& hit : hits) {
    // Distances are compared among counted hits only, so a body that doesn't count can't hide one
    // behind it.
    if (Counts(hit) && (!nearest || hit.distance < nearest->distance)) nearest = &hit;
  }
  return nearest ? std::optional(CreatorEdit::Met{nearest->point, nearest->normal}) : std::nullopt;
}

Vector3 Turned(Vector3 by, float heading) { return Quaternion::Euler({0, heading, 0}) * by; }

constexpr float WaistHeight = 1, BeforeWalls = 0.6f;  // metres

// As far on the way to a place as no wall stands between.
Vector3 Reached(Vector3 from, Vector3 to) {
  const Vector3 way = AlongGround(to - from);
  const float length = way.Length();
  if (length < 0.01f) return to;
  // The ray runs on past the goal by the gap kept before walls, so that a wall just behind the
  // goal shortens the way too.
  const CreatorEdit::Surface wall = Nearest({from + Up * WaistHeight, way / length}, length + BeforeWalls);
  // A normal this upright belongs to a slope of less than about 45 degrees or to a ceiling,
  // neither of which ends the way.
  if (!wall || std::abs(wall->normal.y) > 0.7f) return to;
  // With the goal 2 m away and a wall at 1.5 m, 0.9 m are free and the way is cut to 0.45 of its
  // length. Closer to the wall than the gap, one stays at the start.
  const float free = Distance(wall->point, from + Up * WaistHeight) - BeforeWalls;
  return from + way * (std::max(free, 0.0f) / length);
}

// Whether a wall or furniture of the surroundings stands between, or around the second place.
bool IsApart(Vector3 from, Vector3 to) {
  constexpr float KneeHeight = 0.35f, Around = 0.3f;  // metres
  const Vector3 way = AlongGround(to - from);
  const float length = way.Length();
  if (length < 0.01f) return false;
  const auto bars = [](const Physics::Hit& hit) {
    const auto* element = hit.collider->node().Above<RuntimeMadeObject>();
    return Counts(hit) && std::abs(hit.normal.y) < 0.7f && (!element || element->isSceneEnvironment);
  };
  // Two heights, since a ray at the waist passes over low furniture. Made objects bar the way only
  // if they belong to the surroundings; Free tests the others by their distance.
  return std::ranges::any_of(std::array{KneeHeight, WaistHeight}, [&](float height) {
    return std::ranges::any_of(
        Physics::CastAll({from + Up * height, way / length}, length + Around, {.triggers = Physics::Filter::Pass}),
        bars);
  });
}

float HeadingDegrees(Vector3 ahead) {
  // atan2 gives -180 to 180 degrees, and negative values move up by a full turn: x = -1, z = 0
  // gives -90, thus 270.
  const float heading = std::atan2(ahead.x, ahead.z) * ToDegrees;
  return heading < 0 ? heading + 360 : heading;
}

}  // namespace

// Without a floor in reach the place comes back unchanged, which Here takes as a sign to try again
// from higher up. The reach counts from the raised start, so a larger `above` looks less far below
// the place.
Vector3 CreatorEdit::Floor(Vector3 at, float above) {
  const Surface floor = Nearest({at + Up * above, -Up}, DownFrom);
  return floor ? floor->point : at;
}

CreatorEdit::Spot CreatorEdit::Here() {
  PlayerMovement* player = PlayerMovement::Instance();
  Camera* camera = Camera::Main();
  // While flying, or without a player, the camera's place counts; without a camera either, the
  // origin does.
  const bool walks = player && !(*flying)();
  const Vector3 at = walks ? player->node().position() : camera ? camera->node().position() : Vector3{};
  const Vector3 ahead = camera ? HeadingOf(camera->node().rotation()) : Forward;
  constexpr float Sunk = 3;  // metres: a camera may have flown so far below the floor
  Vector3 place = Floor(at);
  if (!walks && place == at) place = Floor(at, Sunk);
  return {place, HeadingDegrees(ahead)};
}

// Unlike Here, this keeps to the person's own place and heading even while the camera flies.
CreatorEdit::Spot CreatorEdit::Standing() {
  const PlayerMovement* player = PlayerMovement::Instance();
  return player ? Spot{Floor(player->node().position()), HeadingDegrees(HeadingOf(player->node().rotation()))} : Here();
}

// The bodies of things are boxes around them, or missing: one sees the ground below the crown of a tree, and the boards
// of a shelf.
CreatorEdit::Surface CreatorEdit::See(const Ray& ray, float length, const Skips& skips) {
  Surface nearest;
  // Each hit taken shortens `length`, so later ones must be nearer: after the building at 12 m, a
  // lamp at 7 m replaces it and a body at 9 m is dropped. Drawn surfaces are compared in no other
  // way than by this limit.
  const auto take = [&](const SurfacePoint& met, const Node* thing) {
    length = met.distance;
    nearest = Met{met.point, met.normal, thing};
  };
  const Surroundings* building = Surroundings::Here.Get();
  // Once the building's drawn surface is ready it stands in for the building's bodies, which the
  // loop then skips; until then those bodies count.
  const bool drawn = building && DrawnSurface::Ready(building->node());
  if (drawn) {
    if (const auto met = DrawnSurface::Meet(building->node(), ray, length)) take(*met, nullptr);
  }
  std::vector<const Node*> asked;
  // Cast after the building was met, so the shortened length already leaves out bodies behind its
  // surface.
  for (const Physics::Hit& hit : Physics::CastAll(ray, length, {.triggers = Physics::Filter::Count})) {
    const Node& node = hit.collider->node();
    const auto* element = node.Above<RuntimeMadeObject>();
    const Node* thing = element ? &element->node() : nullptr;
    if (!Counts(hit) || (skips && skips(node)) || (drawn && node.IsBelow(building->node()))) continue;
    // The body's own hit point is good enough for what is no made object, for hollow colliders and
    // for things without a drawn surface. Any other body only shows that its thing's drawn surface
    // is worth asking.
    const bool exact = !thing || hit.collider->kind() == Collider::Kind::Hollow || !DrawnSurface::Any(*thing);
    if (exact && hit.distance < length) take(hit, thing);
    // A thing may have several bodies on the ray, but its drawn surface is asked once for the
    // whole thing.
    if (exact || std::ranges::find(asked, thing) != asked.end()) continue;
    asked.push_back(thing);
    if (const auto met = DrawnSurface::Meet(*thing, ray, length)) take(*met, thing);
  }
  return nearest;
}

CreatorEdit::Surface CreatorEdit::Meet(const Ray& ray, float length, bool passable) {
  if (auto met = passable ? See(ray, length) : Nearest(ray, length)) return met;
  // Where there is no floor, the height of the ground below the person counts.
  PlayerMovement* player = PlayerMovement::Instance();
  const float height = player ? player->node().position().y : 0;
  // From a height of 10 with direction y = -0.5 and the person at 0, the plane is met after 20 m.
  // An almost level ray gets 0, which the next line turns away, as it does a plane behind the ray.
  const float distance = std::abs(ray.direction.y) < 1e-6f ? 0 : (height - ray.origin.y) / ray.direction.y;
  if (distance <= 0 || distance > length) return {};
  return Met{ray.origin + ray.direction * distance, ray.direction.y < 0 ? Up : -Up};
}

std::optional<Vector3> CreatorEdit::PointerOnWorld(Vector2 pixel) {
  Camera* camera = Camera::Main();
  const Surface met = camera ? Meet(camera->Through(pixel), Sight) : std::nullopt;
  return met ? std::optional(met->point) : std::nullopt;
}

std::optional<Vector3> CreatorEdit::Looked() {
  Camera* camera = Camera::Main();
  if (!camera || !(*flying)()) return {};
  const Surface seen = Meet(camera->Through(Screen::Size() / 2), Sight);
  // Looking too far off, or at nothing, gives no place, and both forms of NewSpot then go by a
  // place ahead instead.
  if (!seen || Distance(seen->point, camera->node().position()) >= FarthestLook) return {};
  const Vector3 out = AlongGround(seen->normal);  // of a wall
  // A wall's normal moves the place out into the room before it drops to the floor; that of a
  // level floor has no part along the ground and moves nothing.
  return Floor(seen->point + out * BeforeWalls);
}

Vector3 CreatorEdit::Free(Vector3 spot, float heading) {
  // Taken means that a shown object's own position lies less than 1 m away along the ground and
  // less than 2 m in height; its size plays no part.
  auto taken = [](Vector3 place) {
    return std::ranges::any_of(*RuntimeMadeObject::All, [&](const RuntimeMadeObject* element) {
      if (element->beingDeleted || !element->node().shown()) return false;
      const Vector3 away = element->node().position() - place;
      return away.x * away.x + away.z * away.z < 1 && std::abs(away.y) < 2;
    });
  };
  // The spot itself comes first, then places to either side in turn, ever farther out. Only those
  // aside are dropped to the floor, so the spot should already lie on it.
  for (float aside : {0.0f, 1.5f, -1.5f, 3.0f, -3.0f, 4.5f, -4.5f, 6.0f}) {
    const Vector3 place = aside == 0 ? spot : Floor(spot + Turned(Right * aside, heading));
    if (!IsApart(spot, place) && !taken(place)) return place;
  }
  // With all eight places barred or taken, the new thing shares the spot with what is there.
  return spot;
}

CreatorEdit::Spot CreatorEdit::NewSpot() {
  const Spot here = Here();
  const auto looked = Looked();
  const Vector3 ahead = Reached(here.place, here.place + Turned(Forward * Ahead, here.heading));
  return {Free(looked ? *looked : Floor(ahead), here.heading), here.heading};
}

CreatorEdit::Spot CreatorEdit::NewSpot(float ahead, float aside) {
  constexpr float Near = 8;
  const Spot here = Here();
  Vector3 from = here.place;
  PlayerMovement* player = PlayerMovement::Instance();
  Camera* camera = Camera::Main();
  // With the camera near the person, distances count from the person; otherwise the point looked
  // at wins, and failing that the place from Here.
  if (player && camera && Distance(player->node().position(), camera->node().position()) < Near) {
    from = Floor(player->node().position());
  } else if (auto looked = Looked()) {
    return {Free(*looked, here.heading), here.heading};
  }
  return {Free(Floor(Reached(from, from + Turned({aside, 0, ahead}, here.heading))), here.heading), here.heading};
}

// ---- what was just made

Task<> CreatorEdit::SelectNew(Ref<RuntimeMadeObject> made, std::string tabId, bool frame) {
  constexpr double Patience = 3;  // seconds
  constexpr int Tries = 3;
  // `made` is asked again after each wait, since the thing may be gone by then. When the time is
  // up, the selecting goes ahead even without the record.
  for (double begun = Clock::RealTime(); made && made->awaitingRecord && Clock::RealTime() < begun + Patience;)
    co_await NextFrame();
  co_await RealSeconds(0.2f);
  if ((*GoesOnPlacing::Now)()) co_return;
  for (int i = 0; i < Tries && made; ++i) {
    RuntimeMadeObject* selected = QueltInspectorTabs::Selected();
    if (!(made == selected)) {
      // In the first round an earlier selection gives way. In later rounds another selected thing
      // means that someone chose it, so the task ends; if nothing is selected, it chooses again,
      // without framing.
      if (i && selected) co_return;
      (*choose)(*made, frame&& i == 0);
    }
    if (!tabId.empty()) QueltInspectorTabs::OpenSoon(tabId);
    co_await RealSeconds(0.6f);
    // From now on, whoever lets go of it or opens another of its pages means it.
    if (made && made == QueltInspectorTabs::Selected()) co_return;
  }
}

}  // namespace Quelt::Creator
