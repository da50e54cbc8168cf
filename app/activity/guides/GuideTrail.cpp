#include "app/activity/guides/GuideTrail.h"

#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/guides/GuideWay.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltPaper.h"
#include "app/making/panels/CreatorEdit.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {

constexpr float DotRadius = 0.08f, Rim = 0.022f, Raised = 0.03f, OverTreads = 0.22f;  // metres
constexpr int Corners = 14;

// A disc that lies on the floor, on a ramp as well.
void AddDot(Mesh& mesh, std::vector<uint32_t>& triangles, Vector3 place, Vector3 normal, float radius, Color colour) {
  const Vector3 aside = Cross(normal, std::abs(normal.z) < 0.9f ? Forward : Right).Unit();
  const Vector3 ahead = Cross(aside, normal);
  const auto middle = static_cast<uint32_t>(mesh.positions.size());
  mesh.positions.push_back(place);
  for (uint32_t i = 0; i < Corners; ++i) {
    const float angle = static_cast<float>(i) * 2 * Pi / Corners;
    mesh.positions.push_back(place + (aside * std::sin(angle) + ahead * std::cos(angle)) * radius);
    triangles.insert(triangles.end(), {middle, middle + 1 + i, middle + 1 + (i + 1) % Corners});
  }
  mesh.colors.resize(mesh.positions.size(), colour);
}

}  // namespace

GuideTrail::~GuideTrail() {
  if (node_) DestroyNow(*node_);
}

void GuideTrail::Lead(Vector3 feet, Vector3 to) {
  constexpr double Every = 0.5;               // seconds
  constexpr float Walked = 2, Still = 0.05f;  // metres
  const double now = Clock::RealTime();
  const float moved = std::max(Distance(feet, foundFrom_), Distance(to, foundTo_));
  const bool changed = std::exchange(foundIn_, QueltNavMesh::Built()) != QueltNavMesh::Built();
  if (foundAt_ >= 0 && !changed && moved < Walked && (now - foundAt_ < Every || moved < Still)) return;
  way_ = GuideWay::Find(feet, to);
  foundFrom_ = feet;
  foundTo_ = to;
  foundAt_ = now;
  stale_ = true;
}

Vector3 GuideTrail::NextBend() const { return GuideWay::NextBend(way_); }

void GuideTrail::Lay(Color colour) {
  if (!node_) {
    node_ = Scenes::Active().Add("GuideDots");
    node_->Add<EditExcludeFromBounds>();
    for (Part& part : parts_) {
      part.paint = Material::Of("Sprites/Default");
      part.dots = node_->AddChild("Dots").Add<MeshRenderer>([&](MeshRenderer& made) {
        made.SetMaterial(part.paint);
        made.shadows = Shadows::Off;
        made.receivesShadows = false;
      });
    }
  }
  std::array<Own<Mesh>, Waves> meshes;
  std::array<std::vector<uint32_t>, Waves> triangles;
  for (Own<Mesh>& mesh : meshes) mesh = Make<Mesh>("GuideDots");
  const std::vector<Vector3> steps = GuideWay::Steps(way_, Apart, FromFeet, Most);
  constexpr float Gone = 3;  // the last few dots before the goal would look like spilled paint
  const float whole = std::min(static_cast<float>(steps.size()) / Gone - 1, 1.0f);
  constexpr float Stair = 0.5f;  // metres up from dot to dot, at most: what stands on a table is reached from the floor
  float height = way_.front().y;
  const Color pale = UI::QueltPaper::OnCards(UI::ColorRole::SurfaceRaised);
  for (size_t i = 0; i < steps.size() && whole > 0; ++i) {
    const CreatorEdit::Surface floor = CreatorEdit::Meet({steps[i] + Up * 0.6f, -Up}, 2.5f);
    const float before = std::exchange(height, floor ? floor->point.y : steps[i].y);
    if (i > 0 && height - before > Stair) break;
    const Vector3 normal = floor && floor->normal.y > 0.5f ? floor->normal : Up;
    const float size = whole * std::min(static_cast<float>(i + 1) / 3, 1.0f);  // the first ones are small
    // Counted from the end, so that a dot shines on in its turn while one walks.
    const size_t wave = (steps.size() - i) % Waves;
    // The ground that people walk up on is mostly a ramp that runs through the treads of a stair.
    const float raised = Raised + OverTreads * std::hypot(normal.x, normal.z);
    const Vector3 place = (floor ? floor->point : steps[i]) + Up * raised;
    AddDot(*meshes[wave], triangles[wave], place, normal, (DotRadius + Rim) * size, pale);
    AddDot(*meshes[wave], triangles[wave], place, normal, DotRadius * size, colour);
  }
  for (size_t i = 0; i < Waves; ++i) {
    meshes[i]->SetTriangles(std::move(triangles[i]));
    meshes[i]->ComputeNormals();
    meshes[i]->Changed();
    parts_[i].dots->node().SetActive(!meshes[i]->positions.empty());
    parts_[i].dots->SetMesh(meshes[i]);
  }
  stale_ = false;
}

void GuideTrail::Draw(Color colour, float fade) {
  if (stale_ || !node_) Lay(colour);
  for (size_t i = 0; i < Waves; ++i) {
    const double phase = 4 * Clock::RealTime() + 2 * Pi * static_cast<double>(i) / Waves;
    const float light = 0.55f + 0.45f * static_cast<float>(std::sin(phase));
    parts_[i].paint->SetColor({1, 1, 1, std::clamp(fade * light, 0.0f, 1.0f)});
  }
}

}  // namespace Quelt::Creator
