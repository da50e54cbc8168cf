/*
 * Places solids in the world, finds the boxes around them and casts rays at them. Solid::Cast
 * chooses a routine by the core. Balls and capsules are solved in world space from squared
 * distances, while boxes and hulls first take the ray into the space of their axes through Inside.
 * The direction is not brought back to length one there, so distances along the ray stay those of
 * the world. Only the point and line casts look at the radius; Box, Of and Triangle set it to 0.
 */
#include "engine/shapes/Solid.h"

// The axes reach from the centre to the sides, so in their own space the box runs from -1 to 1.
// Both bounds and CastBox count on that.
Solid Solid::Box(const Matrix4& pose, Vector3 center, Vector3 size) {
  Vector3 half = size * 0.5f;
  return {Core::Box,
          0,
          pose.Point(center),
          {pose.Direction(Right) * half.x, pose.Direction(Up) * half.y, pose.Direction(Forward) * half.z}};
}

// Only a pointer to the hull is kept, so the hull must outlive this solid and its copies.
Solid Solid::Of(const struct Hull& hull, const Matrix4& pose) {
  return {Core::Hull, 0, pose.place(), {pose.Direction(Right), pose.Direction(Up), pose.Direction(Forward)}, &hull};
}

Solid Solid::Moved(Vector3 by) const {
  Solid moved = *this;
  moved.center += by;
  return moved;
}

Bounds Solid::bounds() const {
  Bounds all;
  switch (core) {
    case Core::Point: all = {center, center}; break;
    case Core::Line:
      all.Add(center - axes[0]);
      all.Add(center + axes[0]);
      break;
    case Core::Triangle:
      all.Add(center);
      all.Add(center + axes[0]);
      all.Add(center + axes[1]);
      break;
    case Core::Box:
    case Core::Hull: {
      Vector3 middle = center, half = One, extent;
      if (core == Core::Hull) {
        half = hull->bounds.size() * 0.5f;
        Vector3 from = hull->bounds.center();
        middle += axes[0] * from.x + axes[1] * from.y + axes[2] * from.z;
      }
      for (int row = 0; row < 3; ++row) {
        // The farthest corner takes each axis with whichever sign helps, hence the absolute
        // values. Axes (1,1,0), (-1,1,0) and (0,0,1) with halves of 1 give an extent of (2,2,1).
        extent[row] =
            std::abs(axes[0][row]) * half.x + std::abs(axes[1][row]) * half.y + std::abs(axes[2][row]) * half.z;
      }
      all = {middle - extent, middle + extent};
    }
  }
  return {all.min - One * radius, all.max + One * radius};
}

namespace {

std::optional<SurfacePoint> CastBall(Vector3 center, float radius, const Ray& ray, float length) {
  Vector3 from = ray.origin - center;
  float nearest = -Dot(from, ray.direction);
  // Measured from the nearest point: far away, the difference of squares has no digits left.
  float square = radius * radius - (from + ray.direction * nearest).LengthSquared();
  if (square < 0 || from.LengthSquared() < radius * radius) return {};
  // Steps back from the nearest point by half the chord. For a ball of radius 1 at zero and a ray
  // from x = -5 along +x, nearest is 5, square is 1 and the distance 4.
  float distance = nearest - std::sqrt(square);
  if (distance < 0 || distance > length) return {};
  Vector3 point = ray.At(distance);
  return SurfacePoint{distance, point, (point - center).Unit()};
}

std::optional<SurfacePoint> CastCapsule(const Solid& solid, const Ray& ray, float length) {
  float half = solid.axes[0].Length();
  Vector3 axis = solid.axes[0].Unit();
  if (half < 1e-9f) return CastBall(solid.center, solid.radius, ray, length);
  Vector3 from = ray.origin - solid.center;
  float along = Dot(from, axis), slope = Dot(ray.direction, axis);
  // Without their parts along the axis, the start and direction turn the capsule's wall into a
  // circle, which is solved like a ball.
  Vector3 side = from - axis * along, across = ray.direction - axis * slope;
  Vector3 inside = from - axis * std::clamp(along, -half, half);
  if (inside.LengthSquared() < solid.radius * solid.radius) return {};
  float a = across.LengthSquared();
  if (a > 1e-12f) {
    float nearest = -Dot(side, across) / a;
    float square = solid.radius * solid.radius - (side + across * nearest).LengthSquared();
    // The round ends lie within the endless cylinder, so a ray that misses the cylinder misses
    // them too.
    if (square < 0) return {};
    float distance = nearest - std::sqrt(square / a), height = along + slope * distance;
    if (std::abs(height) <= half) {
      // The start is known to be outside, so a wall entered behind it means the whole capsule lies
      // behind.
      if (distance < 0 || distance > length) return {};
      return SurfacePoint{distance, ray.At(distance), (side + across * distance).Unit()};
    }
    // The ray comes into the cylinder beyond the end of the line, so it can enter the capsule only
    // through the ball at that end.
    return CastBall(solid.center + axis * std::copysign(half, height), solid.radius, ray, length);
  }
  // Almost along the axis, the division by a would be useless; the ray meets the end that faces
  // it.
  return CastBall(solid.center - axis * std::copysign(half, slope), solid.radius, ray, length);
}

// The ray in the space of the axes, where the solid does not lean; false where the solid has no volume.
bool Inside(const Solid& solid, const Ray& ray, Vector3& origin, Vector3& direction, Vector3 back[3]) {
  Vector3 x = Cross(solid.axes[1], solid.axes[2]), y = Cross(solid.axes[2], solid.axes[0]),
          z = Cross(solid.axes[0], solid.axes[1]);
  float volume = Dot(solid.axes[0], x);
  if (volume == 0) return false;
  // Each back vector gives 1 with its own axis and 0 with the other two, which undoes stretching
  // and leaning alike. An axis of length 2 gets one of length 1/2, so a point 4 along it lands at
  // 2.
  back[0] = x / volume;
  back[1] = y / volume;
  back[2] = z / volume;
  Vector3 from = ray.origin - solid.center;
  origin = {Dot(from, back[0]), Dot(from, back[1]), Dot(from, back[2])};
  direction = {Dot(ray.direction, back[0]), Dot(ray.direction, back[1]), Dot(ray.direction, back[2])};
  return true;
}

std::optional<SurfacePoint> CastBox(const Solid& solid, const Ray& ray, float length) {
  Vector3 origin, direction, back[3];
  if (!Inside(solid, ray, origin, direction, back)) return {};
  float enter = -std::numeric_limits<float>::max(), leave = std::numeric_limits<float>::max();
  int side = 0;
  for (int axis = 0; axis < 3; ++axis) {
    if (direction[axis] == 0) {
      if (std::abs(origin[axis]) > 1) return {};
      continue;
    }
    float share = 1 / direction[axis];
    // From -3 with direction 1, the near side at -1 is reached after 2 and the far one at 1 after
    // 4. The ray is in the box between the last entry and the first exit.
    float near = (-std::copysign(1.0f, share) - origin[axis]) * share;
    float far = (std::copysign(1.0f, share) - origin[axis]) * share;
    if (near > enter) {
      enter = near;
      side = axis;
    }
    leave = std::min(leave, far);
  }
  if (enter > leave || enter < 0 || enter > length) return {};
  // On a leaning box a side's normal does not follow its axis, but it does follow the back vector.
  return SurfacePoint{enter, ray.At(enter), (back[side] * (direction[side] > 0 ? -1.0f : 1.0f)).Unit()};
}

std::optional<SurfacePoint> CastHull(const Solid& solid, const Ray& ray, float length) {
  Vector3 origin, direction, back[3];
  if (!Inside(solid, ray, origin, direction, back)) return {};
  // Starting at the length lets the test of enter against leave also drop hits that are too far
  // away.
  float enter = -std::numeric_limits<float>::max(), leave = length;
  const Hull::Plane* face = nullptr;
  for (const Hull::Plane& plane : solid.hull->planes) {
    float above = Dot(plane.normal, origin) - plane.distance, speed = Dot(plane.normal, direction);
    if (speed == 0) {
      if (above > 0) return {};
    } else if (float distance = -above / speed; speed < 0) {
      if (distance > enter) {
        enter = distance;
        face = &plane;
      }
    } else {
      leave = std::min(leave, distance);
    }
    if (enter > leave) return {};
  }
  if (!face || enter < 0) return {};
  Vector3 normal = back[0] * face->normal.x + back[1] * face->normal.y + back[2] * face->normal.z;
  return SurfacePoint{enter, ray.At(enter), normal.Unit()};
}

std::optional<SurfacePoint> CastTriangle(const Solid& solid, const Ray& ray, float length) {
  Vector3 normal = Cross(solid.axes[0], solid.axes[1]), from = ray.origin - solid.center;
  // Both values carry the length of the normal as a factor, so the division waits until a hit is
  // certain. A slope of zero or less means the ray runs along the triangle or comes from behind.
  float slope = -Dot(ray.direction, normal), height = Dot(from, normal);
  if (slope <= 0 || height < 0 || height > length * slope) return {};
  Vector3 turned = Cross(from, ray.direction);
  // The shares of the two sides, times slope. The small margin lets a ray along an edge shared by
  // two triangles hit instead of slipping through.
  float u = Dot(solid.axes[1], turned), v = -Dot(solid.axes[0], turned), edge = -1e-6f * slope;
  if (u < edge || v < edge || u + v > slope - edge) return {};
  float distance = height / slope;
  return SurfacePoint{distance, ray.At(distance), normal.Unit()};
}

}  // namespace

std::optional<SurfacePoint> Solid::Cast(const Ray& ray, float length) const {
  switch (core) {
    case Core::Point: return CastBall(center, radius, ray, length);
    case Core::Line: return CastCapsule(*this, ray, length);
    case Core::Box: return CastBox(*this, ray, length);
    case Core::Triangle: return CastTriangle(*this, ray, length);
    case Core::Hull: return CastHull(*this, ray, length);
  }
  return {};
}
