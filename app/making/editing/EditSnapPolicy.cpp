/*
 * Finds a surface near a box that is moved and works out the pose in which the box touches it. One
 * Settle casts rays down and towards a given direction, then hands the nearest hit to the other,
 * which decides by the flags and the distance whether to take it. The rotation is settled before
 * the position, because how far the box reaches towards a surface depends on how it is turned.
 */
#include "app/making/editing/EditSnapPolicy.h"

#include "app/making/editing/handles/EditGizmoDrag.h"
#include "app/making/editing/state/EditTarget.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"

namespace Quelt::Editing {

namespace {

constexpr float WallDegrees = 40, PanelRatio = 4, LookMetres = 2.5f;

bool Has(EditSnapTo to, EditSnapTo one) { return int(to) & int(one); }

// The cosine of 40 degrees is about 0.77, so a surface is a wall once its normal leans more than
// 40 degrees from the vertical. A ceiling, with a y of -1, is none.
bool IsWall(Vector3 normal) { return std::abs(normal.Unit().y) < std::cos(WallDegrees * ToRadians); }

Vector3 AxisOf(int which) { return which == 0 ? Right : which == 1 ? Up : Forward; }

// The thin axis of something flat; below 0 where it isn't.
int ThinAxis(Vector3 size) {
  // For {1, 0.7, 0.1} the thin axis is 2, and as 0.7 is at least 4 * 0.1 it counts as flat. A cube
  // gives -1.
  const int thin = size.z < std::min(size.x, size.y) ? 2 : size.y < size.x ? 1 : 0;
  const float others = std::min(size[(thin + 1) % 3], size[(thin + 2) % 3]);
  return others >= size[thin] * PanelRatio ? thin : -1;
}

Quaternion Upright(Quaternion facing) {
  // Keeps just the heading. Where forward points straight up or down it has none, and the thing's
  // own up axis, which is then level, gives it.
  for (Vector3 axis : {Forward, Up}) {
    Vector3 level = facing * axis;
    level.y = 0;
    if (level.Length() >= 0.001f) return Quaternion::Looking(level.Unit());
  }
  return facing;
}

// Flat on a wall, with its most upright side up.
Quaternion FaceOut(Quaternion facing, Vector3 normal, int thin) {
  Vector3 out = facing * AxisOf(thin);
  // Takes whichever face already looks away from the wall, so the turn is never more than a
  // quarter.
  if (Dot(out, normal) < 0) out = -out;
  const Quaternion flat = Quaternion::Between(out, normal) * facing;
  Vector3 upright;
  for (int axis = 0; axis < 3; ++axis) {
    const Vector3 way = flat * AxisOf(axis);
    // Of the two axes that lie in the wall, the one nearer to the vertical wins; it is then
    // flipped if it points down.
    if (axis != thin && std::abs(way.y) > std::abs(upright.y)) upright = way;
  }
  if (upright.y < 0) upright = -upright;
  // Up, laid into the plane of the wall. It vanishes for a level surface, where no direction is
  // upright.
  const Vector3 up = Up - normal * Dot(Up, normal);
  return up.Length() < 0.001f ? flat : Quaternion::Between(upright, up.Unit()) * flat;
}

// A thing on a surface keeps its distance to it.
Vector3 OnGrid(Vector3 place, float grid, Vector3 keep) {
  Vector3 rounded = SnapTo(place, grid);
  if (keep == Vector3{}) return rounded;
  const Vector3 a{std::abs(keep.x), std::abs(keep.y), std::abs(keep.z)};
  // The axis nearest to the normal isn't rounded: on a floor x and z go to the grid and y stays,
  // or the thing would sink in or hover.
  const int axis = a.x >= a.y && a.x >= a.z ? 0 : a.y >= a.z ? 1 : 2;
  rounded[axis] = place[axis];
  return rounded;
}

void Look(Vector3 from, Vector3 direction, float reach, const Node* ignore,
          std::optional<EditSnapPolicy::Surface>& best) {
  std::array<Physics::Hit, 16> hits;
  // The cast starts 5 cm back, so that a surface right at `from` is still met.
  const size_t count = Physics::CastAll({from - direction * 0.05f, direction}, hits, reach + LookMetres,
                                        {Physics::Filter::All, Physics::Filter::Count});
  for (const Physics::Hit& hit : std::span(hits).first(count)) {
    const Node& thing = hit.collider->node();
    // Leaves out faces that look along the ray, the ignored thing with all below it, and players.
    if (Dot(hit.normal, direction) >= 0 || (ignore && thing.IsBelow(*ignore)) || thing.Above<PlayerNetworkSetup>())
      continue;
    // Things in a hand are no ground: they may be selected together with this one, and move along.
    if (const auto* carried = thing.Above<QueltNetworkTransform>(); carried && carried->IsHeld()) continue;
    const bool placed = thing.Above<IEditTarget>();
    // Triggers are no ground, unless they belong to a placed thing.
    if (hit.collider->trigger() && !placed) continue;
    const float distance = Distance(from, hit.point);
    // `best` outlives the call, so a second look replaces it only with something nearer.
    if (!best || distance < best->Distance) best = {hit.point, hit.normal, distance, placed};
  }
}

}  // namespace

bool EditSnapPolicy::IsPanel(Vector3 size) { return ThinAxis(size) >= 0; }

float EditSnapPolicy::Reach(Quaternion turn, const Bounds& box, Vector3 way) {
  const Vector3 half = box.size() / 2;
  float reach = 0;
  // Adds up what each half side contributes along `way`. A box of 2 x 1 x 1 reaches 0.5 upwards,
  // and 1 when it stands on its end.
  for (int axis = 0; axis < 3; ++axis) reach += std::abs(half[axis] * Dot(way, turn * AxisOf(axis)));
  return reach;
}

Vector3 EditSnapPolicy::Touching(Quaternion turn, const Bounds& box, Vector3 point, Vector3 outwards) {
  // The place of a thing needn't be the middle of its box, so the turned centre is taken off
  // again.
  return point + outwards * Reach(turn, box, outwards) - turn * box.center();
}

Quaternion EditSnapPolicy::Align(Quaternion facing, Vector3 normal, Vector3 size) {
  // On floors and ceilings things stand upright. On walls only flat things turn; others keep their
  // facing.
  if (!IsWall(normal)) return Upright(facing);
  const int thin = ThinAxis(size);
  return thin < 0 ? facing : FaceOut(facing, normal, thin);
}

EditSnapPolicy::Placement EditSnapPolicy::Settle(Vector3 loose, Quaternion facing, const Bounds& box,
                                                 const std::optional<Surface>& found, EditSnapTo to, float grid) {
  const bool rounds = Has(to, EditSnapTo::Grid) && grid > 0.0001f;
  if (found && Has(to, found->IsPlaced ? EditSnapTo::Placed : EditSnapTo::Shell)) {
    const Quaternion turn = Has(to, EditSnapTo::Surface) ? Align(facing, found->Normal, box.size()) : facing;
    // How far the thing's own place lies from the surface when they touch: 0 for a box with its
    // origin at its foot, 0.5 for one 1 m high with its origin in the middle.
    const float drop = Reach(turn, box, found->Normal) - Dot(found->Normal, turn * box.center());
    // Compares the gap and not the distance: at 1 m with a drop of 0.5 the gap is 0.5, and it
    // snaps.
    if (found->Distance - drop <= ReachMetres) {
      const Vector3 place = found->Point + found->Normal * drop;
      return {rounds ? OnGrid(place, grid, found->Normal) : place, turn, true};
    }
  }
  return {rounds ? OnGrid(loose, grid, {}) : loose, facing, false};
}

EditSnapPolicy::Placement EditSnapPolicy::Settle(Vector3 loose, Quaternion facing, const Bounds& box,
                                                 const Node* ignore, float grid, Vector3 towards) {
  const EditSnapTo to = EditSurfaceSnap::To();
  if (to == EditSnapTo::None) return {loose, facing, false};
  const Vector3 from = loose + facing * box.center();
  const float reach = box.size().Length() / 2;
  std::optional<Surface> best;
  Look(from, -Up, reach, ignore, best);
  if (towards.Length() > 0.01f) Look(from, towards.Unit(), reach, ignore, best);
  // The rays started at the middle of the box, but the drop is counted from the thing's own place,
  // so the distance has to be as well.
  if (best) best->Distance = Distance(loose, best->Point);
  return Settle(loose, facing, box, best, to, grid);
}

}  // namespace Quelt::Editing
