/*
 * Draws the handles on the selected thing and tells where they are on the screen. Build makes the
 * parts once; Attach then ties them to a thing and a view. Place is the heart: it measures the
 * thing now and then, gives the handles their size for the present distance, and lets PlaceArms
 * find a free stretch for each arm. ReadPoints turns what Place left behind, the node's pose with
 * from_, further_, aside_ and isSeen_, into pixels, so it is right only after Place. The setters
 * keep their value and then place, switch or repaint as needed.
 */
#include "app/making/editing/handles/EditGizmoView.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/RoomForWork.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/handles/GizmoShapes.h"
#include "app/making/editing/handles/PartInHand.h"
#include "app/space/nodes/DrawnSurface.h"
#include "app/space/nodes/EditBounds.h"
#include "base/Rects.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"

namespace Quelt::Editing {

namespace {

constexpr float HeldScale = 1.3f;
constexpr float Brighter = 0.4f;  // of the way to white, under the pointer
constexpr Color Held{1, 0.85f, 0.3f}, Locked{0.45f, 0.45f, 0.48f}, Pivot{0.68f, 0.44f, 0.93f};
// The place of the middle in handles_. The three arms lie before it, which the loops up to 3 rely
// on.
constexpr size_t Centre = 3;

// Where other tools have handles on the same thing, in pixels. None begins on top of those.
PerRun<std::vector<Rect>> others;
PerRun<bool> asksOthers;

// This view listens to the same question through TellPlaces. The flag keeps it silent meanwhile,
// or the arms would make way for themselves.
void FindOthers() {
  others->clear();
  *asksOthers = true;
  (*UI::WordsInRoom::HandlesAsked)(*others);
  *asksOthers = false;
}

}  // namespace

// ---- what they are made of

EditGizmoView& EditGizmoView::Build(Node& parent) {
  Node& root = parent.AddHiddenChild("EditGizmo");
  return root.Add<EditGizmoView>([](EditGizmoView& view) {
    view.handles_ = {};
    // Measured in arms: 1 is the tip, and Place scales the whole to metres.
    const Own<Mesh> stalk = GizmoShapes::Rod(Inside, ArmEnd, 0.014f), cone = GizmoShapes::Cone(0.82f, 1, 0.058f),
                    ring = GizmoShapes::Ring(RingRadius, 0.0095f);
    const struct {
      const char* name;
      Vector3 axis;
      Color color;
    } arms[] = {
        {"X", Right, {0.92f, 0.31f, 0.36f}}, {"Y", Up, {0.44f, 0.8f, 0.36f}}, {"Z", Forward, {0.31f, 0.56f, 0.94f}}};
    for (size_t i = 0; i < 3; ++i) {
      Handle& handle = view.handles_[i];
      handle.root = view.node().AddChild(arms[i].name);
      // The meshes point up, so each arm's root is turned from there to its axis.
      handle.root->SetLocalRotation(Quaternion::Between(Up, arms[i].axis));
      handle.color = arms[i].color;
      handle.stalk = AddPart(handle, "Stalk", stalk);
      handle.cone = AddPart(handle, "Move", cone);
      handle.cube = AddPart(handle, "Scale", Mesh::Box());
      // 0.052 is half of 0.104, so a cube one unit wide ends at 1, just where the cone does.
      handle.cube->SetLocalPose({0, 1 - 0.052f, 0}, {}, One * 0.104f);
      handle.ring = AddPart(handle, "Rotate", ring, true);
    }
    Handle& middle = view.handles_[Centre];
    middle.root = view.node().AddChild("Centre");
    middle.color = {0.88f, 0.88f, 0.9f};
    middle.cone = AddPart(middle, "Move", Mesh::Sphere());
    middle.cone->SetLocalScale(One * 0.124f);
    middle.cube = AddPart(middle, "Scale", Mesh::Box());
    middle.cube->SetLocalScale(One * 0.124f);
    middle.ring = AddPart(middle, "Rotate", GizmoShapes::Ring(ScreenRingRadius, 0.008f));
    // These two need the parts and materials made above.
    view.ShowParts();
    view.Repaint();
  });
}

Ref<Node> EditGizmoView::AddPart(Handle& handle, const char* name, const Own<Mesh>& mesh, bool fades) {
  // The parts of a handle share at most two materials, one that fades and one that doesn't, so
  // Repaint has no more than two colours to set for each handle.
  Own<Material>& material = fades ? handle.round : handle.solid;
  if (!material) {
    material = Material::Of("QUELT/Editing/Gizmo");
    material->Set("_Ring", fades ? 1.0f : 0.0f);
  }
  Node& part = handle.root->AddChild(name);
  part.Add<EditExcludeFromBounds>();
  part.Add<MeshRenderer>([&](MeshRenderer& shown) {
    shown.SetMesh(mesh);
    shown.SetMaterial(material);
    shown.shadows = Shadows::Off;
    shown.receivesShadows = shown.lightFromPlace = shown.mirrorsPlace = false;
  });
  return part;
}

// ---- on a thing

void EditGizmoView::Attach(Camera* view, Node& target) {
  view_ = view;
  target_ = target;
  node().SetActive(true);
  // Measure needs target_, and comes before Place because the arms begin where it found the
  // surface. It also sets the time of the next measure, so Place doesn't at once do it again.
  Measure();
  Place();
}

void EditGizmoView::Detach() {
  target_ = nullptr;
  held_ = pointedAt_ = GizmoAxis::None;
  // The next thing starts with the handles at its own origin. Tool, space and pivot mode stay as
  // they are.
  anchor_ = {};
  Repaint();
  node().SetActive(false);
}

void EditGizmoView::SetAnchor(Vector3 local) {
  // Kept in the thing's own space, so the handles go along when it moves, turns or grows.
  anchor_ = local;
  Place();
}

void EditGizmoView::SetTool(EditTool tool) {
  tool_ = tool;
  ShowParts();
  // The tool also has a say in Orientation, so new parts alone wouldn't do.
  Place();
}

void EditGizmoView::SetSpace(EditSpace space) {
  space_ = space;
  Place();
}

void EditGizmoView::SetPivotMode(bool on) {
  pivotMode_ = on;
  ShowParts();
  Repaint();
}

void EditGizmoView::SetWritable(bool writable) {
  writable_ = writable;
  Repaint();
}

void EditGizmoView::SetHeld(GizmoAxis axis) {
  // Cheap to call again with the same axis: the materials are touched on a change alone.
  if (std::exchange(held_, axis) != axis) Repaint();
}

void EditGizmoView::PointAt(GizmoAxis axis) {
  if (std::exchange(pointedAt_, axis) != axis) Repaint();
}

void EditGizmoView::ShowParts() {
  const EditTool tool = Shown();
  const auto show = [](const Ref<Node>& part, bool shown) {
    // The middle has no stalk, so a part may be missing.
    if (part) part->SetActive(shown);
  };
  for (size_t i = 0; i < handles_.size(); ++i) {
    Handle& handle = handles_[i];
    show(handle.stalk, EditToolResolution::DrawsArms(tool) && tool != EditTool::Select);
    // With All, the arms carry cones and the middle a cube, so that one can move along an axis and
    // scale as a whole without changing the tool.
    show(handle.cone,
         i == Centre ? tool == EditTool::Move && HasMiddle() : tool == EditTool::Move || tool == EditTool::All);
    show(handle.cube, tool == EditTool::Scale || (tool == EditTool::All && i == Centre));
    show(handle.ring, EditToolResolution::DrawsRings(tool));
  }
}

void EditGizmoView::Repaint() {
  for (size_t i = 0; i < handles_.size(); ++i) {
    Handle& handle = handles_[i];
    // Axes are numbered from 1, since None comes first; handles_ counts from 0.
    const GizmoAxis axis = GizmoAxis(i + 1);
    // The first that fits wins: held, then locked, then pivot, then the handle's own colour. While
    // one is held, no other lights up under the pointer.
    Color color = held_ == axis ? Held : !writable_ ? Locked : pivotMode_ ? Pivot : handle.color;
    if (held_ == GizmoAxis::None && pointedAt_ == axis) color = Lerp(color, Color{1, 1, 1}, Brighter);
    if (handle.solid) handle.solid->SetColor(color);
    if (handle.round) handle.round->SetColor(color);
  }
}

// ---- always equally large

float EditGizmoView::Reach() { return DeviceManager::IsMobile() ? 1.5f : 1; }

float EditGizmoView::WorldRadius(float distance, float fieldOfView, float pixels, float screenHeight) {
  // Kept off 180 degrees, where the tangent has no bound.
  const float half = std::clamp(fieldOfView, 1.0f, 179.0f) * ToRadians / 2;
  // Gives half of what the pixels cover. At 10 metres with a field of 90 degrees, 108 pixels of
  // 1080 give 10 * 1 / 1080 * 108, so 1 metre, while they span 2.
  return std::abs(distance) * std::tan(half) / std::max(screenHeight, 1.0f) * std::max(pixels, 0.0f);
}

float EditGizmoView::MetresFor(const Camera& view, Vector3 at, float pixels) {
  pixels *= Reach();
  // Doubled from a radius to the full width. In a flat view distance doesn't matter, and size
  // counts as half the height seen: with a size of 5.4 and a reach of 1, 100 pixels are 1 metre.
  return 2 * (view.flat ? view.size / 1080 * pixels
                        : WorldRadius(Distance(view.node().position(), at), view.fieldOfView, pixels));
}

Quaternion EditGizmoView::Orientation() const {
  return EditSpacePolicy::OrientationFor(space_, tool_, target_ ? target_->rotation() : Quaternion());
}

// Things come later than they are selected, and others make them larger.
void EditGizmoView::Measure() {
  constexpr double Every = 0.5;  // seconds
  nextMeasure_ = Clock::RealTime() + Every;
  // Lets the next PlaceArms look once whether there is room for arms that stand further out.
  looks_ = true;
  // In the thing's own space, so the box stays right between two measures while the thing moves or
  // turns.
  const Bounds now = EditBounds::Exact(target_->world().Inverse(), *target_);
  const bool same = now.Empty() == box_.Empty();
  box_ = now;
  if (!same) ShowParts();
  MeasureWays();
}

void EditGizmoView::MeasureWays() {
  constexpr float Above = 0.01f, Beyond = 1;  // metres: a foot ends where the handles are
  const Vector3 at = target_->world().Point(anchor_) + Up * Above, ways[]{Right, Up, Forward};
  const bool isDrawn = !box_.Empty() && DrawnSurface::Any(*target_);
  // Longer than the box's diagonal, so that the rays below can start beyond the thing and look
  // back.
  const float far = isDrawn ? box_.Transformed(target_->world()).size().Length() + Beyond : 0;
  for (int i = 0; i < 3; ++i) {
    const Vector3 way = Orientation() * ways[i];
    const auto met = isDrawn ? DrawnSurface::DistanceTo(*target_, {at + way * far, -way}, far) : std::nullopt;
    // The ray comes from outside, so it meets the outermost surface: with far at 3 and a hit after
    // 2.2, the thing ends 0.8 metres from the anchor. 0 means that nothing lies that way, -1 that
    // nothing is drawn and reach_ says nothing.
    reach_[i] = met ? far - *met : isDrawn ? 0 : -1;
  }
}

// Words and other low things that are wider than an arm have it below them: one reads what one moves.
Vector3 EditGizmoView::BelowWords(int arm, const Rect& thing, float size) const {
  constexpr float Most = GizmoHitPolicy::DefaultGrabPixels;
  const Vector2 centre = PointOf(target_->world().Point(anchor_));
  const float pixels = ScreenPixels / 2 * Reach() * view_->Area().height / 1080,  // of an arm
      down = centre.y - thing.y;
  // For arms that the thing covers wholly, so from_ must be found before. The upright arm never
  // goes below, nor does any in pivot mode.
  const bool isAcross = arm != 1 && !pivotMode_ && from_[arm] >= Outside && down > 0 && down < Most * Reach();
  // Pixels become a share of an arm and then metres: 20 pixels down with an arm of 80 is a quarter
  // of size. A zero vector tells PlaceArms that the arm stays.
  return isAcross ? view_->node().rotation() * Up * (-down / pixels * size) : Vector3();
}

// An arm begins where the thing ends, or where one no longer sees it behind the arm: one sees all of what one changes.
// One that points at the viewer would lie before it, and nobody could pull at it.
void EditGizmoView::PlaceArms(Vector3 origin, float size) {
  constexpr float Step = 0.04f, Farthest = 5, Air = 6,  // of an arm; pixels
      Shortest = 0.2f, Across = 0.5f;                   // of the longest arm
  // A width below 0 means no corner yet, and with an empty box it stays so.
  Rect thing{0, 0, -1, -1};
  for (int corner = 0; !box_.Empty() && corner < 8; ++corner) {
    // The three bits of corner choose between min and max: 5 takes min for x and z and max for y.
    const Vector2 at =
        PointOf(target_->world().Point({(corner & 1 ? box_.min : box_.max).x, (corner & 2 ? box_.min : box_.max).y,
                                        (corner & 4 ? box_.min : box_.max).z}));
    if (thing.width < 0) thing = {at.x, at.y, 0, 0};
    const Vector2 low{std::min(thing.x, at.x), std::min(thing.y, at.y)},
        high{std::max(thing.right(), at.x), std::max(thing.top(), at.y)};
    thing = {low.x, low.y, high.x - low.x, high.y - low.y};
  }
  if (thing.width >= 0) thing = Grown(thing, Air);
  FindOthers();
  const Vector3 ways[]{Orientation() * Right, Orientation() * Up, Orientation() * Forward};
  float lengths[3]{}, longest = 0;
  for (int i = 0; i < 3; ++i) {
    // Lengths as seen on the screen: an arm that points at the viewer comes out short.
    lengths[i] = (PointOf(origin + ways[i] * size) - PointOf(origin)).Length();
    longest = std::max(longest, lengths[i]);
  }
  for (int i = 0; i < 3; ++i) {
    constexpr float Away = 0.3f;  // then it goes on behind the thing
    // An arm that doesn't lead clearly away from the viewer is in sight once it leaves the
    // surface, even if it still crosses the thing's rectangle on the screen. One that does lead
    // away goes behind the thing, and has to clear the rectangle.
    const bool ends = reach_[i] >= 0 && view_ && Dot(ways[i], view_->node().forward()) < Away;
    const auto liesOnThing = [&](float share) {
      const Vector2 at = PointOf(origin + ways[i] * (size * share));
      return (!(ends && size * (share - Step) > reach_[i]) && thing.Contains(at)) ||
             std::ranges::any_of(*others, [&](const Rect& other) { return other.Contains(at); });
    };
    // Goes outwards in small steps until the point is free, or as far as Outside.
    from_[i] = Inside;
    while (from_[i] < Outside && liesOnThing(from_[i])) from_[i] += Step;
    const bool standsFree = view_ && !EditToolResolution::DrawsRings(Shown());
    const bool mayLeave = standsFree && !pivotMode_ && lengths[i] > longest * Across;
    aside_[i] = standsFree ? BelowWords(i, thing, size) : Vector3();
    if (aside_[i] != Vector3()) {
      from_[i] = Inside;
      further_[i] = 0;
    } else {
      // While something is held, further_ stays as it was, or the arm would slip from under the
      // pointer.
      if (held_ == GizmoAxis::None) {
        float end = from_[i];
        if (mayLeave && end >= Outside)
          while (end < Farthest && liesOnThing(end)) end += 2 * Step;
        // With from_ at 0.8 and the first free point at 1.6, the arm moves out by 0.8 of its
        // length. If nothing is free within Farthest, it stays.
        further_[i] = end < Farthest ? end - from_[i] : 0;
        // Asked after a measure alone; the answer holds until the next one.
        if (looks_) hasRoom_[i] = IsFree(origin + ways[i] * (size * (1 + further_[i])));
        if (!hasRoom_[i]) further_[i] = 0;
      }
      aside_[i] = ways[i] * (size * further_[i]);
    }
    // aside_ is in metres in the world, but the root hangs below a node that is turned and scaled,
    // so both are undone here.
    handles_[i].root->SetLocalPosition(Orientation().Inverse() * aside_[i] * (1 / size));
    // A held arm grows in thickness alone, or its end would run away from the pointer.
    const bool held = held_ == GizmoAxis(i + 1);
    const float wide = held ? HeldScale : 1, length = (ArmEnd - from_[i]) / (ArmEnd - Inside);
    // The stalk's mesh goes from Inside to ArmEnd. Stretched by length and shifted like this, its
    // lower end comes to from_ while its upper end stays at ArmEnd.
    handles_[i].stalk->SetLocalPose(Up * (from_[i] - Inside * length), {}, {wide, length, wide});
    // Asked the other way round on purpose of the result: a length that isn't a number compares as
    // false, and the arm stays seen.
    isSeen_[i] = held || EditToolResolution::DrawsRings(Shown()) || !(lengths[i] < longest * Shortest);
    handles_[i].root->SetActive(isSeen_[i]);
  }
  looks_ = false;
}

// Panels hide nothing there.
bool EditGizmoView::IsFree(Vector3 place) const {
  return !view_ || EditPointerOverUi::ShowsWorld(view_->ToScreen(place));
}

void EditGizmoView::Place() {
  if (!target_) return;
  const bool isAway = UI::RoomForWork::HasTool() || (*PartInHand)(*target_);
  if (std::exchange(isAway_, isAway) != isAway) ShowParts();
  // Before the pose and the arms, which use what it finds.
  if (Clock::RealTime() >= nextMeasure_) Measure();
  const Vector3 at = target_->world().Point(anchor_);
  // ScreenPixels spans two arms, hence the half. Without a view an arm is half a metre long.
  const float size = view_ ? MetresFor(*view_, at, ScreenPixels) / 2 : 0.5f;
  node().SetLocalPose(at, Orientation(), One * size);
  PlaceArms(at, size);
  if (!view_) return;
  // The ring's mesh lies round Up. The view's direction is brought into the handles' own space
  // first, because the rotation set is a local one.
  const Quaternion facing = Quaternion::Between(Up, Orientation().Inverse() * view_->node().forward());
  handles_[Centre].ring->SetLocalRotation(facing);
}

// ---- where they are on the screen

void EditGizmoView::OnEnable() { UI::WordsInRoom::HandlesAsked->Listen(this, &EditGizmoView::TellPlaces); }
void EditGizmoView::OnDisable() { UI::WordsInRoom::HandlesAsked->Stop(this); }

// What one pulls at. Rings go round the thing, and leave no room beside them.
void EditGizmoView::TellPlaces(std::vector<Rect>& places) {
  constexpr int Pieces = 4;      // of an arm that stands aslant
  constexpr float Half = 0.07f;  // of an arm
  if (*asksOthers || !target_ || !view_ || !EditToolResolution::DrawsArms(Shown()) || Shown() == EditTool::Select)
    return;
  const GizmoHitPolicy::Points points = ReadPoints();
  for (size_t i = 0; i < 3; ++i) {
    const Vector2 way = points.Tips[i] - points.Centre;
    // A hidden arm has no tip, and comes as not a number.
    if (!std::isfinite(way.x)) continue;
    const float half = Half * ScreenPixels / 2 * Reach() * view_->Area().height / 1080;
    // Five small squares from the arm's beginning to its tip: one rectangle round a slanting arm
    // would claim much empty room.
    for (int piece = 0; piece <= Pieces; ++piece) {
      const Vector2 at = points.Centre + way * Lerp(points.From[i], 1.0f, static_cast<float>(piece) / Pieces);
      places.push_back({at.x - half, at.y - half, 2 * half, 2 * half});
    }
  }
}

Vector2 EditGizmoView::PointOf(Vector3 world) const {
  const Vector3 point = view_ ? view_->ToScreen(world) : Vector3{};
  constexpr float Nowhere = std::numeric_limits<float>::quiet_NaN();
  // What lies behind the viewer would still get pixels. Not a number makes comparisons with it
  // fail, so it doesn't count as hit or covered.
  return point.z > 0 ? Vector2{point.x, point.y} : Vector2{Nowhere, Nowhere};
}

GizmoHitPolicy::Points EditGizmoView::ReadPoints() const {
  const Quaternion turn = node().rotation(), eye = view_ ? view_->node().rotation() : turn;
  const float size = node().localScale().x;
  const Vector3 origin = Origin(), right = turn * Right, up = turn * Up, forward = turn * Forward;
  GizmoHitPolicy::Points points;
  points.Centre = PointOf(origin);
  points.HasMiddle = HasMiddle();
  // The tip lies 1 + further_ arms from the centre, and From is a share of that way: 0.5 moved out
  // by 1 begins at 1.5 of 2, so 0.75.
  for (int i = 0; i < 3; ++i) points.From[i] = (from_[i] + further_[i]) / (1 + further_[i]);
  const Vector3 arms[] = {right, up, forward};
  constexpr float Nowhere = std::numeric_limits<float>::quiet_NaN();
  for (int i = 0; i < 3; ++i)
    points.Tips[i] = isSeen_[i] ? PointOf(origin + aside_[i] + arms[i] * size) : Vector2{Nowhere, Nowhere};
  // Each of the first three rings is spanned by the two directions its axis isn't; the last one
  // faces the viewer.
  const struct {
    Vector3 first, second;
    float radius;
  } rings[] = {{up, forward, RingRadius},
               {forward, right, RingRadius},
               {right, up, RingRadius},
               {eye * Right, eye * Up, ScreenRingRadius}};
  // Runs on through the rings, so the points of ring k begin at k * RingSamples.
  size_t at = 0;
  for (const auto& ring : rings) {
    for (int i = 0; i < GizmoHitPolicy::RingSamples; ++i) {
      const float angle = static_cast<float>(i) / GizmoHitPolicy::RingSamples * 2 * Pi;
      points.Rings[at++] =
          PointOf(origin + (ring.first * std::cos(angle) + ring.second * std::sin(angle)) * (ring.radius * size));
    }
  }
  return points;
}

}  // namespace Quelt::Editing
