#pragma once
#include <optional>
#include <vector>

#include "base/Math.h"

struct Hull;

// The point at which a ray or a moving solid meets another one.
struct SurfacePoint {
  float distance = 0;
  Vector3 point, normal;  // on the thing that was met, pointing out of it
};

// A convex solid somewhere in the world: a core (a point, a line, a box, a triangle or a hull) and everything
// within a radius of it.
struct Solid {
  enum class Core : uint8_t { Point, Line, Box, Triangle, Hull };
  Core core = Core::Point;
  float radius = 0;
  Vector3 center;   // a triangle's first corner; where a hull's own zero lies
  Vector3 axes[3];  // line: half of it; box: half its sides; triangle: its first two sides; hull: its axes
  const struct Hull* hull = nullptr;

  static Solid Ball(Vector3 center, float radius) { return {Core::Point, radius, center}; }
  static Solid Capsule(Vector3 center, Vector3 halfLine, float radius) {
    return {Core::Line, radius, center, {halfLine}};
  }
  static Solid Triangle(Vector3 a, Vector3 b, Vector3 c) { return {Core::Triangle, 0, a, {b - a, c - a}}; }
  static Solid Box(const Matrix4& pose, Vector3 center, Vector3 size);
  static Solid Of(const struct Hull& hull, const Matrix4& pose);

  Bounds bounds() const;
  Solid Moved(Vector3 by) const;

  // One that starts inside does not meet it. The direction has length one.
  std::optional<SurfacePoint> Cast(const Ray& ray, float length) const;
};

// A convex hull: corners, and the planes of its faces.
struct Hull {
  struct Plane {
    Vector3 normal;
    float distance;  // of the plane from zero, along the normal
  };
  std::vector<Vector3> corners;
  std::vector<Plane> planes;
  std::vector<uint32_t> triangles;  // front faces outwards
  Bounds bounds;
  float volume = 0;
};

// How far two solids are apart. Where they overlap the distance is below zero, and where their cores do too,
// `deep` is set and the rest says nothing.
struct SolidGap {
  float distance = 0;
  Vector3 normal;  // from the second to the first
  Vector3 point;   // on the second
  bool deep = false;
};
// Beyond `enough` the answer is only a lower bound of the distance.
SolidGap Between(const Solid& first, const Solid& second, float enough = std::numeric_limits<float>::max());

// The shortest way out of `second` for a solid whose core is within it.
SolidGap WayOut(const Solid& first, const Solid& second);

// How far `moving` gets along `path` until only `gap` is left between it and `still`. It may come closer by
// `slack` if that avoids a stop, so that what slides along a floor is not held up by it.
std::optional<SurfacePoint> Sweep(const Solid& moving, Vector3 path, const Solid& still, float gap = 0,
                                  float slack = 0);
