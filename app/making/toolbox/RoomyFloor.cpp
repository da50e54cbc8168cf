#include "app/making/toolbox/RoomyFloor.h"

#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/editing/marks/EditSeeThrough.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "app/space/surroundings/Surroundings.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"

using Quelt::Creator::CreatorEdit, Quelt::Editing::RestingPlace;

bool RoomyFloor::IsSeen(Vector3 place, Vector3 size, const Node* own) {
  constexpr float Low = 0.1f;  // of its height
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return true;
  const Vector3 eye = camera->node().position();
  const Vector3 side = camera->node().rotation() * Right * (std::max(size.x, size.z) / 2);
  for (const Vector3& point :
       {place + Up * (size.y * Low), place + Up * (size.y / 2) - side, place + Up * (size.y / 2) + side}) {
    if (!Quelt::Editing::EditPointerOverUi::ShowsWorld(camera->ToScreen(point))) return false;
    const Vector3 way = point - eye;
    for (const Physics::Hit& hit :
         Physics::CastAll({eye, way.Unit()}, way.Length() - 0.05f, {.triggers = Physics::Filter::Pass})) {
      const Node& node = hit.collider->node();
      // People walk away, and the camera may look over one's own head.
      if ((!own || !node.IsBelow(*own)) && !node.Above<PlayerNetworkSetup>()) return false;
    }
  }
  return true;
}

namespace {

// Areas of the floor are no things: others stand in them.
std::vector<Bounds> Placed(bool areas, const Node* own) {
  std::vector<Bounds> places;
  for (const RuntimeMadeObject* other : *RuntimeMadeObject::All) {
    const Node& thing = other->node();
    if (&thing == own || other->beingDeleted || other->isSceneEnvironment || !thing.shown()) continue;
    if ((thing.Below<EditSeeThrough>() != nullptr) != areas) continue;
    if (const auto place = EditBounds::TryMeasureWorld(thing)) places.push_back(*place);
  }
  return places;
}

std::vector<Bounds> ThingsAndPeople(const Node* own) {
  constexpr Vector3 Half{RoomyFloor::Person.x / 2, 0, RoomyFloor::Person.z / 2};
  std::vector<Bounds> taken = Placed(false, own);
  std::vector<Vector3> people;
  for (const Ref<PlayerNetworkSetup>& person : *PlayerNetworkSetup::Live) {
    if (person) people.push_back(person->node().position());
  }
  (*RoomyFloor::Visitors)(people);
  for (const Vector3 feet : people) taken.push_back({feet - Half, feet + Half + Up * RoomyFloor::Person.y});
  return taken;
}

// One that contains all of it, as a house, isn't in the way. A thing of the same kind, turned, is hardly larger.
bool IsFreeOf(std::span<const Bounds> taken, const Bounds& place) {
  constexpr float Larger = 1.5f;
  return std::ranges::none_of(taken, [&](const Bounds& area) {
    const bool isHouse = area.Contains(place.min) && area.Contains(place.max) &&
                         area.size().x > place.size().x * Larger && area.size().z > place.size().z * Larger;
    return area.Meets(place) && !isHouse;
  });
}

// Whether a wall, or a piece of furniture that belongs to the building, reaches into a box that stands there.
bool MeetsWalls(Vector3 place, Vector3 size, float heading, const Node* own) {
  constexpr float OverFloor = 0.12f;  // metres: over carpets and sills
  const float high = std::max(size.y - OverFloor, 0.1f);
  std::array<Collider*, 64> touched;
  const size_t count = Physics::TouchBox(place + Up * (OverFloor + high / 2), {size.x, high, size.z},
                                         Quaternion::Around(Up, heading), touched, {.triggers = Physics::Filter::Pass});
  return std::ranges::any_of(std::span(touched).first(count), [&](const Collider* one) {
    const auto* element = one->node().Above<RuntimeMadeObject>();
    return (!element || element->isSceneEnvironment) && !(own && one->node().IsBelow(*own)) &&
           !one->node().Above<PlayerNetworkSetup>() && !one->node().Get<UnseenWall>();
  });
}

// What one sees of the building may have no body: no thing stands in that either.
bool MeetsFurniture(Vector3 place, Vector3 size, float heading, const Node* own) {
  constexpr float OverFloor = 0.12f, Lowest = 0.8f, Highest = 1.9f, Step = 0.45f;  // metres
  const float high = std::clamp(size.y, Lowest, Highest);
  const Quaternion turn = Quaternion::Around(Up, heading);
  const auto skips = [own](const Node& node) { return own && node.IsBelow(*own); };
  const int across = static_cast<int>(std::ceil(size.x / Step)), deep = static_cast<int>(std::ceil(size.z / Step));
  for (int i = 0; i <= across; ++i) {
    for (int j = 0; j <= deep; ++j) {
      const Vector3 share{static_cast<float>(i) / static_cast<float>(across) - 0.5f, 0,
                          static_cast<float>(j) / static_cast<float>(deep) - 0.5f};
      if (CreatorEdit::See({place + turn * (share * size) + Up * high, -Up}, high - OverFloor, skips)) return true;
    }
  }
  return false;
}

// The nearest place on the same floor that fits: to both sides first, then before and behind the start.
template <class F>
std::optional<Vector3> Nearest(Vector3 start, Vector3 away, F fits) {
  constexpr float Step = 0.5f, Farthest = 6, OneFloor = 0.3f;  // metres: seats are higher
  constexpr int Ways = 16;
  const Vector3 side = Cross(Up, away);
  for (float far = 0; far <= Farthest; far += Step) {
    for (int i = 0; i < (far > 0 ? Ways : 1); ++i) {
      const float turned = 360.0f / Ways * static_cast<float>((i + 2) / 4) * (i / 2 % 2 ? -1.0f : 1.0f);
      const Vector3 way = Quaternion::Around(Up, turned) * side * (i % 2 ? -1.0f : 1.0f);
      const Vector3 place = far > 0 ? CreatorEdit::Floor(start + way * far) : start;
      if (std::abs(place.y - start.y) < OneFloor && fits(place)) return place;
    }
  }
  return {};
}

// How a box of this size fills a place, seen from there.
Bounds Filled(Vector3 size, float heading) {
  constexpr float OverFloor = 0.05f;  // metres: it may be a thing as well
  const Vector3 half{size.x / 2, 0, size.z / 2};
  const Bounds box{Up * OverFloor - half, half + Up * std::max(size.y, 2 * OverFloor)};
  return box.Transformed(Matrix4::Pose({}, Quaternion::Around(Up, heading), One));
}

Bounds Moved(const Bounds& box, Vector3 by) { return {box.min + by, box.max + by}; }

}  // namespace

float RoomyFloor::BackFor(Vector3 size) {
  constexpr float Usual = 1, Tall = 2;  // metres
  return std::max(std::max(size.x, size.z) - Usual, 0.0f) / 2 + std::max(size.y - Tall, 0.0f) * 1.5f;
}

bool RoomyFloor::IsFree(const Bounds& place, const Node* own) { return IsFreeOf(ThingsAndPeople(own), place); }

namespace {

// Its front and the handles before it lie behind no bar.
bool IsClear(Vector3 place, Vector3 size, float heading) {
  constexpr float Handle = 0.6f, Step = 0.15f;  // metres
  const Camera* camera = QueltViewer::Camera();
  if (!camera || camera->flat) return true;
  const Vector3 towards = HeadingOf(camera->node().position() - place);
  const Vector3 own = Quaternion::Around(Up, -heading) * towards;
  const float half = (std::abs(own.x) * size.x + std::abs(own.z) * size.z) / 2;
  // All the way: below a bar, one sees the room again.
  for (float ahead = half + Handle; ahead > 0; ahead -= Step) {
    if (!Quelt::Editing::EditPointerOverUi::ShowsWorld(camera->ToScreen(place + towards * ahead))) return false;
  }
  return true;
}

// From there on away from who looks: as near as the bars let them see it.
Vector3 FirstClear(Vector3 start, Vector3 away, Vector3 size, float heading) {
  constexpr float Step = 0.25f, Most = 3, OneFloor = 0.3f;  // metres
  for (float far = 0; far <= Most; far += Step) {
    const Vector3 place = far > 0 ? CreatorEdit::Floor(start + away * far) : start;
    if (std::abs(place.y - start.y) < OneFloor && IsClear(place, size, heading)) return place;
  }
  return start;
}

// Rather at least that far from all of some areas.
struct Off {
  std::span<const Bounds> areas;
  float by = 0;
};

Vector3 NearestRoom(Vector3 start, Vector3 size, const Node* own, float heading, const Off& off) {
  constexpr float Around = 0.5f, Apart = 0.1f;  // metres: of who looks, and of other things
  const Node* eye = QueltViewer::Eye();
  const Vector3 way = eye ? AlongGround(start - eye->position()) : Vector3{};
  if (way.LengthSquared() < 0.01f) return start;
  const float nearest = Around + std::max(size.x, size.z) / 2;
  const std::vector<Bounds> taken = ThingsAndPeople(own);
  const Bounds filled = Filled(size + Vector3{2 * Apart, 0, 2 * Apart}, heading);
  const auto isFree = [&](Vector3 place) {
    return FlatDistance(eye->position(), place) > nearest && IsFreeOf(taken, Moved(filled, place)) &&
           !MeetsWalls(place, size, heading, own) && !MeetsFurniture(place, size, heading, own);
  };
  const auto isSeen = [&](Vector3 place) { return isFree(place) && RoomyFloor::IsSeen(place, size, own); };
  const auto isOff = [&](Vector3 place) {
    return std::ranges::all_of(
        off.areas, [&](const Bounds& area) { return FlatDistance(NearestIn(area, place), place) > off.by; });
  };
  const auto isWhole = [&](Vector3 place) { return IsClear(place, size, heading) && isSeen(place); };
  start = FirstClear(start, way.Unit(), size, heading);
  if (!off.areas.empty()) {
    const auto beside = Nearest(start, way.Unit(), [&](Vector3 place) { return isOff(place) && isWhole(place); });
    if (beside) return *beside;
  }
  if (const auto whole = Nearest(start, way.Unit(), isWhole)) return *whole;
  if (const auto seen = Nearest(start, way.Unit(), isSeen)) return *seen;
  return Nearest(start, way.Unit(),
                 [&](Vector3 place) { return isFree(place) && FreeFloor::OpenBetween(start, place); })
      .value_or(start);
}

// Whoever looks at a table means the floor there. Who looks across a room from the height of a person means none of its
// far ends: what is new stands near, so that one sees it well.
CreatorEdit::Spot SpotOnFloor(Vector3 size) {
  constexpr float Near = 3.2f, ByHeight = 2;  // metres, and for each metre over the floor
  CreatorEdit::Spot spot = CreatorEdit::NewSpot();
  const float floor = CreatorEdit::Here().place.y;
  if (RestingPlace::IsOnTable(spot.place.y, floor)) spot.place.y = floor;
  const Node* eye = (*CreatorEdit::flying)() ? QueltViewer::Eye() : nullptr;
  if (!eye) return spot;
  const Vector3 from = eye->position(), way = AlongGround(spot.place - from);
  const float farthest = std::max(Near + RoomyFloor::BackFor(size), ByHeight * (from.y - spot.place.y));
  if (way.Length() > farthest) {
    const Vector3 nearer = from + way.Unit() * farthest;
    spot.place = CreatorEdit::Floor({nearer.x, spot.place.y, nearer.z});
  }
  return spot;
}

}  // namespace

Vector3 RoomyFloor::Near(Vector3 start, Vector3 size, const Node* own, float heading) {
  return NearestRoom(start, size, own, heading, {});
}

CreatorEdit::Spot RoomyFloor::NewSpot(Vector3 size) {
  CreatorEdit::Spot spot = SpotOnFloor(size);
  spot.place = Near(spot.place, size, nullptr, spot.heading);
  return spot;
}

CreatorEdit::Spot RoomyFloor::NewPerson() {
  constexpr float Talk = 1.5f;  // metres: where one stands to talk with them
  CreatorEdit::Spot spot = SpotOnFloor(Person);
  const std::vector<Bounds> areas = Placed(true, nullptr);
  spot.place = NearestRoom(spot.place, Person, nullptr, spot.heading, {areas, Talk});
  return spot;
}

CreatorEdit::Spot RoomyFloor::NewArea(Vector3 size) {
  constexpr Vector3 Middle{1, 0.1f, 1};  // metres: of which one sees at least so much
  CreatorEdit::Spot spot = SpotOnFloor(size);
  const std::vector<Bounds> areas = Placed(true, nullptr);
  const Bounds filled = Filled(size, spot.heading);
  const auto fits = [&](Vector3 place) {
    const auto meets = [&](const Bounds& area) { return area.Meets(Moved(filled, place)); };
    return std::ranges::none_of(areas, meets) && IsSeen(place, Middle);
  };
  const Vector3 away = Quaternion::Around(Up, spot.heading) * Forward;
  spot.place = FirstClear(spot.place, away, size, spot.heading);
  const auto whole =
      Nearest(spot.place, away, [&](Vector3 place) { return IsClear(place, size, spot.heading) && fits(place); });
  spot.place = whole ? *whole : Nearest(spot.place, away, fits).value_or(spot.place);
  return spot;
}

namespace {

// There, or beside it on the same surface.
std::optional<Vector3> RoomAround(Vector3 start, const RestingPlace::Thing& thing, const Node* own) {
  constexpr float Rim = 0.1f, Above = 0.3f, Level = 0.05f, Lift = 0.02f, Small = 0.7f;  // metres
  constexpr int Rows = 3;
  const Vector3 size = thing.box.size(), eye = QueltViewer::Eye()->position();
  const Vector3 away = HeadingOf(start - eye), side = Cross(Up, away);
  const float step = std::max(size.x, size.z) + Rim;
  for (int row = 0; row < Rows; ++row) {
    for (const float aside : {0, -1, 1, -2, 2}) {
      const Vector3 place = start + away * (static_cast<float>(row) * step) + side * (aside * step);
      const auto ground = CreatorEdit::See({place + Up * Above, -Up}, 2 * Above, thing.own);
      if (!ground || std::abs(ground->point.y - start.y) > Level) continue;
      const auto found = RestingPlace::On(ground->point, thing);
      if (!found) continue;
      const Vector3 at = found->pose.Position;
      const Bounds filled{at + thing.box.min + Up * Lift, at + thing.box.max};
      // The window from which one places it may still be open.
      const bool isSeen = std::max({size.x, size.y, size.z}) < Small ? RestingPlace::IsSeenFrom(eye, found->pose, thing)
                                                                     : RoomyFloor::IsSeen(at, size, own);
      if (isSeen && RoomyFloor::IsFree(filled, own)) return at;
    }
  }
  return {};
}

}  // namespace

// Small things rather stand on a table near the middle of the picture than on the floor before it.
std::optional<Vector3> RoomyFloor::Looked(Vector3 size, const Node* own) {
  constexpr float Middle = 0.5f, Lowest = 0.2f, Step = 0.05f;  // of the screen's height
  constexpr float Straight = 8, Near = 5, Raised = 0.3f;       // metres; straight: in the middle of the picture
  const Camera* camera = QueltViewer::Camera();
  if (!camera || camera->flat) return {};
  const Vector3 half{size.x / 2, 0, size.z / 2};
  RestingPlace::Thing thing{.box = {-half, half + Up * size.y}, .level = CreatorEdit::Here().place.y};
  if (own) thing.own = [own](const Node& part) { return part.IsBelow(*own); };
  const auto find = [&](float across, float high, float least) -> std::optional<Vector3> {
    const auto met = CreatorEdit::See(camera->Through(camera->PixelSize() * Vector2{across, high}),
                                      high == Middle && across == Middle ? Straight : Near, thing.own);
    const bool fits = met && met->normal.y > 0.7f && met->point.y >= least && RestingPlace::On(met->point, thing);
    return fits ? RoomAround(met->point, thing, own) : std::nullopt;
  };
  for (float high = Middle; high > Lowest; high -= Step) {
    for (const float aside : {0.0f, -0.08f, 0.08f, -0.16f, 0.16f}) {
      if (const auto table = find(Middle + aside, high, thing.level + Raised)) return table;
    }
  }
  for (float high = Middle; high > Lowest; high -= Step) {
    if (const auto floor = find(Middle, high, -std::numeric_limits<float>::max())) return floor;
  }
  return {};
}
