/*
 * Draws, on late frames while the creator markers are shown, the collision shapes below a node as
 * lines and a faint fill. OnLateFrame renews the list of colliders when it may be out of date and
 * hands the active ones to Draw, which picks a way by kind; the ways end in Line and Fill. Those
 * two read through_, so Draw has to set it first. What is costly to build, the capsule mesh and
 * the traced edges, stays in the Item between frames.
 */
#include "app/making/inspector/HullOutline.h"

#include "app/making/inspector/HullHandles.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Clock.h"

using Quelt::Creator::CreatorMarkers;
using Quelt::UI::ColorRole;

namespace {

constexpr double LooksEvery = 0.25;  // seconds

struct Paints {
  Own<Material> halo, line[2], fill[2];  // for what stops people, and for what they walk through
};

// Makes the materials on the first call and hands out the same ones later; a set halo stands for
// the whole set. Its queue of 3040 comes before the 3041 of the lines, so the narrower coloured
// line lies on top of its dark rim.
const Paints& Ready() {
  static PerRun<Paints> kept;
  if (kept->halo) return *kept;
  const auto make = [](const char* shader, Color colour, float alpha, float width, int queue) {
    Own<Material> made = Material::Of(shader);
    made->SetColor(colour.WithAlpha(alpha));
    if (width > 0) made->Set("_Width", width);
    made->SetQueue(queue);
    return made;
  };
  const Color solid = CreatorMarkers::Theme(ColorRole::Success, {0.2f, 0.83f, 0.6f}),
              through = CreatorMarkers::Theme(ColorRole::Info, {0.38f, 0.65f, 0.98f});
  constexpr const char *Line = "QUELT/ColliderLine", *Fill = "QUELT/ColliderFill";
  *kept = {make(Line, CreatorMarkers::Theme(ColorRole::Background, {0.13f, 0.17f, 0.22f}), 0.55f, 5.5f, 3040),
           {make(Line, solid, 1, 2.5f, 3041), make(Line, through, 1, 2.5f, 3041)},
           {make(Fill, solid, 0.09f, 0, -1), make(Fill, through, 0.09f, 0, -1)}};
  return *kept;
}

float Most(Vector3 v) { return std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)}); }

}  // namespace

// The component itself is the switch, as Shown() only asks whether the node has one.
void HullOutline::Show(Node& thing, bool shown) {
  if (shown) {
    thing.Need<HullOutline>();
    Quelt::Creator::HullHandles::Ensure();
  } else if (auto* outline = thing.Get<HullOutline>()) {
    DestroyNow(*outline);
  }
}

void HullOutline::OnLateFrame() {
  if (!CreatorMarkers::Shown()) return;
  // A destroyed collider or a changed tree size calls for a new list at once. The timer catches
  // what neither tells, such as a collider added to a node that was there already.
  const bool gone = std::ranges::any_of(items_, [](const Item& item) { return !item.collider; });
  if (gone || treeSize_ != node().TreeSize() || Clock::RealTime() >= nextList_) List();
  for (Item& item : items_) {
    if (item.collider && item.collider->ActiveAndEnabled()) Draw(item);
  }
}

void HullOutline::List() {
  treeSize_ = node().TreeSize();
  nextList_ = Clock::RealTime() + LooksEvery;
  std::vector<Collider*> found = node().AllBelow<Collider>();
  std::erase_if(found, [&](const Collider* one) {
    return one->kind() == Collider::Kind::None || one->kind() == Collider::Kind::Mover ||
           one->node().Above<EditExcludeFromBounds>() || !RuntimeMadeObject::Holds(node(), *one);
  });
  // With the same colliders in the same order the items stay, and with them the pill meshes and
  // traces they hold.
  if (std::ranges::equal(found, items_, {}, {}, [](const Item& item) { return item.collider.Get(); })) return;
  items_.clear();
  for (Collider* one : found) items_.push_back({*one, nullptr, nullptr, nullptr, 0, 0});
}

void HullOutline::Line(const Own<Mesh>& lines, const Matrix4& at) const {
  DrawOnce(lines, Ready().halo, at);
  DrawOnce(lines, Ready().line[through_], at);
}

void HullOutline::Fill(const Own<Mesh>& fill, const Matrix4& at) const { DrawOnce(fill, Ready().fill[through_], at); }

void HullOutline::Draw(Item& item) {
  const Collider& shape = *item.collider;
  through_ = shape.trigger();
  switch (shape.kind()) {
    case Collider::Kind::Box: {
      const Matrix4 at = shape.node().world() * Matrix4::Pose(shape.center(), {}, shape.size());
      Line(HullLines::Box(), at);
      return Fill(Mesh::Box(), at);
    }
    case Collider::Kind::Ball: return DrawBall(shape);
    case Collider::Kind::Capsule: return DrawPill(item);
    default: return DrawMesh(item);
  }
}

void HullOutline::DrawBall(const Collider& ball) {
  const Vector3 centre = ball.node().world().Point(ball.center());
  const Quaternion turn = ball.node().rotation();
  // A ball stays round under uneven scale: the greatest side counts, whatever its sign. Radius 0.5
  // under scale (1, -3, 2) gives 1.5.
  const float radius = ball.radius() * Most(ball.node().worldScale());
  const auto circle = [&](Quaternion turned) {
    Line(HullLines::Circle(), Matrix4::Pose(centre, turned, One * radius));
  };
  circle(turn);
  circle(turn * Quaternion::Around(Right, 90));
  circle(turn * Quaternion::Around(Forward, 90));
  if (const Camera* eye = Camera::Main()) {  // and the rim that one sees
    const Vector3 way = eye->node().position() - centre;
    // With the eye at the centre there is no direction to face. Seen from straight above or below,
    // Up would run nearly along the view, so Forward takes its place. The quarter turn then points
    // the circle's axis at the eye.
    if (way.LengthSquared() > 1e-8f)
      circle(Quaternion::Looking(way.Unit(), std::abs(way.Unit().y) > 0.99f ? Forward : Up) *
             Quaternion::Around(Right, 90));
  }
  Fill(Mesh::Sphere(), Matrix4::Pose(centre, turn, One * (2 * radius)));
}

void HullOutline::DrawPill(Item& item) {
  const Collider& pill = *item.collider;
  const Vector3 scale = pill.node().worldScale(), s{std::abs(scale.x), std::abs(scale.y), std::abs(scale.z)};
  // Indexed by the pill's axis, x, y or z: the larger scale across it, the scale along it, and the
  // turn that brings Up onto it.
  const float wide[]{std::max(s.y, s.z), std::max(s.x, s.z), std::max(s.x, s.y)}, along[]{s.x, s.y, s.z};
  const Quaternion tips[]{Quaternion::Around(Forward, -90), {}, Quaternion::Around(Right, 90)};
  const auto axis = static_cast<size_t>(pill.axis());
  // Axis y, scale (2, 3, 1), radius 0.5 and height 2 give radius 1, half 3 and straight 2. Half is
  // at least the radius, so a short pill becomes a ball with straight 0 and no sides.
  const float radius = wide[axis] * pill.radius(), half = std::max(radius, along[axis] * pill.height() / 2);
  const Vector3 middle = pill.node().world().Point(pill.center());
  const Quaternion turn = pill.node().rotation() * tips[axis];
  const float straight = half - radius;
  for (float end : {1.0f, -1.0f}) {
    const Vector3 at = middle + turn * Up * (straight * end);
    Line(HullLines::Circle(), Matrix4::Pose(at, turn, One * radius));
    Line(HullLines::Dome(), Matrix4::Pose(at, end > 0 ? turn : turn * Quaternion::Around(Right, 180), One * radius));
  }
  if (straight > 1e-4f) Line(HullLines::PillSides(), Matrix4::Pose(middle, turn, {radius, straight, radius}));
  // The fill is made to measure, since stretching one capsule would spoil its round ends. It is
  // built again only when a measure moves by more than a millionth.
  if (!item.pill || std::abs(item.radius - radius) > 1e-6f * radius || std::abs(item.half - half) > 1e-6f * half) {
    item.pill = Mesh::MakeCapsule(radius, 2 * half, 24);
    item.radius = radius;
    item.half = half;
  }
  Fill(item.pill, Matrix4::Pose(middle, turn));
}

// Its box, until its edges are found.
void HullOutline::DrawMesh(Item& item) {
  const Collider& shape = *item.collider;
  if (!shape.mesh()) return;
  if (item.traced != shape.mesh().get()) {
    item.traced = shape.mesh().get();
    item.trace = HullTrace::Of(shape.mesh(), shape.kind() == Collider::Kind::Convex);
  }
  const Matrix4& at = shape.node().world();
  if (item.trace->lines && !item.trace->lines->positions.empty()) {
    Line(item.trace->lines, at);
    const auto* part = shape.node().Get<Renderer>();
    // Without a fill of its own the trace borrows the mesh that is seen, if that mesh's solid form
    // is the very one the collider uses.
    if (item.trace->fill)
      Fill(item.trace->fill, at);
    else if (part && part->mesh() && part->mesh()->Solid() == shape.mesh())
      Fill(part->mesh(), at);
    return;
  }
  const Bounds box = shape.bounds();
  if (box.Empty()) return;
  // These bounds are in world space already, so neither a turn nor the node's matrix is added.
  const Matrix4 around = Matrix4::Pose(box.center(), {}, box.size());
  Line(HullLines::Box(), around);
  Fill(Mesh::Box(), around);
}
