/*
 * Lets a maker move and turn the chosen place of a seat with the pointer, and draws the handles
 * and the ghost for it. The open page has to call Showing again and again; once that stops for
 * longer than Patience, or the seat is no longer selected in edit mode, the target is gone and a
 * running drag is cancelled. A press picks a part and stores the starting state, drags work out
 * the new pose from that state and only preview it, and the release writes the record once.
 */
#include "app/activity/seats/SeatHandles.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatGhost.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/handles/AxisPull.h"
#include "app/making/editing/handles/GizmoShapes.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/DrawingTools.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/physics/HullLines.h"
#include "base/AlongGround.h"
#include "base/LineDistance.h"
#include "base/Numbers.h"
#include "engine/animation/Animator.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using UI::ColorRole;

namespace {

// Pixels here are meant for a screen of 120 dots per inch or less and grow with Dense. RingShare
// is a share of the arm, and Farthest is in metres for one drag of the middle disc.
constexpr float ArmPixels = 92, ReachMouse = 12, ReachTouch = 26, RingShare = 0.62f, Farthest = 8;
constexpr double Patience = 0.7;  // seconds
constexpr Color HandleColor{0.13f, 0.83f, 0.93f, 1};

// A screen of 240 dots per inch gives 2, one of 96 gives 1: handles grow on dense screens but
// don't shrink on coarse ones.
float Dense() { return std::max(1.0f, Screen::Dpi() / 120); }

// Where a ray meets the level plane at this height. Rays that are nearly level, point away from it
// or meet it beyond 200 metres give nothing, since there a small move of the pointer would throw
// the point very far.
std::optional<Vector3> OnLevel(const Ray& ray, float height) {
  if (std::abs(ray.direction.y) < 0.02f) return std::nullopt;
  const float away = (height - ray.origin.y) / ray.direction.y;
  return away > 0 && away <= 200 ? std::optional(ray.At(away)) : std::nullopt;
}

float AngleAround(const Camera& view, Vector3 middle, Vector2 point) {
  // If the middle can't be projected, the difference is zero and the angle comes out as 0.
  const Vector2 way = point - DrawingTools::OnScreen(view, middle).value_or(point);
  return std::atan2(way.y, way.x) * ToDegrees;
}

Vector3 AxisOf(SeatHandles::Part part, Quaternion turn) {
  // The sideways and forward arrows turn with the place, while the third stays upright in the
  // world. Ring and Middle get Up as well, but their drags don't use the axis.
  return part == SeatHandles::Part::X ? turn * Right : part == SeatHandles::Part::Z ? turn * Forward : Up;
}

}  // namespace

void SeatHandles::Showing(QueltSeat& seat) {
  shown_ = seat;
  shownAt_ = Clock::RealTime();
  // The component that draws and takes presses is made on the first call and then kept, so nothing
  // has to set it up beforehand.
  if (!instance_) Scenes::Kept().Add("QueltSeatHandles").Add<SeatHandles>();
}

void SeatHandles::OnCreate() { instance_ = this; }

void SeatHandles::OnDisable() {
  Editing::EditPointerClaims::Remove(this);
  Cancel();
}

QueltSeat* SeatHandles::Target() const {
  // The highlight is checked against the present count because places can be removed while it
  // still points at one of them.
  QueltSeat* seat = shown_.Get();
  const bool shows = seat && seat->ActiveAndEnabled() && Clock::RealTime() - *shownAt_ <= Patience &&
                     EditMode::IsOn() && seat->highlight >= 0 && seat->highlight < seat->PlaceCount() &&
                     QueltEditPresenter::IsSelected(seat->node());
  return shows ? seat : nullptr;
}

// The length of a handle's arm, which looks the same from every distance. 0 where it can't be seen.
float SeatHandles::ArmAt(Vector3 place, const Camera& view) const {
  // Example: at a depth of 2 metres, with a field of view of 60 degrees and 1080 pixels of height,
  // about 2.31 metres are seen, so 92 pixels at density 1 make an arm of about 0.2 metres. A flat
  // view has the same measure at every depth.
  const float high = std::max(view.TargetSize().y, 1.0f);
  const float depth = Dot(place - view.node().position(), view.node().forward());
  const float seen = view.flat           ? 2 * view.size
                     : depth > view.near ? 2 * depth * std::tan(view.fieldOfView * ToRadians / 2)
                                         : 0;
  return seen / high * ArmPixels * Dense();
}

SeatHandles::Part SeatHandles::PartUnder(Vector2 point, const Camera& view, const QueltSeat& seat, int place) const {
  // Parts overlap on the screen, so the order decides: the middle first, then the nearest arrow
  // within reach, and the ring last. A finger gets a wider reach than a mouse.
  const Vector3 middle = seat.PlacePoint(place);
  const float arm = ArmAt(middle, view), reach = (Fingers::Primary() ? ReachTouch : ReachMouse) * Dense();
  const auto center = DrawingTools::OnScreen(view, middle);
  if (arm <= 0 || !center) return Part::None;
  if ((point - *center).Length() < reach * 1.1f) return Part::Middle;
  Part best = Part::None;
  float nearest = reach;
  for (const Part part : {Part::X, Part::Z, Part::Y}) {
    const Vector3 axis = AxisOf(part, seat.PlaceTurn(place));
    // The arrow is tested from 15 percent of its length on, about where its rod begins to be
    // drawn.
    const auto a = DrawingTools::OnScreen(view, middle + axis * (arm * 0.15f)),
               b = DrawingTools::OnScreen(view, middle + axis * arm);
    if (!a || !b || DistanceToLine(*a, *b, point) >= nearest) continue;
    nearest = DistanceToLine(*a, *b, point);
    best = part;
  }
  if (best != Part::None) return best;
  constexpr int Samples = 40;
  std::optional<Vector2> before;
  // Runs to Samples inclusive, so the last piece closes the circle. Points that can't be projected
  // are skipped, and the next visible one is joined to the last visible one.
  for (int i = 0; i <= Samples; ++i) {
    const float angle = 2 * Pi * static_cast<float>(i) / Samples;
    const auto now =
        DrawingTools::OnScreen(view, middle + Vector3{std::cos(angle), 0, std::sin(angle)} * (arm * RingShare));
    if (now && before && DistanceToLine(*before, *now, point) < reach) return Part::Ring;
    if (now) before = now;
  }
  return Part::None;
}

// ---- the pointer

bool SeatHandles::TryPress(Vector2 point, const Camera& view) {
  QueltSeat* seat = Target();
  if (!seat) return false;
  const int place = seat->highlight;
  const Part part = PartUnder(point, view, *seat, place);
  if (part == Part::None) return false;
  const Vector3 middle = seat->PlacePoint(place);
  const Quaternion turn = seat->PlaceTurn(place);
  const float yaw = PositiveDegrees(turn.ToEuler().y);
  // The drag works from these values and not from the previous step, so rounding doesn't add up
  // while the pointer moves. The angle, ground and along values say where the pointer took hold,
  // which keeps the handle from jumping to it.
  held_ = {.seat = seat,
           .place = place,
           .part = part,
           .start = middle,
           .now = middle,
           .axis = AxisOf(part, turn),
           .startYaw = yaw,
           .nowYaw = yaw,
           .along = 0,
           .angle = AngleAround(view, middle, point),
           .sense = middle.y <= view.node().position().y ? -1.0f : 1.0f,
           .ground = OnLevel(view.Through(point), middle.y)};
  held_->along = AlongAxis(view.Through(point), middle, held_->axis);
  return true;
}

void SeatHandles::Drag(Vector2 point, const Camera& view) {
  if (!held_ || !held_->seat) return;
  Held& held = *held_;
  const Ray ray = view.Through(point);
  if (held.part == Part::Ring) {
    const float step = Keyboard::Held(Key::LeftShift) || Keyboard::Held(Key::RightShift) ? 15.0f : 5.0f;
    const float turned = WrapDegrees(AngleAround(view, held.start, point) - held.angle) * held.sense;
    // The resulting yaw is rounded, not the turn: from 92 degrees, a turn of 10 gives 102, which
    // becomes 100 in steps of 5 and 105 in steps of 15 with Shift.
    held.nowYaw = PositiveDegrees(Numbers::Round((held.startYaw + turned) / step) * step);
  } else if (held.part == Part::Middle) {
    const auto ground = OnLevel(ray, held.start.y);
    // If the press itself met no level ground, the first point that does becomes the reference,
    // and the place starts moving from there without a leap.
    if (!held.ground) held.ground = ground;
    if (ground) {
      const Vector3 way = AlongGround(*ground - *held.ground);
      // While the ray misses the level, the last position stays. The way is cut to Farthest but
      // keeps its direction.
      held.now = held.start + way.Unit() * std::min(way.Length(), Farthest);
    }
  } else {
    const float metres = AlongAxis(ray, held.start, held.axis, held.along) - held.along;
    // Whole centimetres counted from the start, not from a grid: a pull of 0.237 metres moves the
    // place by 0.24.
    held.now = held.start + held.axis * (Numbers::Round(metres * 100) / 100);
  }
  held.dragged = true;
  held.seat->Preview(held.place, held.now, held.nowYaw);
}

void SeatHandles::Release(bool completed) {
  // Emptied before anything else, so the drag is over on every path below, also when the seat is
  // gone.
  const std::optional<Held> held = std::exchange(held_, std::nullopt);
  if (!held || !held->seat) return;
  QueltSeat& seat = *held->seat;
  // The limits are a millimetre and a hundredth of a degree. Less than that counts as a click and
  // leaves the record alone.
  const bool moved = (held->now - held->start).LengthSquared() > 1e-6f,
             turned = std::abs(WrapDegrees(held->nowYaw - held->startYaw)) > 0.01f;
  const Vector3 local = seat.node().world().Inverse().Point(held->now);
  // The record keeps the yaw relative to the seat: 10 degrees in the world on a seat turned by 30
  // gives -20, stored as 340.
  const float yaw = PositiveDegrees(Numbers::Round(held->nowYaw - seat.node().rotation().ToEuler().y));
  seat.EndPreview();
  if (!completed || !held->dragged || (!moved && !turned)) return;
  QueltRecords::Change(seat, [&](SeatBlock& block) {
    // The list may have become shorter since the press.
    if (static_cast<size_t>(held->place) >= block.places.size()) return;
    SeatPlace& place = block.places[static_cast<size_t>(held->place)];
    // Only what the handle is for gets written, so turning a place doesn't round its position
    // anew, and moving it leaves the yaw alone.
    held->part == Part::Ring ? void(place.yaw = yaw) : place.SetLocal(local);
  });
}

void SeatHandles::Cancel() {
  // May be called with nothing held, as happens in each late frame without a target.
  if (held_ && held_->seat) held_->seat->EndPreview();
  held_ = std::nullopt;
}

// ---- what one sees

void SeatHandles::OnLateFrame() {
  const QueltSeat* seat = Target();
  if (!seat) return Cancel();
  const Camera* view = Camera::Main();
  // During a drag the place that was pressed counts, even if another has been highlighted since.
  const int place = held_ ? held_->place : seat->highlight;
  if (!view || place < 0 || place >= seat->PlaceCount()) return;
  // No ghost where the person here already sits, as their own body shows the pose.
  if (!seat->Mine(place)) DrawGhost(*seat, place);
  Part active = held_ ? held_->part : Part::None;
  // A held part stays lit wherever the pointer goes; without a drag, the part under the mouse
  // lights up unless interface chrome covers it.
  if (const Mouse* mouse = Mouse::Current(); mouse && !held_) {
    active = PartUnder(mouse->position(), *view, *seat, place);
    if (active != Part::None && Editing::EditPointerOverUi::Chrome(mouse->position())) active = Part::None;
  }
  Draw(*view, *seat, place, active);
}

void SeatHandles::DrawGhost(const QueltSeat& seat, int place) const {
  const PlayerMovement* me = PlayerMovement::Instance();
  const auto* body = me ? me->node().Below<Animator>() : nullptr;
  // The ghost takes the size of the person's own body within limits, or 1 where there is no human
  // one.
  const float size = body && body->IsHuman() ? std::clamp(body->HumanScale(), 0.6f, 1.4f) : 1;
  Vector3 hips = seat.PlacePoint(place);
  // Lifts only the drawn figure so that its feet don't sink into the floor: at size 1.4 the hips
  // are at least 0.707 metres above it. The place itself stays as it is.
  hips.y = std::max(hips.y, SeatFloor(seat.node(), hips, 0.05f).y + SeatGhost::HipsOverFloor * size);
  SeatGhost::Draw(hips, seat.PlaceTurn(place), size,
                  CreatorMarkers::Theme(ColorRole::Accent, HandleColor).WithAlpha(0.32f));
}

void SeatHandles::Draw(const Camera& view, const QueltSeat& seat, int place, Part active) const {
  // Shapes and materials are made once and shared by later frames. The queues set what covers
  // what: the line to the floor lowest, then ring, arrows, rim and middle, with the lit part on
  // top.
  struct Kit {
    Own<Mesh> rod = Editing::GizmoShapes::Rod(0.16f, 0.8f, 0.026f),
              cone = Editing::GizmoShapes::Cone(0.78f, 1.02f, 0.085f), ring = Editing::GizmoShapes::Ring(1, 0.045f),
              line = Editing::GizmoShapes::Rod(0, 1, 1);
    Own<Material> x = Paint({0.92f, 0.31f, 0.36f, 1}, 4002), y = Paint({0.44f, 0.8f, 0.36f, 1}, 4002),
                  z = Paint({0.31f, 0.56f, 0.94f, 1}, 4002),
                  turn = Paint(CreatorMarkers::Theme(ColorRole::Accent, HandleColor), 4001),
                  middle = Paint(CreatorMarkers::Theme(ColorRole::TextPrimary, {1, 1, 1, 1}), 4004),
                  rim = Paint(CreatorMarkers::Theme(ColorRole::Background, {0.13f, 0.17f, 0.22f, 1}), 4003),
                  hot = Paint({1, 0.85f, 0.3f, 1}, 4005),
                  dim = Paint(CreatorMarkers::Theme(ColorRole::TextPrimary, {1, 1, 1, 1}).WithAlpha(0.45f), 4000);
    static Own<Material> Paint(Color colour, int queue) {
      Own<Material> made = Material::Of("QUELT/ColliderHandle");
      made->SetColor(colour);
      made->SetQueue(queue);
      return made;
    }
  };
  static PerRun<Kit> made;
  const Kit& kit = *made;
  const Vector3 middle = seat.PlacePoint(place);
  const Quaternion turn = seat.PlaceTurn(place), facing = view.node().rotation();
  const float arm = ArmAt(middle, view), floor = SeatFloor(seat.node(), middle, 0.05f).y;
  if (arm <= 0) return;
  // The line shows how high the place hangs. Its rod is one unit long from its foot, so the height
  // is used directly as the scale; under two centimetres it is left out.
  if (middle.y > floor + 0.02f)
    DrawOnce(kit.line, kit.dim,
             Matrix4::Pose({middle.x, floor, middle.z}, {}, {0.012f * arm, middle.y - floor, 0.012f * arm}));
  for (const auto& [part, paint] : {std::pair{Part::X, kit.x}, {Part::Y, kit.y}, {Part::Z, kit.z}}) {
    // The rod and cone are modelled along Up and one arm long, so one turn and one scale fit both.
    const Matrix4 pose = Matrix4::Pose(middle, Quaternion::Between(Up, AxisOf(part, turn)), One * arm);
    DrawOnce(kit.rod, part == active ? kit.hot : paint, pose);
    DrawOnce(kit.cone, part == active ? kit.hot : paint, pose);
  }
  const Own<Material>& ring = active == Part::Ring ? kit.hot : kit.turn;
  const float radius = arm * RingShare;
  DrawOnce(kit.ring, ring, Matrix4::Pose(middle, {}, {radius, radius * (active == Part::Ring ? 1.6f : 1), radius}));
  const auto disc = [&](Vector3 at, float size, const Own<Material>& paint) {
    DrawOnce(HullLines::Disc(), paint, Matrix4::Pose(at, facing, One * (size * arm)));
  };
  // The dot on the ring marks the way the sitter looks.
  disc(middle + turn * Forward * radius, 0.07f, ring);
  const float size = active == Part::Middle ? 0.11f : 0.085f;
  disc(middle, size + 0.025f, kit.rim);
  disc(middle, size, active == Part::Middle ? kit.hot : kit.middle);
}

}  // namespace Quelt::Creator
