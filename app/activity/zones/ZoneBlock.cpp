/*
 * Converts the kept settings of a zone's shape into measures and answers geometric questions about
 * it. ZoneShape reads and writes the stored lists, and ZoneRegion takes its measures once, when it
 * is built, so a changed shape needs a new region. Places are relative to the zone's origin, with
 * y upwards. Crossed cuts a straight way down to the part within each limit in turn and asks
 * whether anything is left.
 */
#include "app/activity/zones/ZoneBlock.h"

#include "app/activity/zones/Polygon.h"
#include "base/Numbers.h"

namespace Quelt::Creator {

namespace {

constexpr int CirclePoints = 40;

// Which part of the way lies between two values of one axis: from 0 to 1, or first after last.
struct Part {
  float first = 0, last = 1;
  void Clip(float from, float to, float low, float high) {
    const float way = to - from;
    // Without movement on this axis there is nothing to divide by: the whole way stays if it lies
    // between the limits, and none of it otherwise. A way that isn't finite counts as outside.
    if (way == 0 || !std::isfinite(way)) {
      if (way != 0 || from < low || from > high) last = -1;
      return;
    }
    // From -1 to 3 with limits 0 and 2, a is 0.25 and b is 0.75. Taking the smaller and larger of
    // them makes it work in both directions.
    const float a = (low - from) / way, b = (high - from) / way;
    first = std::max(first, std::min(a, b));
    last = std::min(last, std::max(a, b));
  }
  // Within a ball or circle around the origin.
  void ClipRound(float fromSquared, float along, float waySquared, float radius) {
    if (waySquared == 0) {
      if (fromSquared > radius * radius) last = -1;
      return;
    }
    // The two solutions of the quadratic equation for the rim. From -3 to 3 through the middle of
    // radius 1, half is -0.5 and root about 0.028, so the part is 0.33 to 0.67.
    const float half = along / waySquared, root = half * half - (fromSquared - radius * radius) / waySquared;
    // Written this way round so that a root that isn't a number also counts as a miss.
    if (!(root >= 0)) return void(last = -1);
    first = std::max(first, -half - std::sqrt(root));
    last = std::min(last, -half + std::sqrt(root));
  }
  bool Any() const { return first <= last; }
};

}  // namespace

// ---- as it is kept

float ZoneShape::Round(float metres) { return Numbers::Round(metres * 100) / 100; }

// Kept as width, depth, height but used as width, height, depth, hence the swap here and in
// SetBoxSize. A list that is too short gives the default box.
Vector3 ZoneShape::BoxSize() const { return size.size() < 3 ? Vector3{4, 3, 4} : Vector3{size[0], size[2], size[1]}; }

void ZoneShape::SetBoxSize(Vector3 box) { size = {Round(box.x), Round(box.z), Round(box.y)}; }

std::vector<Vector2> ZoneShape::Corners() const {
  std::vector<Vector2> places;
  for (const std::vector<float>& corner : corners) {
    if (corner.size() > 1) places.push_back({corner[0], corner[1]});
  }
  return places;
}

void ZoneShape::SetCorners(const std::vector<Vector2>& places) {
  corners.clear();
  for (Vector2 place : places) corners.push_back({Round(place.x), Round(place.y)});
}

float ZoneShape::Height() const {
  if (kind == Sphere) return 2 * radius;
  // An unknown kind is measured as a box, as in Outline and ZoneRegion.
  return kind == Cylinder || kind == Floor ? height : BoxSize().y;
}

std::vector<Vector2> ZoneShape::Outline() const {
  if (kind == Floor) return Corners();
  std::vector<Vector2> outline;
  if (kind == Cylinder || kind == Sphere) {
    for (int i = 0; i < CirclePoints; ++i) {
      // Starts at positive z and turns towards positive x, 9 degrees a step. The box below runs
      // the other way round, so users of an outline can't rely on its direction.
      const float angle = 2 * Pi * static_cast<float>(i) / CirclePoints;
      outline.push_back({radius * std::sin(angle), radius * std::cos(angle)});
    }
    return outline;
  }
  const Vector3 half = BoxSize() * 0.5f;
  return {{-half.x, -half.z}, {half.x, -half.z}, {half.x, half.z}, {-half.x, half.z}};
}

// ---- ready for questions

ZoneRegion::ZoneRegion(const ZoneShape& shape)
    : radius_(shape.radius), height_(shape.Height()), outline_(shape.Outline()) {
  const Vector3 box = shape.BoxSize();
  half_ = {box.x / 2, box.z / 2};
  if (shape.kind == ZoneShape::Cylinder) kind_ = Kind::Cylinder;
  if (shape.kind == ZoneShape::Sphere) kind_ = Kind::Sphere;
  if (shape.kind == ZoneShape::Floor) kind_ = Kind::Floor;
  float wide = 0;
  // For the default box the farthest corner is 2.83 away and the height 3, which gives 4.12, plus
  // a centimetre to spare. For a sphere this is more than needed, but never too little.
  for (Vector2 corner : outline_) wide = std::max(wide, corner.Length());
  reach_ = Vector2{wide, std::max(height_, ZoneShape::Below)}.Length() + 0.01f;
}

bool ZoneRegion::Contains(Vector3 place) const {
  // A sphere rests on the origin, so its middle is one radius above it.
  if (kind_ == Kind::Sphere) return (place - Up * radius_).LengthSquared() <= radius_ * radius_;
  if (!(place.y >= -ZoneShape::Below && place.y <= height_)) return false;
  if (kind_ == Kind::Floor) return Polygon::Contains(outline_, {place.x, place.z});
  if (kind_ == Kind::Cylinder) return place.x * place.x + place.z * place.z <= radius_ * radius_;
  return std::abs(place.x) <= half_.x && std::abs(place.z) <= half_.y;
}

bool ZoneRegion::Crossed(Vector3 from, Vector3 to) const {
  Part part;
  if (kind_ == Kind::Sphere) {
    from.y -= radius_;
    to.y -= radius_;
    const Vector3 way = to - from;
    part.ClipRound(from.LengthSquared(), Dot(from, way), way.LengthSquared(), radius_);
    return part.Any();
  }
  part.Clip(from.y, to.y, -ZoneShape::Below, height_);
  const Vector2 a{from.x, from.z}, way = Vector2{to.x, to.z} - a;
  // The polygon knows no height, so it gets only the stretch that lies between ground and top. If
  // nothing is left of that, the ends mean nothing and must not be used.
  if (kind_ == Kind::Floor) return part.Any() && Polygon::Crossed(outline_, a + way * part.first, a + way * part.last);
  if (kind_ == Kind::Cylinder) {
    part.ClipRound(Dot(a, a), Dot(a, way), Dot(way, way), radius_);
  } else {
    part.Clip(from.x, to.x, -half_.x, half_.x);
    part.Clip(from.z, to.z, -half_.y, half_.y);
  }
  return part.Any();
}

Vector3 ZoneRegion::NearestOutside(Vector3 place, float margin) const {
  // Round shapes are treated as their outline of 40 corners, whose sides lie up to 0.3% of the
  // radius inside the true circle: 6 mm at 2 metres. The margin has to be larger than that to end
  // up outside. The height stays as it was.
  const auto [edge, outward] = Polygon::Nearest(outline_, {place.x, place.z});
  return {edge.x + outward.x * margin, place.y, edge.y + outward.y * margin};
}

float ZoneRegion::Area() const { return Polygon::Area(outline_); }

bool ZoneBlock::Notices(std::string_view kind) const { return std::ranges::find(notices, kind) != notices.end(); }

}  // namespace Quelt::Creator
