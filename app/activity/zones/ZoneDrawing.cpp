/*
 * Draws a zone as a child node of it, in one way for those who edit and in another for those who
 * play. Update works out the wanted Look, rebuilds the whole drawing if it differs from the last
 * one or Redraw asked for it, and then fits the drawing to the zone. Whatever the drawing depends
 * on must therefore be part of Look, or its change must call for a redraw. The meshes and lines
 * are made in metres around the zone's origin, from its outline.
 */
#include "app/activity/zones/ZoneDrawing.h"

#include "app/activity/zones/Polygon.h"
#include "app/activity/zones/QueltZone.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/activity/zones/ZoneState.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/marks/EditSeeThrough.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/FadesNear.h"
#include "app/making/panels/NameWithMore.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "engine/physics/Collider.h"

namespace Quelt::Creator {

namespace {
constexpr float AboveFloor = 0.03f, LineWidth = 0.04f, UprightWidth = 0.025f;  // metres
constexpr size_t UprightsOfCircle = 4;
}  // namespace

ZoneDrawing::ZoneDrawing(QueltZone& zone) : zone_(zone) {
  UI::QueltLoc::Changed().Listen(this, &ZoneDrawing::Redraw);  // its size stands there in words
}

ZoneDrawing::~ZoneDrawing() {
  if (drawing_) Destroy(*drawing_);
}

ZoneDrawing::Look ZoneDrawing::Wanted() const {
  Look look;
  look.editing = CreatorMarkers::Shown();
  if (look.editing) {
    look.selected = QueltEditPresenter::IsSelected(zone_.node());
  } else {
    const std::string& shown = zone_.block().shown;
    // Returns before the colour is set, so a hidden zone that changes colour causes no rebuilding.
    if (shown == ZoneBlock::Hidden || !ZoneState::IsOn(&zone_)) return look;
    // A value that isn't known is drawn as an outline.
    look.shown = shown == ZoneBlock::OnFloor ? ZoneBlock::OnFloor : ZoneBlock::Outlined;
    look.standsInIt = QueltZonePresence::AmIn(&zone_);
  }
  look.colour = zone_.Colour();
  return look;
}

void ZoneDrawing::Update() {
  const Look look = Wanted();
  // The flag is cleared in the same step that reads it, so one request gives one rebuild.
  if (std::exchange(redraw_, false) || look != look_) {
    look_ = look;
    // One can click it while one edits. In play nobody bumps into the words that only mark its place.
    for (Collider* collider : zone_.node().AllBelow<Collider>()) collider->SetEnabled(look.editing);
    if (drawing_) Destroy(*drawing_);
    drawing_ = nullptr;
    if (look.editing || !look.shown.empty()) {
      drawing_ = zone_.node().AddChild("ZoneDrawing");
      drawing_->Add<QueltTraitsExempt>();
      drawing_->Add<EditExcludeFromBounds>();
      drawing_->Add<EditNoOutline>();
      look.editing ? DrawForMakers(look) : DrawForPlayers(look);
    }
  }
  // Also without a rebuild, because the element can be scaled or turned while the Look stays the
  // same.
  if (drawing_) Place();
}

// As large as it says, whatever became of the element.
void ZoneDrawing::Place() {
  const Vector3 scale = zone_.node().worldScale();
  // Undoes the scale of the parent: an element scaled by 2 gives its drawing 0.5. The lower limit
  // prevents a division by zero for a flattened element.
  const auto share = [](float by) { return 1 / std::max(std::abs(by), 0.0001f); };
  const Vector3 size{share(scale.x), share(scale.y), share(scale.z)};
  if (const Vector3 now = drawing_->localScale(); (now - size).LengthSquared() > 1e-10f) drawing_->SetLocalScale(size);
  const Quaternion turn = zone_.Turn();
  // A quaternion and its negative are the same turn, hence the absolute value. Differences below
  // about a twentieth of a degree are left alone, so an unchanged drawing isn't written to in each
  // frame.
  if (std::abs(Dot(drawing_->rotation(), turn)) < 0.9999999f) drawing_->SetRotation(turn);
}

// Until it is selected, it lies flat on the floor: its walls would tint all that is behind them.
void ZoneDrawing::DrawForMakers(const Look& look) {
  constexpr float OverFloor = 0.35f, OverTop = 0.4f;                       // metres: of its name
  const Color line = look.colour.WithAlpha(look.selected ? 0.95f : 0.3f);  // or it would look selected
  const Color volume = look.colour.WithAlpha(look.selected ? 0.16f : 0.08f);
  // Unselected, the height equals the lower level, and DrawFilled then makes just a flat floor.
  const float height = look.selected ? zone_.Height() : AboveFloor;
  DrawLoop(AboveFloor, line);
  if (look.selected && zone_.block().shape.kind == ZoneShape::Sphere) {
    // The height of a sphere is its diameter, so it serves as the scale, and half of it as the
    // middle.
    CreatorMarkers::Part(*drawing_, Mesh::Sphere(), Up * (height / 2), {}, One * height, volume).Add<EditSeeThrough>();
  } else {
    DrawFilled("ZoneVolume", AboveFloor, height, volume);
    // There is no such child if the outline has fewer than 3 corners.
    if (Node* filled = drawing_->Child("ZoneVolume")) filled->Add<EditSeeThrough>();
    if (look.selected) DrawEdges(height, line);
  }
  // The name of a selected box 3 metres high hangs at 3.4; unselected it is at 0.38, just over the
  // flat floor.
  const Vector3 above = Up * (height + (look.selected ? OverTop : OverFloor));
  NameWithMore::Say(CreatorMarkers::Name(*drawing_, zone_.Name(), above, 2.2f), zone_.Name(),
                    " · " + zone_.SizeWords());
  if (look.selected) return;
  // The drawing stays until the frame ends, also where the zone is gone.
  drawing_->Add<FadesNear>().away = [zone = Ref<QueltZone>(zone_)](Vector3 eye) {
    return zone ? zone->AwayFrom(eye) : FadesNear::Whole;
  };
}

void ZoneDrawing::DrawEdges(float height, Color colour) {
  DrawLoop(height, colour);
  const std::vector<Vector2> outline = zone_.Outline();
  // A cylinder has 40 corners and no real edges, so it gets uprights at 0, 10, 20 and 30 only.
  // Other shapes get one at each corner. Spheres don't come here.
  const size_t step = zone_.block().shape.kind == ZoneShape::Cylinder ? outline.size() / UprightsOfCircle : 1;
  for (size_t i = 0; i < outline.size(); i += step) {
    LineRenderer& upright = CreatorMarkers::Line(*drawing_, colour, UprightWidth);
    upright.SetLook({.startWidth = UprightWidth, .endWidth = UprightWidth, .inWorld = false});
    upright.SetPoints({{outline[i].x, 0, outline[i].y}, {outline[i].x, height, outline[i].y}});
  }
}

void ZoneDrawing::DrawForPlayers(const Look& look) {
  const bool floor = look.shown == ZoneBlock::OnFloor;
  drawing_->Add<UI::QueltPaper>();  // it lies among light cards, on oak and on lawn
  const Color colour = UI::QueltPaper::Legible(*drawing_, look.colour);
  // The nearest side may lie below the picture: the floor says whether one stands inside.
  if (floor || look.standsInIt)
    DrawFilled("ZoneFloor", AboveFloor, AboveFloor, colour.WithAlpha(look.standsInIt ? 0.28f : 0.14f));
  DrawLoop(AboveFloor, colour.WithAlpha(floor ? 0.6f : 0.8f));
}

void ZoneDrawing::DrawLoop(float height, Color colour) {
  std::vector<Vector3> points;
  for (Vector2 corner : zone_.Outline()) points.push_back({corner.x, height, corner.y});
  if (points.size() < 2) return;
  LineRenderer& loop = CreatorMarkers::Line(*drawing_, colour, LineWidth);
  loop.SetLook({.startWidth = LineWidth, .endWidth = LineWidth, .corners = 4, .closed = true, .inWorld = false});
  loop.SetPoints(std::move(points));
}

// All between two heights; with the same for both only the floor. Whoever stands inside sees the space in its own
// colours: walls and top show from outside alone.
void ZoneDrawing::DrawFilled(const char* name, float from, float to, Color colour) {
  std::vector<Vector2> outline = zone_.Outline();
  if (outline.size() < 3) return;
  // Twice the signed area of a triangle, in x and z; its sign says which way round the corners go.
  const auto turn = [](Vector2 a, Vector2 b, Vector2 c) {
    return (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
  };
  float around = 0;
  for (size_t i = 0; i < outline.size(); ++i) around += turn({}, outline[i], outline[(i + 1) % outline.size()]);
  // Outlines come in either direction, and the walls below face outwards only if it is negative. A
  // box 4 by 4 sums to 32 and is reversed; the circle is negative already.
  if (around > 0) std::ranges::reverse(outline);
  auto mesh = Make<Mesh>(name);
  std::vector<uint32_t> triangles;
  const auto add = [&](uint32_t a, uint32_t b, uint32_t c) { triangles.insert(triangles.end(), {a, b, c}); };
  for (const float height : {from, to}) {
    const auto first = static_cast<uint32_t>(mesh->positions.size());
    for (Vector2 corner : outline) mesh->positions.push_back({corner.x, height, corner.y});
    for (auto [a, b, c] : Polygon::Triangles(outline)) {
      // Each triangle is brought to the direction that faces up, whatever order the polygon gave
      // it.
      if (turn(outline[a], outline[b], outline[c]) > 0) std::swap(b, c);
      add(first + a, first + b, first + c);
      // The floor is added facing down as well, so it shows from both sides, while the top shows
      // only from above.
      if (height == from) add(first + a, first + c, first + b);
    }
    // A second layer at the same height would lie exactly in the first.
    if (from == to) break;
  }
  for (size_t i = 0; i < outline.size() && from != to; ++i) {
    const Vector2 a = outline[i], b = outline[(i + 1) % outline.size()];
    const auto first = static_cast<uint32_t>(mesh->positions.size());
    // Each wall has four points of its own, shared with neither floor nor neighbour, so it can
    // keep its own normals at the edges. A box thus has 24 points: 4 below, 4 above and 16 for the
    // walls.
    mesh->positions.insert(mesh->positions.end(), {{a.x, from, a.y}, {b.x, from, b.y}, {b.x, to, b.y}, {a.x, to, a.y}});
    add(first, first + 1, first + 2);
    add(first, first + 2, first + 3);
  }
  mesh->SetTriangles(std::move(triangles));
  // Needs the triangles, so they have to be set first.
  mesh->ComputeNormals();
  mesh->Changed();
  CreatorMarkers::Part(*drawing_, mesh, {}, {}, One, colour);
}

}  // namespace Quelt::Creator
