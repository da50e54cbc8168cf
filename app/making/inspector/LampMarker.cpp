/*
 * Builds a small figure at a light for those who edit and keeps it in step with that light.
 * OnFrame builds it when it is first needed and again when the kind or a spot's angle changes,
 * shows or hides it with the creator markers, and tints it while they are shown. Build leaves the
 * parts white and forgets the last tint, so that the next tinting reaches the new figure.
 */
#include "app/making/inspector/LampMarker.h"

#include "app/making/editing/marks/ThingSign.h"
#include "app/making/panels/CreatorMarkers.h"
#include "engine/render/Renderer.h"

using Quelt::Creator::CreatorMarkers;

namespace {

// Its point in the light, without a base, seen from both sides.
Own<Mesh> Cone(float length, float radius) {
  constexpr uint32_t Sides = 20;
  auto made = Make<Mesh>("QUELT light cone");
  made->positions.push_back({});
  std::vector<uint32_t> faces;
  for (uint32_t side = 0; side < Sides; ++side) {
    const float turn = 2 * Pi * static_cast<float>(side) / Sides;
    made->positions.push_back({radius * std::cos(turn), radius * std::sin(turn), length});
    // Vertex 0 is the tip and the rim runs from 1 to 20. For side 19 next is 20 % 20 + 1 = 1,
    // which closes the cone.
    const uint32_t here = side + 1, next = (side + 1) % Sides + 1;
    faces.insert(faces.end(), {0, here, next, 0, next, here});
  }
  made->SetTriangles(std::move(faces));
  made->ComputeNormals();
  made->Changed();
  return made;
}

}  // namespace

void LampMarker::Build(Light& light) {
  if (marker_) DestroyNow(*marker_);
  kind_ = static_cast<int>(light.kind);
  angle_ = light.angle;
  tint_.reset();
  Node& marker = light.node().AddChild("LightMarker");
  marker_ = marker;
  const auto part = [&](const Own<Mesh>& mesh, Vector3 at, Quaternion turn, Vector3 size) {
    CreatorMarkers::Part(marker, mesh, at, turn, size, {1, 1, 1});
  };
  marker.Add<Quelt::Editing::ThingSign>();
  const Quaternion ahead = Quaternion::Euler({90, 0, 0});
  switch (light.kind) {
    case Light::Kind::Sun:
      part(Mesh::Sphere(), {}, {}, One * 0.5f);
      for (const Vector3 beside : {Vector3{}, Vector3{0.28f, 0, 0}, {-0.28f, 0, 0}, {0, 0.28f, 0}, {0, -0.28f, 0}})
        part(Mesh::Cylinder(), beside + Forward * 0.75f, ahead, {0.05f, 0.5f, 0.05f});
      break;
    case Light::Kind::Spot: {
      constexpr float Long = 1.4f, Narrowest = 1, Widest = 150;
      part(Mesh::Sphere(), {}, {}, One * 0.3f);
      // An angle of 90 gives a radius of 1.4 * tan 45 = 1.4. The clamp at 150 keeps the tangent,
      // and with it the cone, from growing without bound.
      part(Cone(Long, Long * std::tan(std::clamp(light.angle, Narrowest, Widest) * ToRadians / 2)), {}, {}, One);
      break;
    }
    case Light::Kind::Lamp:
      part(Mesh::Sphere(), {}, {}, One * 0.4f);
      for (const Vector3 way : {Up, -Up, Right, -Right, Forward, -Forward}) {
        // The cylinder's length runs along y, so spokes on x and z have to be laid over.
        const Quaternion turn = way.y != 0 ? Quaternion{} : way.z != 0 ? ahead : Quaternion::Euler({0, 0, 90});
        part(Mesh::Cylinder(), way * 0.42f, turn, {0.05f, 0.15f, 0.05f});
      }
      break;
  }
}

void LampMarker::OnFrame() {
  const bool editing = CreatorMarkers::Shown();
  auto* light = node().Below<Light>();
  if (!light || (!marker_ && !editing)) return;
  if (!marker_ || *kind_ != static_cast<int>(light->kind) ||
      (light->kind == Light::Kind::Spot && std::abs(light->angle - angle_) > 0.01f))
    Build(*light);
  if (marker_->active() != editing) marker_->SetActive(editing);
  if (!editing) return;
  // A light that is off keeps 0.4 of its colour: red becomes (1, 0.6, 0.6).
  const Color tint = Lerp(Color{1, 1, 1}, light->color, light->enabled() ? 1 : TakenUp).WithAlpha(Opacity);
  if (std::exchange(tint_, tint) != tint) CreatorMarkers::TintAll(*marker_, tint);
}
