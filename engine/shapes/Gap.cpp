/*
 * Measures how far two solids are apart, finds a way out when they overlap, and finds where a
 * moving one first touches a still one. A solid is a core with a radius around it. Between works
 * on the difference of the two cores, keeping the few corners whose mix comes nearest to zero, and
 * takes the radii off at the end. Where the cores overlap it only says `deep`; WayOut measures
 * against the second solid's faces instead. Sweep asks Between anew after each step along the
 * path.
 */
#include "engine/shapes/Solid.h"

// Distances between convex cores, by the walk of Gilbert, Johnson and Keerthi over their difference. In double
// precision: people stand on floors hundreds of metres wide, and a tenth of a millimetre matters.
namespace {

struct Vector {
  double x = 0, y = 0, z = 0;
  Vector() = default;
  Vector(double x, double y, double z) : x(x), y(y), z(z) {}
  explicit Vector(Vector3 v) : x(v.x), y(v.y), z(v.z) {}
  Vector operator+(const Vector& o) const { return {x + o.x, y + o.y, z + o.z}; }
  Vector operator-(const Vector& o) const { return {x - o.x, y - o.y, z - o.z}; }
  Vector operator*(double s) const { return {x * s, y * s, z * s}; }
  Vector3 Short() const { return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(z)}; }
};
double Dot(const Vector& a, const Vector& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
Vector Cross(const Vector& a, const Vector& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// The core's farthest point in a direction.
struct Core {
  const Solid& solid;
  Vector center, axes[3];

  // The origin is subtracted in double precision, so that solids far from the world's zero keep
  // their digits.
  Core(const Solid& solid, const Vector& origin) : solid(solid), center(Vector(solid.center) - origin) {
    for (int i = 0; i < 3; ++i) axes[i] = Vector(solid.axes[i]);
  }
  Vector Farthest(const Vector& to) const {
    switch (solid.core) {
      case Solid::Core::Point: return center;
      case Solid::Core::Line: return Dot(axes[0], to) >= 0 ? center + axes[0] : center - axes[0];
      case Solid::Core::Box: {
        Vector corner = center;
        for (const Vector& axis : axes) corner = Dot(axis, to) >= 0 ? corner + axis : corner - axis;
        return corner;
      }
      case Solid::Core::Triangle: {
        double second = Dot(axes[0], to), third = Dot(axes[1], to);
        if (second <= 0 && third <= 0) return center;
        return center + (second > third ? axes[0] : axes[1]);
      }
      case Solid::Core::Hull: {
        // Bringing the direction into the hull's own space by three dots spares turning every
        // corner, and holds for stretched axes too.
        Vector3 local = Vector(Dot(axes[0], to), Dot(axes[1], to), Dot(axes[2], to)).Short();
        const Vector3* best = solid.hull->corners.data();
        float farthest = -std::numeric_limits<float>::max();
        for (const Vector3& corner : solid.hull->corners) {
          if (float reach = ::Dot(corner, local); reach > farthest) {
            farthest = reach;
            best = &corner;
          }
        }
        return center + axes[0] * double(best->x) + axes[1] * double(best->y) + axes[2] * double(best->z);
      }
    }
    return center;
  }
};

struct SimplexCorner {
  Vector at;      // on the difference
  Vector second;  // where on the second solid
  // The corner's weight in the nearest point; after Reduce the shares in use add up to 1.
  double share = 0;
};

// Up to four corners of the difference and the point among them that is nearest to zero.
struct Simplex {
  SimplexCorner corners[4];
  int count = 0;

  Vector Nearest() const {
    Vector sum;
    for (int i = 0; i < count; ++i) sum = sum + corners[i].at * corners[i].share;
    return sum;
  }
  Vector OnSecond() const {
    Vector sum;
    for (int i = 0; i < count; ++i) sum = sum + corners[i].second * corners[i].share;
    return sum;
  }
  void Set(const SimplexCorner& a) {
    corners[0] = a;
    corners[0].share = 1;
    count = 1;
  }
  void Set(const SimplexCorner& a, const SimplexCorner& b, double share) {
    SimplexCorner first = a, second = b;
    first.share = 1 - share;
    second.share = share;
    corners[0] = first;
    corners[1] = second;
    count = 2;
  }

  static Simplex Line(const SimplexCorner& a, const SimplexCorner& b) {
    Simplex result;
    Vector side = b.at - a.at;
    // How far along the side zero lies, as a part of `whole`. From (-1, 2, 0) to (3, 2, 0) that is
    // 4 of 16, so b's share is 0.25 and the nearest point (0, 2, 0).
    double along = -Dot(a.at, side), whole = Dot(side, side);
    if (along <= 0 || whole == 0) {
      result.Set(a);
    } else if (along >= whole) {
      result.Set(b);
    } else {
      result.Set(a, b, along / whole);
    }
    return result;
  }

  // Tries corners and edges before the inside. d1 to d6 tell how far zero lies along ab and ac,
  // seen from each corner; va, vb and vc are the weights of a, b and c, and one at or below 0 puts
  // zero on or beyond the opposite edge. For (-1, -1, 1), (3, -1, 1), (-1, 3, 1) they are 128, 64
  // and 64, so the shares are 0.5, 0.25, 0.25 and the nearest point is (0, 0, 1).
  static Simplex Triangle(const SimplexCorner& a, const SimplexCorner& b, const SimplexCorner& c) {
    Simplex result;
    Vector ab = b.at - a.at, ac = c.at - a.at;
    double d1 = -Dot(ab, a.at), d2 = -Dot(ac, a.at);
    if (d1 <= 0 && d2 <= 0) {
      result.Set(a);
      return result;
    }
    double d3 = -Dot(ab, b.at), d4 = -Dot(ac, b.at);
    if (d3 >= 0 && d4 <= d3) {
      result.Set(b);
      return result;
    }
    double vc = d1 * d4 - d3 * d2;
    if (vc <= 0 && d1 >= 0 && d3 <= 0) {
      result.Set(a, b, d1 / (d1 - d3));
      return result;
    }
    double d5 = -Dot(ab, c.at), d6 = -Dot(ac, c.at);
    if (d6 >= 0 && d5 <= d6) {
      result.Set(c);
      return result;
    }
    double vb = d5 * d2 - d1 * d6;
    if (vb <= 0 && d2 >= 0 && d6 <= 0) {
      result.Set(a, c, d2 / (d2 - d6));
      return result;
    }
    double va = d3 * d6 - d5 * d4;
    if (va <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0) {
      result.Set(b, c, (d4 - d3) / (d4 - d3 + d5 - d6));
      return result;
    }
    double sum = va + vb + vc;
    // Corners on one line leave no area to divide by; the negated test catches a NaN as well.
    if (!(sum > 0)) return Line(a, b);
    result.corners[0] = a;
    result.corners[1] = b;
    result.corners[2] = c;
    result.corners[1].share = vb / sum;
    result.corners[2].share = vc / sum;
    result.corners[0].share = 1 - result.corners[1].share - result.corners[2].share;
    result.count = 3;
    return result;
  }

  // False when zero lies within the four corners.
  bool ReduceTetrahedron() {
    // Three corners of a face, then the one opposite.
    static constexpr int faces[4][4] = {{0, 1, 2, 3}, {0, 2, 3, 1}, {0, 3, 1, 2}, {1, 3, 2, 0}};
    Simplex best;
    double least = std::numeric_limits<double>::max();
    for (const auto& face : faces) {
      const SimplexCorner &a = corners[face[0]], &b = corners[face[1]], &c = corners[face[2]];
      Vector normal = Cross(b.at - a.at, c.at - a.at);
      double zero = -Dot(a.at, normal), other = Dot(corners[face[3]].at - a.at, normal);
      // With the fourth corner within 1e-10 of the plane its side means nothing, so such a face is
      // measured in any case.
      bool flat = other * other <= 1e-20 * Dot(normal, normal);
      if (!flat && zero * other > 0) continue;  // zero is on the same side as the fourth corner
      Simplex near = Triangle(a, b, c);
      Vector point = near.Nearest();
      if (double square = Dot(point, point); square < least) {
        least = square;
        best = near;
      }
    }
    if (best.count == 0) return false;
    *this = best;
    return true;
  }

  // Leaves at most three corners when it answers true, so that Between has room to add one.
  bool Reduce() {
    switch (count) {
      case 1: corners[0].share = 1; return true;
      case 2: *this = Line(corners[0], corners[1]); return true;
      case 3: *this = Triangle(corners[0], corners[1], corners[2]); return true;
    }
    return ReduceTetrahedron();
  }
};

}  // namespace

SolidGap Between(const Solid& first, const Solid& second, float enough) {
  // The normal points from the second solid to the first. Once the gap is surely wider than
  // `enough` the answer comes early: its distance is then only a lower bound and its point isn't
  // set.
  Vector origin(first.center);
  Core a(first, origin), b(second, origin);
  double radii = double(first.radius) + second.radius, stop = double(enough) + radii;
  Simplex simplex;
  Vector start = b.center * -1;
  if (Dot(start, start) == 0) start = {0, 1, 0};
  SimplexCorner corner{{}, b.Farthest(start), 1};
  corner.at = a.Farthest(start * -1) - corner.second;
  simplex.Set(corner);
  Vector way = corner.at;
  double square = Dot(way, way), scale = square;
  for (int round = 0; round < 48; ++round) {
    if (square <= 1e-14 * (scale + 1e-6)) return {static_cast<float>(-radii), {}, first.center, true};
    corner.second = b.Farthest(way);
    corner.at = a.Farthest(way * -1) - corner.second;
    scale = std::max(scale, Dot(corner.at, corner.at));
    double least = Dot(way, corner.at);  // a plane with this distance lies between them
    if (least > 0 && least * least > stop * stop * square) {
      return {static_cast<float>(least / std::sqrt(square) - radii), (way * (1 / std::sqrt(square))).Short(), {}};
    }
    // No point of the difference reaches below `least` along `way`, so the walk is within a
    // billionth of its end.
    if (square - least <= 1e-9 * square) break;
    simplex.corners[simplex.count++] = corner;
    Simplex before = simplex;
    if (!simplex.Reduce()) return {static_cast<float>(-radii), {}, first.center, true};
    Vector next = simplex.Nearest();
    double nextSquare = Dot(next, next);
    if (nextSquare >= square) {  // no digits left to come nearer
      // Back to the last good round: the newest corner stands at the end, and the others still
      // have their old shares.
      simplex = before;
      --simplex.count;
      break;
    }
    way = next;
    square = nextSquare;
  }
  double distance = std::sqrt(square);
  Vector normal = way * (1 / distance);
  // Two points with radius 0.5, the first at zero and the second at (3, 0, 0): distance 3 - 1 = 2,
  // normal (-1, 0, 0), touching point (2.5, 0, 0).
  return {static_cast<float>(distance - radii), normal.Short(),
          (simplex.OnSecond() + normal * double(second.radius) + origin).Short()};
}

SolidGap WayOut(const Solid& first, const Solid& second) {
  using Kind = Solid::Core;
  bool round = second.core == Kind::Point || second.core == Kind::Line;
  // Only the second solid's faces are tried, so a round one changes places with a first that has
  // some. This can't repeat, as the new second has faces.
  if (round && (first.core == Kind::Box || first.core == Kind::Hull)) {
    SolidGap back = WayOut(second, first);
    back.normal = -back.normal;
    return back;
  }
  Vector origin(first.center);
  Core core(first, origin);
  SolidGap best{-std::numeric_limits<float>::max(), Up, first.center, true};
  float radii = first.radius + second.radius;
  auto face = [&](Vector3 normal, Vector3 on) {
    normal = normal.Unit();
    if (normal == Vector3{}) return;
    // The least deep face wins. A ball of radius 0.5 centred 0.2 below a box's top gets 0 - 0.2 -
    // 0.5 = -0.7 there.
    double reach = Dot(core.Farthest(Vector(-normal)), Vector(normal));
    float distance = static_cast<float>(reach - Dot(Vector(on) - origin, Vector(normal))) - radii;
    if (distance > best.distance) {
      best.distance = distance;
      best.normal = normal;
    }
  };
  const Vector3(&axes)[3] = second.axes;
  // Normals turn by these cross products, not by the axes, to stay upright on stretched ones: with
  // axes (2, 0, 0), (0, 1, 0), (0, 0, 1) the normal (1, 1, 0) becomes (1, 2, 0).
  Vector3 back[3] = {Cross(axes[1], axes[2]), Cross(axes[2], axes[0]), Cross(axes[0], axes[1])};
  // Mirrored axes make the cross products point inward; this turns them back out.
  float turn = ::Dot(axes[0], back[0]) < 0 ? -1.0f : 1.0f;
  switch (second.core) {
    case Kind::Point:
    case Kind::Line: {
      Vector3 away = first.center - second.center;
      best.normal = away.LengthSquared() > 1e-8f ? away.Unit() : Up;
      best.distance = -radii;
      break;
    }
    case Kind::Triangle: face(::Cross(axes[0], axes[1]), second.center); break;
    case Kind::Box:
      for (int i = 0; i < 3; ++i) {
        face(back[i] * turn, second.center + axes[i]);
        face(back[i] * -turn, second.center - axes[i]);
      }
      break;
    case Kind::Hull:
      for (const Hull::Plane& plane : second.hull->planes) {
        Vector3 on = plane.normal * plane.distance;
        face((back[0] * plane.normal.x + back[1] * plane.normal.y + back[2] * plane.normal.z) * turn,
             second.center + axes[0] * on.x + axes[1] * on.y + axes[2] * on.z);
      }
      break;
  }
  return best;
}

// Along a line the distance of convex solids is a convex curve: steps by its slope come nearer and nearer and
// never pass the place where they touch.
std::optional<SurfacePoint> Sweep(const Solid& moving, Vector3 path, const Solid& still, float gap, float slack) {
  constexpr float Near = 2e-6f;
  float length = path.Length();
  if (length == 0) return {};
  Vector3 along = path / length;
  float stop = gap - slack, travelled = 0;
  SolidGap last;
  for (int round = 0; round < 32; ++round) {
    // No more than the rest of the path can be closed, so a wider gap needs no exact answer.
    SolidGap now = Between(moving.Moved(along * travelled), still, length - travelled + gap);
    if (now.deep && round == 0) return {};
    // What comes down flat on a surface may be a hair too deep by now to say where: it was said in the last round.
    if (now.deep) now = {.distance = stop, .normal = last.normal, .point = last.point};
    float speed = -Dot(now.normal, along), left = now.distance - stop;
    // The slope only gets flatter on the way, so what it can't reach by the path's end is never
    // reached.
    if (speed <= 1e-6f || left > speed * (length - travelled)) return {};
    if (left <= Near) {
      if (round == 0 && left < -Near && slack == 0) return {};  // it was inside from the start
      // Goes back from gap - slack to gap: with slack 0.01 and speed 0.5 by 0.02, but not behind
      // the start.
      return SurfacePoint{std::max(travelled - std::max(slack - std::max(left, 0.0f), 0.0f) / speed, 0.0f), now.point,
                          now.normal};
    }
    travelled += left / speed;
    last = now;
  }
  return {};
}
