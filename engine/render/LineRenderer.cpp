/*
 * Draws a line as a flat strip of triangles, laid for the place it is seen from. The setters store
 * what is new and count the change; List looks for a mesh that still fits the viewer and otherwise
 * has a Strip lay one from the places in the world. The Strip walks these once: At sets place,
 * width and normal, then End or Bend adds pairs of corners, which Lay joins into triangles.
 */
#include "engine/render/LineRenderer.h"

#include "engine/render/DrawList.h"
#include "engine/scene/Clock.h"

namespace {

constexpr float Sharpest = 2;  // how far a bend that isn't rounded reaches out, in half widths

// Lays pairs of corners along a line, left and right of it as it is seen from one place.
class Strip {
 public:
  Strip(Mesh& mesh, const LineRenderer::Look& look, const std::vector<Vector3>& places,
        std::function<Vector3(Vector3)> towards)
      : mesh_(mesh), look_(look), places_(places), towards_(std::move(towards)) {
    size_t count = places.size();
    // A closed line has one segment more, from the last place back to the first: three places give
    // two lengths if open, three if closed.
    for (size_t i = 0; i + 1 < count + look.closed; ++i)
      lengths_.push_back((places[(i + 1) % count] - places[i]).Length());
    for (float length : lengths_) whole_ += length;
  }

  void Lay() {
    mesh_.positions.clear();
    mesh_.normals.clear();
    mesh_.colors.clear();
    values_.clear();
    size_t segments = lengths_.size();
    // On a closed line the last round comes back to the first place, with a share of 1 instead of
    // 0, so colour and texture run through to the end. The distance passed isn't reset, so a Strip
    // can be laid just once.
    for (size_t i = 0; i <= segments; ++i) {
      bool first = i == 0, last = i == segments;
      At(places_[i % places_.size()], Clamp01(passed_ / whole_));
      if (look_.closed || (!first && !last))
        Bend(Way(first ? segments - 1 : i - 1), Way(last ? 0 : i),
             std::min(lengths_[first ? segments - 1 : i - 1], lengths_[last ? 0 : i]));
      else
        End(Way(first ? 0 : i - 1), first);
      if (!last) passed_ += lengths_[i];
    }
    mesh_.uv[0] = values_;
    std::vector<uint32_t> indices;
    // Each pair shares four corners with the next one. Three pairs make six corners, so left takes
    // 0 and 2 and gives four triangles.
    for (uint32_t left = 0; left + 3 < mesh_.positions.size(); left += 2) {
      indices.insert(indices.end(), {left, left + 2, left + 1, left + 2, left + 3, left + 1});
    }
    mesh_.SetTriangles(std::move(indices));
    mesh_.Changed();
  }

 private:
  Vector3 Way(size_t segment) const {
    return (places_[(segment + 1) % places_.size()] - places_[segment]) / lengths_[segment];
  }
  Vector3 Side(Vector3 way) const {
    Vector3 side = Cross(way, normal_);
    // A line that runs straight at the viewer has no side of its own, as the cross product is
    // close to zero. Any direction across it will do, and Right stands in where Up would be too
    // close to the way.
    return side.LengthSquared() > 1e-8f ? side.Unit() : Cross(way, std::abs(way.y) < 0.9f ? Up : Right).Unit();
  }

  void At(Vector3 place, float share) {
    place_ = place;
    share_ = share;
    half_ = Lerp(look_.startWidth, look_.endWidth, share) / 2;
    normal_ = towards_(place);
  }

  void Add(Vector3 left, Vector3 right) {
    Color color = Lerp(look_.startColor, look_.endColor, share_);
    float along = look_.repeats ? passed_ / std::max(half_ * 2, 1e-5f) : share_;
    for (Vector3 corner : {left, right}) {
      mesh_.positions.push_back(place_ + corner);
      mesh_.normals.push_back(normal_);
      mesh_.colors.push_back(color);
    }
    values_.push_back({along, 1});
    values_.push_back({along, 0});
  }

  void End(Vector3 way, bool first) {
    Vector3 side = Side(way) * half_, out = way * (first ? -half_ : half_);
    auto round = [&](int piece) {
      float angle = static_cast<float>(piece) / static_cast<float>(look_.caps) * 90 * ToRadians;
      Add(out * std::sin(angle) + side * std::cos(angle), out * std::sin(angle) - side * std::cos(angle));
    };
    // The start runs from its tip to the full width and the end the other way round, so that the
    // pairs follow each other along the line. With two pieces the start is laid at 90, 45 and then
    // 0 degrees.
    for (int piece = look_.caps; first && piece > 0; --piece) round(piece);
    Add(side, -side);
    for (int piece = 1; !first && piece <= look_.caps; ++piece) round(piece);
  }

  // The inner corners of both segments meet; the outer ones are joined by a point or by an arc.
  void Bend(Vector3 before, Vector3 after, float room) {
    Vector3 from = Side(before), to = Side(after), middle = from + to;
    // The two sides nearly cancel out here, so there is no middle to aim at, and each segment gets
    // a square end.
    if (middle.LengthSquared() < 1e-3f) {  // it turns back
      Add(from * half_, from * -half_);
      return Add(to * half_, to * -half_);
    }
    middle = middle.Unit();
    // The slope is the cosine of half the bend. At a right angle it is about 0.71, so the corners
    // lie 1.41 half widths out; the outer one stops at Sharpest, the inner one at the length of
    // the shorter segment or half the width, whichever is more.
    float slope = std::max(Dot(middle, from), 0.01f), inner = Dot(from, after) > 0 ? 1.0f : -1.0f;
    Vector3 inside = middle * (inner * std::min(half_ / slope, std::max(room, half_)));
    auto join = [&](Vector3 outside) { inner > 0 ? Add(inside, outside) : Add(outside, inside); };
    if (look_.corners == 0 || slope > 0.9999f) return join(middle * (-inner * half_ * std::min(1 / slope, Sharpest)));
    for (int piece = 0; piece <= look_.corners; ++piece) {
      Vector3 way = Lerp(from, to, static_cast<float>(piece) / static_cast<float>(look_.corners));
      join((way.LengthSquared() > 1e-8f ? way.Unit() : middle) * (-inner * half_));
    }
  }

  Mesh& mesh_;
  const LineRenderer::Look& look_;
  const std::vector<Vector3>& places_;
  std::function<Vector3(Vector3)> towards_;  // from a place to who looks
  std::vector<float> lengths_;
  std::vector<Vector2> values_;
  float whole_ = 0, passed_ = 0, share_ = 0, half_ = 0;
  Vector3 place_, normal_;
};

}  // namespace

void LineRenderer::Changed() {
  ++changes_;
  MarkBounds();
}

void LineRenderer::SetLook(const Look& look) {
  if (look == look_) return;
  look_ = look;
  Changed();
}

void LineRenderer::SetPoints(std::vector<Vector3> points) {
  if (points == points_) return;
  points_ = std::move(points);
  Changed();
}

void LineRenderer::SetPoint(size_t index, Vector3 place) {
  if (points_.size() <= index) points_.resize(index + 1);
  if (points_[index] == place) return;
  points_[index] = place;
  Changed();
}

std::vector<Vector3> LineRenderer::Places() const {
  std::vector<Vector3> places;
  for (Vector3 point : points_) {
    if (!look_.inWorld) point = node().world().Point(point);
    // Way divides by the length of a segment, so places that fall together must go, also where a
    // closed line meets its start.
    if (places.empty() || (point - places.back()).Length() > 1e-6f) places.push_back(point);
  }
  if (look_.closed && places.size() > 1 && (places.front() - places.back()).Length() <= 1e-6f) places.pop_back();
  return places;
}

Bounds LineRenderer::ComputeBounds() const {
  Bounds bounds;
  float reach = std::max(look_.startWidth, look_.endWidth) / 2 * Sharpest;
  for (Vector3 place : Places()) {
    bounds.Add(place - One * reach);
    bounds.Add(place + One * reach);
  }
  return bounds;
}

void LineRenderer::List(DrawList& list) {
  const Own<Material>& material = materials.empty() ? Own<Material>() : materials[0];
  if (!material || material->Ended() || points_.size() < 2) return;
  const Sight& sight = list.sight();
  bool flat = sight.projection(3, 3) != 0;  // as if seen from very far away
  // Such a view has no single eye. One far behind it makes the directions to it almost parallel.
  Vector3 eye = flat ? sight.eye - sight.forward * 1e5f : sight.eye;
  const Matrix4& world = node().world();
  auto fits = [&](const Turned& one) {
    // The node's matrix matters if the points are in the node or the line lies flat as the node
    // does; otherwise the node may move without a new mesh.
    return one.changes == changes_ && one.eye == eye && ((look_.inWorld && look_.facesViewer) || one.world == world);
  };
  auto found = std::ranges::find_if(*turned_, fits);
  if (found == turned_->end()) {
    // One that another camera draws in this frame has to stay as it is.
    found = std::ranges::find_if(*turned_, [](const Turned& one) { return one.frame != Clock::Frame(); });
    if (found == turned_->end()) found = turned_->insert(found, {Make<Mesh>("Line")});
    std::vector<Vector3> places = Places();
    if (places.size() < 2) return;
    Vector3 front = -world.Direction(Forward).Unit();
    Strip(*found->mesh, look_, places, [&](Vector3 place) {
      return look_.facesViewer ? (eye - place).Unit() : front;
    }).Lay();
    found->eye = eye;
    found->world = world;
    found->changes = changes_;
  }
  found->frame = Clock::Frame();
  // The places are in the world already, hence the empty matrix.
  list.AddMesh(*found->mesh, *material, 0, Matrix4(), node().layer, OverridesOf(0), order);
}
