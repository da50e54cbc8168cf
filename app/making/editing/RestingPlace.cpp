/*
 * Finds poses in which a thing can stand or hang, by casting rays through CreatorEdit::See and
 * sorting what they meet by its normal into floors, ceilings and sides. Of measures a node as a
 * Thing; the other functions take that and return a new pose or none, which the caller has to
 * apply. Along tries to hang the thing first, then to stand it with On on what its ray meets, and
 * falls back on StandBefore and Before. OutOfHiding counts surfaces around the thing instead. Rays
 * skip what thing.own names, or the thing would meet itself.
 */
#include "app/making/editing/RestingPlace.h"

#include "app/interface/widgets/QueltFlatFace.h"
#include "app/making/editing/EditSnapPolicy.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/models/MovingPart.h"
#include "app/space/nodes/EditBounds.h"
#include "base/AlongGround.h"

namespace Quelt::Editing {

using Creator::CreatorEdit;
using Thing = RestingPlace::Thing;
using Found = RestingPlace::Found;

namespace {

constexpr float Far = 60;                    // metres
// A normal with y = 0.7 leans by about 45.6 degrees. Both limits, 0.7 and -0.7, belong to the
// sides, so a surface is exactly one of floor, ceiling and side.
constexpr float Level = 0.7f;                // so much the normal of a floor points up, at least
constexpr float Step = 0.3f, Storey = 1.5f;  // metres: furniture goes up steps and to other floors, not onto tables
constexpr float HeadHeight = 1.9f;           // metres: there one meets walls, but hardly any furniture
constexpr int Layers = 10;                   // surfaces that are looked at one behind the other

bool IsFloor(const CreatorEdit::Met& met) { return met.normal.y > Level; }
bool IsCeiling(Vector3 normal) { return normal.y < -Level; }
bool IsSide(const CreatorEdit::Met& met) { return std::abs(met.normal.y) <= Level; }

Vector3 Sideways(Vector3 way) { return HeadingOf(way, {}); }

// The scale is One because the box is already in metres of the world; the node's own scale would
// count twice.
Bounds AreaOf(const EditPose& pose, const Bounds& box) {
  return box.Transformed(Matrix4::Pose(pose.Position, pose.Rotation, One));
}

Vector3 MiddleOf(const EditPose& pose, const Bounds& box) { return pose.Position + pose.Rotation * box.center(); }

// What can be carried about stands on tables; a chair that is pushed past one stays on the floor.
bool IsFurniture(Vector3 size) { return size.y > 0.7f || std::max(size.x, size.z) > 0.9f; }

bool IsNarrow(Vector3 size) { return std::max(size.x, size.z) < 0.75f; }  // as chairs are

// Not the neck of a bottle.
bool Carries(Vector3 point, Vector3 size, const Thing& thing) {
  constexpr float Widest = 0.15f, Near = 0.05f;  // metres
  constexpr int Enough = 3;
  int held = 0;
  // Looks for floor at four points around, a quarter of the width away but at most 15 cm: 10 cm
  // for a thing 0.4 m wide. One may miss, so a straight edge will do, while at a corner two miss
  // and the place is refused.
  for (const Vector3& side : {Right * size.x, Right * -size.x, Forward * size.z, Forward * -size.z}) {
    const Vector3 beside = point + side.Unit() * std::min(side.Length() / 4, Widest);
    const auto met = CreatorEdit::See({beside + Up * Near, -Up}, 2 * Near, thing.own);
    held += met && IsFloor(*met);
  }
  return held >= Enough;
}

bool IsWall(const CreatorEdit::Met& met, float level, const Thing& thing) {
  constexpr float Before = 0.2f, Behind = 0.4f;  // metres
  const Vector3 out = Sideways(met.normal);
  // Looks back at the surface from at least 1.9 m above the floor. A cupboard of 1.2 m is missed
  // there, a wall is met.
  Vector3 from = met.point + out * Before;
  from.y = std::max(from.y, level + HeadHeight);
  return CreatorEdit::See({from, -out}, Before + Behind, thing.own).has_value();
}

// Beside a wall rather than halfway in it.
void KeepOffWalls(EditPose& pose, const Thing& thing, float level, bool furniture) {
  for (const Vector3& axis : {Right, Up, Forward}) {
    const Vector3 along = Sideways(pose.Rotation * axis);
    if (std::abs((pose.Rotation * axis).y) > 0.5f) continue;
    const float reach = EditSnapPolicy::Reach(pose.Rotation, thing.box, along);
    Vector3 from = MiddleOf(pose, thing.box);
    if (furniture) from.y = std::max(from.y, level + HeadHeight);
    const auto inside = [&](Vector3 way) {
      const auto met = CreatorEdit::See({from, way}, reach, thing.own);
      return met && IsSide(*met) ? reach - Distance(from, met->point) : 0.0f;
    };
    const float ahead = inside(along), behind = inside(-along);
    // Moves only if exactly one end is in a wall: between two walls, leaving one would lead deeper
    // into the other. With a reach of 0.5 and a wall 0.3 ahead of the middle, the thing goes back
    // by 0.2.
    if ((ahead > 0) != (behind > 0)) pose.Position += along * (behind - ahead);
  }
}

// A lamp that hangs from the ceiling ends beside where it was met.
bool GoesOn(const CreatorEdit::Met& met, const Thing& thing) {
  constexpr float Beside = 0.45f, Before = 0.1f;  // metres
  const Vector3 out = Sideways(met.normal), along = Cross(Up, out) * Beside;
  return std::ranges::any_of(std::array{along, -along}, [&](Vector3 aside) {
    const auto next = CreatorEdit::See({met.point + aside + out * Before, -out}, 2 * Before, thing.own);
    return next && IsSide(*next);
  });
}

// With its back, if one is as near as its own half width.
bool PutToWall(EditPose& pose, const Thing& thing, float level) {
  constexpr float Gap = 0.005f, Beside = 0.02f;  // metres
  const Vector3 size = thing.box.size();
  Vector3 from = MiddleOf(pose, thing.box);
  from.y = std::max(from.y, level + HeadHeight);
  // Shrinks to the distance of each wall accepted, so a later direction wins only if it is nearer.
  float nearest = std::max(size.x, size.z) / 2 + Beside;
  CreatorEdit::Surface wall;
  for (const Vector3& way : {Right, -Right, Forward, -Forward}) {
    const auto met = CreatorEdit::See({from, way}, nearest, thing.own);
    if (!met || !IsSide(*met) || !GoesOn(*met, thing)) continue;
    nearest = Distance(from, met->point);
    wall = met;
  }
  if (!wall) return false;
  const Vector3 out = Sideways(wall->normal);
  pose.Rotation = Quaternion::Looking(out);
  const Vector3 place = EditSnapPolicy::Touching(pose.Rotation, thing.box, wall->point + out * Gap, out);
  pose.Position = {place.x, pose.Position.y, place.z};
  return true;
}

// As chairs do.
void TurnToTable(EditPose& pose, const Thing& thing, float level) {
  constexpr float Tallest = 1.3f, Beside = 0.6f, Highest = 0.95f, Lowest = 0.6f;  // metres
  constexpr int Ways = 12;
  const Vector3 size = thing.box.size();
  if (!IsNarrow(size) || size.y > Tallest) return;
  Vector3 from = MiddleOf(pose, thing.box), table;
  from.y = level + Highest;
  // Every 30 degrees a ray falls from 0.95 to 0.6 m above the floor, and the directions in which
  // it meets something are added up. Tables on opposite sides cancel out, and a sum shorter than
  // 0.5 turns nothing.
  for (int i = 0; i < Ways; ++i) {
    const Vector3 way = Quaternion::Around(Up, i * 360.0f / Ways) * Forward;
    const Vector3 there = from + way * (std::max(size.x, size.z) / 2 + Beside);
    if (CreatorEdit::See({there, -Up}, Highest - Lowest, thing.own)) table += way;
  }
  if (table.Length() < 0.5f) return;
  const Vector3 middle = MiddleOf(pose, thing.box);
  pose.Rotation = Quaternion::Looking(table.Unit());
  // The turn goes around the pose's origin, which need not be the middle; this brings the middle
  // back to where it was.
  pose.Position += middle - MiddleOf(pose, thing.box);
}

// A chair can be pushed under the rim of a table, but neither into it nor into another chair.
bool IsTaken(const EditPose& pose, const Thing& thing, float level) {
  constexpr float Overlap = 0.25f, Gap = 0.05f, Table = 0.6f, Lowest = 0.8f, Highest = 1.2f;  // metres
  const Vector3 size = thing.box.size();
  if (size.y < Step) return false;  // a carpet
  // The rays start 0.8 to 1.2 m up and end 0.3 m above the floor, so low steps and carpets are not
  // in the way.
  const float high = std::clamp(size.y, Lowest, Highest);
  const auto stands = [&](Vector3 side, float overlap, float highest) {
    Vector3 from = MiddleOf(pose, thing.box) + pose.Rotation * (side * Max(size / 2 - One * overlap, {}));
    from.y = level + high;
    const auto met = CreatorEdit::See({from, -Up}, high - Step, thing.own);
    return met && met->point.y < level + highest;
  };
  return std::ranges::any_of(std::array{Vector3{}, Right, -Right, Forward, -Forward}, [&](Vector3 side) {
    // Others may reach 25 cm into the box. Narrow things are looked at again 5 cm from their edge,
    // where only what is lower than 0.6 m counts: the seat of another chair does, a table top at
    // 0.75 m doesn't.
    return stands(side, Overlap, high) || (IsNarrow(size) && stands(side, Gap, Table));
  });
}

bool MayHang(const Thing& thing) {
  return thing.hangs || RestingPlace::IsMadeToHang(thing.box) ||
         (thing.node && EditSnapPolicy::IsPanel(thing.box.size()) && UI::QueltFlatFace::Of(*thing.node));
}

// A wall does; the edge of a table doesn't.
bool Holds(const CreatorEdit::Met& met, const Thing& thing) {
  constexpr float Near = 0.1f;  // metres
  // For sides only: at a level ceiling the normal is parallel to Up, and the cross product has no
  // direction. The four points lie a quarter of the longest side away, 0.3 m for a picture of 1.2
  // m, and none may miss.
  const Vector3 size = thing.box.size(), across = Cross(met.normal, Up).Unit(), along = Cross(across, met.normal);
  const float reach = std::max({size.x, size.y, size.z}) / 4;
  return std::ranges::all_of(std::array{across, -across, along, -along}, [&](Vector3 side) {
    return CreatorEdit::See({met.point + side * reach + met.normal * Near, -met.normal}, 2 * Near, thing.own)
        .has_value();
  });
}

Quaternion FacingOut(const Thing& thing, Vector3 normal) {
  const auto heading = [](Vector3 way) { return std::atan2(way.x, way.z) * ToDegrees; };
  const Quaternion& now = thing.pose.Rotation;
  // From wall to wall the thing is only turned around Up, by the difference of the headings, so
  // its tilt stays.
  if (thing.hangs && !IsCeiling(*thing.hangs))
    return Quaternion::Around(Up, heading(normal) - heading(*thing.hangs)) * now;
  if (RestingPlace::IsMadeToHang(thing.box))
    return Quaternion::Looking(Sideways(normal) * (thing.box.center().z < 0 ? -1.0f : 1.0f));
  const Quaternion flat = EditSnapPolicy::Align(now, normal, thing.box.size());
  return thing.node ? UI::QueltFlatFace::Readable(*thing.node, flat, -normal) : flat;
}

Found HangAt(const CreatorEdit::Met& met, const Thing& thing) {
  const bool ceiling = IsCeiling(met.normal);
  if (IsFloor(met) || ceiling != (thing.hangs && IsCeiling(*thing.hangs))) return {};
  if (!ceiling && !Holds(met, thing)) return {};
  EditPose pose = thing.pose;
  if (!ceiling) pose.Rotation = FacingOut(thing, met.normal);
  pose.Position = EditSnapPolicy::Touching(pose.Rotation, thing.box, met.point, met.normal);
  const float down = EditSnapPolicy::Reach(pose.Rotation, thing.box, Up);
  const Vector3 middle = MiddleOf(pose, thing.box);
  // Lifts what would reach through the floor: with 0.5 from the middle to the lower end and the
  // middle 0.4 above the floor, it goes up by 0.1.
  if (const auto floor = CreatorEdit::See({middle, -Up}, down, thing.own); floor && IsFloor(*floor))
    pose.Position.y += floor->point.y + down - middle.y;
  return RestingPlace::Place{pose, met.normal, thing.level};
}

// None before a lamp, which hangs above the floor and holds up nothing.
Found StandBefore(const CreatorEdit::Met& met, const Thing& thing) {
  constexpr float Gap = 0.005f, Low = 0.05f, Behind = 0.3f;  // metres
  const Vector3 out = Sideways(met.normal);
  const float reach = EditSnapPolicy::Reach(thing.pose.Rotation, thing.box, out) + Gap;
  Ray down{met.point + out * reach, -Up};
  for (int i = 0; i < Layers; ++i) {
    const auto below = CreatorEdit::See(down, Far, thing.own);
    if (!below) break;
    if (Found found = IsFloor(*below) ? RestingPlace::On(below->point, thing) : std::nullopt) {
      // The side must still be there 5 cm above the floor that was found. Otherwise it ends higher
      // up, and the thing would stand below it, not before it.
      const bool isHeld = CreatorEdit::See({below->point + Up * Low, -out}, reach + Behind, thing.own).has_value();
      return isHeld ? found : std::nullopt;
    }
    down.origin = below->point - Up * Gap;
  }
  return {};
}

}  // namespace

// ---- the thing

float Thing::Lowest() const { return AreaOf(pose, box).min.y; }

bool RestingPlace::IsMadeToStand(const Bounds& box) {
  return std::abs(box.min.y) < 0.02f * std::max(box.size().y, 0.5f) && !IsMadeToHang(box);
}

bool RestingPlace::IsMadeToHang(const Bounds& box) {
  constexpr float Gap = 0.05f;  // metres, behind its back
  const Vector3 size = box.size();
  // A picture from 0 to 0.04 in z and from -0.3 to 0.3 in y passes: its back may be off by 1 cm,
  // and more than a fifth of its height lies below and above the origin. With the origin at its
  // foot it fails.
  const float inside = std::max(0.05f * size.z, 0.01f);  // what is thin is measured a little thicker
  const bool hasBack = (box.min.z > -inside && box.min.z < Gap) || (box.max.z < inside && box.max.z > -Gap);
  return size.z > 0.03f && hasBack && box.min.y < -0.2f * size.y && box.max.y > 0.2f * size.y;
}

Thing RestingPlace::Of(const Node& node, Skips own) {
  constexpr float Thinnest = 0.02f, Near = 0.08f;  // metres
  Thing thing{.pose = EditPose::Of(node), .own = std::move(own), .node = &node};
  const EditPose& pose = thing.pose;
  const Bounds drawn = EditBounds::Exact(Matrix4::Pose(pose.Position, pose.Rotation, One).Inverse(), node);
  const Vector3 centre = drawn.Empty() ? Vector3{} : drawn.center(), half = Max(drawn.size(), One * Thinnest) / 2;
  thing.box = {centre - half, centre + half};
  const Vector3 middle = MiddleOf(pose, thing.box);
  const auto floor = CreatorEdit::See({middle, -Up}, Far, thing.own);
  const bool isAbove = floor && IsFloor(*floor);
  thing.level = isAbove ? floor->point.y : thing.Lowest();
  // A floor less than 8 cm below the lowest corner, or above that corner, means that the thing
  // stands. Otherwise six directions are searched for something that it hangs at.
  if (isAbove && thing.level > thing.Lowest() - Near) return thing;
  float nearest = Near;
  for (const Vector3& axis : {Right, -Right, Forward, -Forward, Up, -Up}) {
    const Vector3 way = pose.Rotation * axis;
    const float reach = EditSnapPolicy::Reach(pose.Rotation, thing.box, way);
    const auto met = CreatorEdit::See({middle, way}, reach + nearest, thing.own);
    if (!met || IsFloor(*met)) continue;
    // A surface inside the box counts as gap 0. The gap limits the rays that follow, so a farther
    // surface can't replace a nearer one.
    nearest = std::max(Distance(middle, met->point) - reach, 0.0f);
    thing.hangs = met->normal;
  }
  return thing;
}

// ---- places

bool RestingPlace::IsOnTable(float height, float level) { return height > level + Step && height < level + Storey; }

Found RestingPlace::On(Vector3 point, const Thing& thing) {
  const Vector3 size = AreaOf(thing.pose, thing.box).size();
  const bool furniture = IsFurniture(size);
  // With level 0, furniture may go to 0.2 or 2.8 m, but not to 0.75.
  if (furniture && IsOnTable(point.y, thing.level)) return {};
  if (!furniture && !Carries(point, size, thing)) return {};
  EditPose pose = thing.pose;
  if (thing.hangs) pose.Rotation = EditSnapPolicy::Align(pose.Rotation, Up, thing.box.size());
  pose.Position = EditSnapPolicy::Touching(pose.Rotation, thing.box, point, Up);
  // The order matters: these turns change how far the box reaches, so walls are kept off
  // afterwards, and IsTaken judges the final pose.
  if (furniture && thing.isNew && !PutToWall(pose, thing, point.y)) TurnToTable(pose, thing, point.y);
  KeepOffWalls(pose, thing, point.y, furniture);
  if (furniture && IsTaken(pose, thing, point.y)) return {};
  return RestingPlace::Place{pose, {}, point.y};
}

namespace {

// On this side of what stands there already.
Found Before(Vector3 taken, Vector3 eye, const Thing& thing) {
  constexpr float Farthest = 1.5f, By = 0.1f, Above = 0.2f;  // metres
  const Vector3 nearer = Sideways(eye - taken);
  // Comes towards the eye in steps of 10 cm. The ground may lie up to 20 cm higher or lower than
  // the taken point, so a low step doesn't end the search.
  for (float away = By; away < Farthest; away += By) {
    const auto ground = CreatorEdit::See({taken + nearer * away + Up * Above, -Up}, 2 * Above, thing.own);
    if (!ground || !IsFloor(*ground)) continue;
    const Found found = RestingPlace::On(ground->point, thing);
    if (found && RestingPlace::IsSeenFrom(eye, found->pose, thing)) return found;
  }
  return {};
}

}  // namespace

bool RestingPlace::IsSeenFrom(Vector3 eye, const EditPose& pose, const Thing& thing) {
  constexpr float Share = 0.8f;  // of the way to its edges
  const Bounds area = AreaOf(pose, thing.box);
  const Vector3 middle = area.center(), half = area.size() * (Share / 2),
                side = Cross(Up, Sideways(middle - eye)) * std::min(half.x, half.z);
  // One free line of sight is enough. For a thing 1 m high the upper point lies 0.4 m above the
  // middle.
  return std::ranges::any_of(std::array{middle, middle + Up * half.y, middle + side, middle - side}, [&](Vector3 part) {
    const Vector3 way = part - eye;
    return !CreatorEdit::See({eye, way.Unit()}, way.Length(), thing.own);
  });
}

Found RestingPlace::Along(const Ray& foot, const Ray& back, const Thing& thing) {
  constexpr float Behind = 0.005f;
  if (MayHang(thing)) {
    const auto met = CreatorEdit::See(back, Far, thing.own);
    if (Found found = met ? HangAt(*met, thing) : std::nullopt) return found;
    if (thing.hangs && IsCeiling(*thing.hangs) && !(met && IsFloor(*met))) return {};  // a lamp above stays there
  }
  const bool furniture = IsFurniture(AreaOf(thing.pose, thing.box).size());
  Found before;
  std::optional<Vector3> taken;
  Ray rest = foot;
  for (int i = 0; i < Layers; ++i) {
    const auto met = CreatorEdit::See(rest, Far, thing.own);
    if (!met) break;
    rest.origin = met->point + foot.direction * Behind;
    if (IsFloor(*met)) {
      if (Found found = On(met->point, thing); found && IsSeenFrom(foot.origin, found->pose, thing)) return found;
      // Remembers the last floor near the thing's own level that was refused or out of sight, for
      // Before to start from.
      if (furniture && met->point.y < thing.level + Step) taken = met->point;
    } else if (IsSide(*met)) {
      const Found held = StandBefore(*met, thing);
      if (!before) before = held;
      // A small thing stops at the first side it can stand before. Furniture looks on behind
      // tables and cupboards until it meets a wall, while `before` keeps the first place.
      if (held && (!furniture || IsWall(*met, held->level, thing))) break;
    }
  }
  if (before && IsSeenFrom(foot.origin, before->pose, thing)) return before;
  return taken ? Before(*taken, foot.origin, thing) : std::nullopt;
}

// ---- nothing stays where nobody finds it

namespace {

// By how many surfaces a point lies deeper than the open air on that side.
int DepthFrom(Vector3 way, Vector3 point, const RestingPlace::Skips& skips) {
  constexpr float Away = 20, Behind = 0.001f;  // metres
  const auto count = [&](Ray ray) {
    float left = Away;
    int met = 0;
    for (; met < Layers; ++met) {
      const auto next = CreatorEdit::See(ray, left, skips);
      if (!next) break;
      const float gone = Distance(ray.origin, next->point) + Behind;
      ray.origin = ray.At(gone);
      left -= gone;
    }
    return met;
  };
  // Surfaces on the way in from 20 m, less those on the way out. What is met both ways cancels
  // out: 3 inwards and 2 outwards give 1, and above 0 the point counts as covered on that side.
  return count({point + way * Away, -way}) - count({point, way});
}

bool IsHidden(Vector3 point, const RestingPlace::Skips& skips) {
  if (DepthFrom(Up, point, skips) <= 0) return false;
  // With no surface below, a cover overhead is enough to be hidden. Otherwise the point must be
  // covered sideways too, so a place under an open table isn't hidden.
  const bool isUnderground = !CreatorEdit::See({point, -Up}, Far, skips);
  return isUnderground || (DepthFrom(Right, point, skips) > 0 && DepthFrom(Forward, point, skips) > 0);
}

bool IsHidden(const EditPose& pose, const Thing& thing, const RestingPlace::Skips& skips) {
  constexpr float Share = 0.45f;  // nearly at its sides
  const Vector3 middle = MiddleOf(pose, thing.box), size = thing.box.size();
  return std::ranges::all_of(std::array{Vector3{}, Up, -Up, Right, -Right, Forward, -Forward}, [&](Vector3 side) {
    return IsHidden(middle + pose.Rotation * (side * size) * Share, skips);
  });
}

}  // namespace

std::optional<EditPose> RestingPlace::OutOfHiding(const Thing& thing) {
  constexpr float Above = 20, Behind = 0.001f;  // metres
  // A chest or a drawer can be opened.
  const Skips skips = [&thing](const Node& node) {
    const auto* element = node.Above<RuntimeMadeObject>();
    return (thing.own && thing.own(node)) || (element && Creator::MovingPart::AnyBelow(element->node()));
  };
  if (!IsHidden(thing.pose, thing, skips)) return {};
  const Vector3 middle = MiddleOf(thing.pose, thing.box);
  std::vector<Vector3> floors;  // above it, the highest first
  for (Ray down{middle + Up * Above, -Up}; floors.size() < Layers;) {
    const auto met = CreatorEdit::See(down, down.origin.y - middle.y, skips);
    if (!met) break;
    if (IsFloor(*met)) floors.push_back(met->point);
    down.origin = met->point - Up * Behind;
  }
  // The lowest floor comes first, being the nearest to the thing. It may be inside something
  // itself, so the pose there is tested again; if none is free, there is no place.
  for (auto floor = floors.rbegin(); floor != floors.rend(); ++floor) {
    EditPose pose = thing.pose;
    pose.Position = EditSnapPolicy::Touching(pose.Rotation, thing.box, *floor, Up);
    if (!IsHidden(pose, thing, skips)) return pose;
  }
  return {};
}

}  // namespace Quelt::Editing
