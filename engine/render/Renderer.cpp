/*
 * Keeps the list of renderers that are enabled and, for each one, a cached placement: world matrix
 * rows, stretched and mirrored flags, bounds. Moves and mesh changes make that cache stale, and
 * placed() has Place() fill it again when somebody asks. Overrides are held by part, with a
 * negative part for the values that serve all of them.
 */
#include "engine/render/Renderer.h"

#include "base/PerRun.h"
#include "engine/render/DrawList.h"

namespace {
PerRun<std::vector<Renderer*>> shownRenderers;
}

std::span<Renderer* const> Renderer::All() { return *shownRenderers; }

// The copy's placement, hides and slot start afresh, so it is placed by its own node.
Renderer::Renderer(const Renderer& other)
    : Component(other),
      materials(other.materials),
      shadows(other.shadows),
      receivesShadows(other.receivesShadows),
      lightFromPlace(other.lightFromPlace),
      mirrorsPlace(other.mirrorsPlace),
      forcedLevel(other.forcedLevel),
      order(other.order),
      mesh_(other.mesh_),
      overrides_(other.overrides_) {}

void Renderer::OnEnable() {
  *slot_ = static_cast<int>(shownRenderers->size());
  shownRenderers->push_back(this);
}

void Renderer::OnDisable() {
  std::vector<Renderer*>& all = shownRenderers;
  size_t slot = static_cast<size_t>(*slot_);
  // The last one takes the freed slot and learns its new number, so leaving costs the same however
  // long the list is. The order of the list changes.
  all[slot] = all.back();
  *all[slot]->slot_ = static_cast<int>(slot);
  all.pop_back();
}

void Renderer::SetMaterial(const Own<Material>& material, size_t part) {
  if (materials.size() <= part) materials.resize(part + 1);
  materials[part] = material;
}

void Renderer::SetOverrides(const Overrides& values, int part) {
  // Dropping the old entry first keeps at most one for a part.
  std::erase_if(overrides_, [&](const PartOverrides& one) { return one.part == part; });
  if (!values.Empty()) overrides_.push_back({part, values});
}

Overrides Renderer::GetOverrides(int part) const {
  for (const PartOverrides& one : overrides_) {
    if (one.part == part) return one.values;
  }
  return {};
}

// The pointer leads into the list, so it must not be kept across SetOverrides.
const Overrides* Renderer::OverridesOf(int part) const {
  const Overrides* found = nullptr;
  for (const PartOverrides& one : overrides_) {
    if (one.part == part) return &one.values;
    if (one.part < 0) found = &one.values;
  }
  return found;
}

const Bounds& Renderer::WorldBounds() const {
  placed();
  return bounds_;
}

Bounds Renderer::ComputeBounds() const { return mesh_ ? mesh_->bounds.Transformed(node().world()) : Bounds{}; }

void Renderer::Place() const {
  const Matrix4& world = node().world();
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 4; ++column) place_.rows[row * 4 + column] = world(row, column);
  }
  float x = world.Direction(Right).LengthSquared(), y = world.Direction(Up).LengthSquared(),
        z = world.Direction(Forward).LengthSquared(), most = std::max({x, y, z}) * 0.001f;
  // Squared lengths may differ by a thousandth of the largest. Scales 2, 2, 2.1 give 4, 4, 4.41:
  // 0.41 is above 0.00441, so stretched.
  place_.stretched = std::abs(x - y) > most || std::abs(x - z) > most;
  place_.mirrored = world.Determinant3() < 0;
  bounds_ = ComputeBounds();
  placed_ = true;
  if (mesh_) seen_ = mesh_->version();
}

void MeshRenderer::List(DrawList& list) {
  const Own<Mesh>& mesh = this->mesh();
  if (!mesh || mesh->Ended() || materials.empty()) return;
  for (int part = 0; part < mesh->PartCount(); ++part) {
    // More parts than materials: the last one serves the rest.
    const Own<Material>& material = materials[std::min(static_cast<size_t>(part), materials.size() - 1)];
    if (material && !material->Ended()) list.Add(*this, *mesh, *material, part);
  }
}
