/*
 * Works out where rays meet flat sheets and convex blocks. BlockForm describes a block by planes,
 * a radius and bounds in its own space, and OpticShape places such a form, or a sheet, in the
 * world. Enter and Holds first ask Passes, which turns away rays that miss a ball around the
 * shape. For blocks, Enter, Leave and Holds all read the span that Cut finds in the block's space,
 * and ToWorld brings its normals back.
 */
#include "app/lab/optics/OpticShape.h"

namespace Quelt::Interactables {

BlockForm BlockForm::Box(const Bounds& bounds) {
  BlockForm form{.bounds = bounds};
  for (int axis = 0; axis < 3; ++axis) {
    Vector3 normal;
    normal[axis] = 1;
    form.planes.push_back({normal, bounds.max[axis]});
    // The lower side looks the other way, so both signs flip: min.x = -0.1 gives the normal -x at
    // distance 0.1.
    form.planes.push_back({-normal, -bounds.min[axis]});
  }
  return form;
}

BlockForm BlockForm::Upright(const std::vector<Vector2>& outline, float height) {
  BlockForm form{.planes = {{Up, height / 2}, {-Up, height / 2}}};
  for (size_t i = 0; i < outline.size(); ++i) {
    const Vector2 from = outline[i], side = outline[(i + 1) % outline.size()] - from;
    // Points outwards only if the outline runs the right way round. The edge from (0, 0) to (1, 0)
    // gives (0, 0, -1), away from a block that lies above it on the page.
    const Vector3 normal = Vector3{side.y, 0, -side.x}.Unit();
    form.planes.push_back({normal, Dot(normal, {from.x, 0, from.y})});
    form.bounds.Add(Vector3{from.x, -height / 2, from.y});
    form.bounds.Add(Vector3{from.x, height / 2, from.y});
  }
  return form;
}

BlockForm BlockForm::HalfDisc(float radius, float height) {
  BlockForm form{.planes = {{Up, height / 2}, {-Up, height / 2}, {-Forward, 0}}, .radius = radius};
  form.bounds.Add(Vector3{-radius, -height / 2, 0});
  form.bounds.Add(Vector3{radius, height / 2, radius});
  return form;
}

OpticShape OpticShape::Sheet(Vector3 middle, Vector3 across, Vector3 up, bool round) {
  OpticShape shape;
  shape.round_ = round;
  shape.middle_ = middle;
  shape.halfAcross_ = across;
  shape.halfUp_ = up;
  shape.normal_ = Cross(across, up).Unit();
  shape.reach_ =
      round ? std::max(across.Length(), up.Length()) : std::max((across + up).Length(), (across - up).Length());
  // These give shares even if the edges are skewed: across_ yields 1 for across and 0 for up, and
  // up_ the reverse. With across = (0.05, 0, 0) and up = (0, 0.05, 0), across_ is (20, 0, 0), so
  // 0.03 m sideways is a share of 0.6. The edges mustn't be parallel.
  const Vector3 besideUp = Cross(up, shape.normal_), besideAcross = Cross(shape.normal_, across);
  shape.across_ = besideUp / Dot(besideUp, across);
  shape.up_ = besideAcross / Dot(besideAcross, up);
  return shape;
}

OpticShape OpticShape::Block(std::shared_ptr<const BlockForm> form, const Matrix4& pose) {
  OpticShape shape;
  shape.flat_ = false;
  shape.pose_ = pose;
  shape.back_ = pose.Inverse();
  // Must be read before form is moved from.
  const Bounds bounds = form->bounds.Transformed(pose);
  shape.form_ = std::move(form);
  shape.middle_ = bounds.center();
  shape.reach_ = bounds.size().Length() / 2;
  return shape;
}

Bounds OpticShape::bounds() const {
  if (!flat_) return form_->bounds.Transformed(pose_);
  Bounds bounds;
  for (const Vector3 corner : {halfAcross_ + halfUp_, halfAcross_ - halfUp_}) {
    bounds.Add(middle_ + corner);
    bounds.Add(middle_ - corner);
  }
  return bounds;
}

bool OpticShape::Passes(const Ray& ray, float most) const {
  const Vector3 way = middle_ - ray.origin;
  const float along = Dot(way, ray.direction), reach = reach_ + Touching;
  // The last test is Pythagoras: the squared distance of the middle from the ray's line. It needs
  // a direction of length one.
  return along < -reach || along > most + reach || way.LengthSquared() - along * along > reach * reach;
}

bool OpticShape::Enter(const Ray& ray, float most, Crossing& into) const {
  if (Passes(ray, most)) return false;
  if (!flat_) {
    Span span;
    // A ray that starts deeper inside than Touching doesn't enter, nor does one that is just
    // leaving. One that starts 0.00005 m past the face does, at distance 0.
    if (!Cut(ray, span) || span.in < -Touching || span.in > most || span.out <= Touching) return false;
    into = {std::max(span.in, 0.0f), ToWorld(span.entry)};
    return true;
  }
  const float towards = Dot(ray.direction, normal_);
  if (std::abs(towards) < 1e-6f) return false;
  const float distance = Dot(middle_ - ray.origin, normal_) / towards;
  if (distance < -Touching || distance > most) return false;
  const Vector3 point = ray.At(distance) - middle_;
  const float x = Dot(point, across_), y = Dot(point, up_);
  // With x = y = 0.8 a point is on a cornered sheet but not on a round one, as 0.64 + 0.64 is more
  // than 1.
  if (round_ ? x * x + y * y > 1 : std::abs(x) > 1 || std::abs(y) > 1) return false;
  into = {std::max(distance, 0.0f), towards < 0 ? normal_ : -normal_};
  return true;
}

bool OpticShape::Leave(const Ray& ray, Crossing& into) const {
  Span span;
  // The start of the span isn't looked at, so a ray that begins in front of the block gets its far
  // side too.
  if (flat_ || !Cut(ray, span) || span.out < -Touching) return false;
  into = {std::max(span.out, 0.0f), ToWorld(span.exit)};
  return true;
}

bool OpticShape::Holds(const Ray& ray) const {
  Span span;
  // On a face the direction decides: going in, the span still lies ahead; going out, it ends at 0
  // and the answer is no.
  return !flat_ && !Passes(ray, 0) && Cut(ray, span) && span.in <= Touching && span.out > Touching;
}

// The part of a ray that lies in the block. In the block's own space the direction isn't of length one, so that
// distances stay metres of the world even if the block is stretched.
bool OpticShape::Cut(const Ray& ray, Span& span) const {
  // The span must come in fresh, since enter only raises its start and leave only lowers its end.
  const Vector3 origin = back_.Point(ray.origin), way = back_.Direction(ray.direction);
  const auto enter = [&](float distance, Vector3 normal) {
    if (distance > span.in) span.in = distance, span.entry = normal;
  };
  const auto leave = [&](float distance, Vector3 normal) {
    if (distance < span.out) span.out = distance, span.exit = normal;
  };
  for (const BlockForm::Plane& plane : form_->planes) {
    // How far the origin lies behind the plane. With a plane at x = 0.1, origin x = 0.3 and way
    // -x, room is -0.2 and towards is -1, so the ray enters at 0.2.
    const float towards = Dot(plane.normal, way), room = plane.distance - Dot(plane.normal, origin);
    if (std::abs(towards) < 1e-9f) {
      if (room < 0) return false;
    } else if (towards < 0) {
      enter(room / towards, plane.normal);
    } else {
      leave(room / towards, plane.normal);
    }
  }
  if (form_->radius > 0) {
    const float a = way.x * way.x + way.z * way.z, b = origin.x * way.x + origin.z * way.z,
                c = origin.x * origin.x + origin.z * origin.z - form_->radius * form_->radius;
    if (a < 1e-12f) {
      if (c > 0) return false;
    } else {
      // From a t² + 2 b t + c = 0, with the twos cancelled. For radius 0.05, origin x = -0.2 and
      // way +x, root is 0.04 - 0.0375 = 0.0025, so the ray enters at 0.15 and leaves at 0.25.
      const float root = b * b - a * c;
      if (root <= 0) return false;
      const auto normal = [&](float distance) {
        const Vector3 at = origin + way * distance;
        return Vector3{at.x, 0, at.z} / form_->radius;
      };
      const float half = std::sqrt(root) / a, nearest = -b / a;
      enter(nearest - half, normal(nearest - half));
      leave(nearest + half, normal(nearest + half));
    }
  }
  return span.in < span.out;
}

// Normals of a stretched block turn the other way than its edges.
Vector3 OpticShape::ToWorld(Vector3 normal) const {
  // Multiplies by the transposed inverse. If the block is stretched twofold along x, (0.6, 0, 0.8)
  // becomes (0.3, 0, 0.8) before it gets length one.
  const auto column = [&](int i) { return Vector3{back_(0, i), back_(1, i), back_(2, i)}; };
  return Vector3{Dot(column(0), normal), Dot(column(1), normal), Dot(column(2), normal)}.Unit();
}

}  // namespace Quelt::Interactables
