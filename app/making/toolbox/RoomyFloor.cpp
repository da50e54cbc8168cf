#include "app/making/toolbox/RoomyFloor.h"

#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "base/AlongGround.h"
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

// Whether no element stands in this place. One that contains all of it, as a house, isn't in the way.
bool RoomyFloor::IsFree(const Bounds& place, const Node* own) {
  return std::ranges::none_of(*RuntimeMadeObject::All, [&](const RuntimeMadeObject* other) {
    if (&other->node() == own || other->beingDeleted || other->isSceneEnvironment || !other->node().shown())
      return false;
    const auto area = EditBounds::TryMeasureWorld(other->node());
    return area && area->Meets(place) && !(area->Contains(place.min) && area->Contains(place.max));
  });
}

// Large things stand further away, so that one sees all of them.
Vector3 RoomyFloor::Near(Vector3 start, Vector3 size, const Node* own) {
  constexpr float Usual = 1, Tall = 2, Apart = 0.5f;  // metres
  constexpr int Rows = 3;
  const Node* eye = QueltViewer::Eye();
  Vector3 away = eye ? start - eye->position() : Vector3{};
  away.y = 0;
  if (away.LengthSquared() < 0.01f) return start;
  away = away.Unit();
  const Vector3 side = Cross(Up, away), half{size.x / 2, 0, size.z / 2};
  const float step = std::max({size.x, size.z, Usual}) + Apart,
              back = (step - Apart - Usual) / 2 + std::max(size.y - Tall, 0.0f) * 1.5f;
  for (int row = 0; row < Rows; ++row) {
    for (const float aside : {0, -1, 1, -2, 2}) {
      const Vector3 moved = away * (back + static_cast<float>(row) * step) + side * (aside * step);
      const Vector3 place = moved == Vector3{} ? start : CreatorEdit::Floor(start + moved);
      // A little above the floor, which may be a thing as well.
      const Bounds filled{place - half + Up * 0.05f, place + half + Up * std::max(size.y, 0.1f)};
      if (IsFree(filled, own) && IsSeen(place, size, own)) return place;
    }
  }
  return start;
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
