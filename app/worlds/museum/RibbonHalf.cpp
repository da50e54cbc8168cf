#include "app/worlds/museum/RibbonHalf.h"

#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"

void RibbonHalf::Look(const Node& whole) {
  const auto& drawn = *whole.Below<MeshRenderer>(false);
  mesh_ = Make<Mesh>("Half a ribbon");
  mesh_->positions.resize(2 * Points);
  mesh_->normals.resize(2 * Points);
  mesh_->colors.assign(2 * Points, drawn.mesh()->colors.front());
  std::vector<uint32_t> faces;
  for (uint32_t i = 0; i + 3 < 2 * Points; i += 2) faces.insert(faces.end(), {i, i + 1, i + 2, i + 2, i + 1, i + 3});
  mesh_->SetTriangles(std::move(faces));
  node().Add<MeshRenderer>([&](MeshRenderer& made) {
    made.SetMesh(mesh_);
    made.SetMaterial(drawn.materials.front());
  });
}

void RibbonHalf::OnEnable() {
  for (size_t i = 0; i < places_.size(); ++i)
    places_[i] = Lerp(post, cut, static_cast<float>(i) / static_cast<float>(Points - 1));
  before_ = places_;
  left_ = 0;
}

void RibbonHalf::OnFrame() {
  constexpr float Step = 1 / 120.0f, Most = 0.1f;  // seconds
  left_ = std::min(left_ + Clock::Delta(), Most);
  for (; left_ >= Step; left_ -= Step) Fall(Step);
  if (mesh_) Draw();
}

void RibbonHalf::Fall(float seconds) {
  constexpr float Gravity = 9.8f, Keeps = 0.985f;  // of its speed: cloth is slowed by the air
  constexpr int Rounds = 12;
  const float link = Distance(post, cut) / static_cast<float>(Points - 1);
  for (size_t i = 1; i < places_.size(); ++i) {
    const Vector3 was = places_[i];
    places_[i] += (was - before_[i]) * Keeps - Up * (Gravity * seconds * seconds);
    before_[i] = was;
  }
  for (int round = 0; round < Rounds; ++round) {
    for (size_t i = 1; i < places_.size(); ++i) {
      const Vector3 way = places_[i] - places_[i - 1];
      const Vector3 off = way - way.Unit() * link;
      if (i == 1) {
        places_[i] -= off;
        continue;
      }
      places_[i - 1] += off * 0.5f;
      places_[i] -= off * 0.5f;
    }
  }
  for (Vector3& place : places_) place.y = std::max(place.y, floor + 0.01f);
}

// Its face stays towards those who stood before it.
void RibbonHalf::Draw() {
  const Vector3 face = Cross(cut - post, Up).Unit();
  for (size_t i = 0; i < places_.size(); ++i) {
    const Vector3 along = (places_[std::min(i + 1, places_.size() - 1)] - places_[i ? i - 1 : 0]).Unit();
    const Vector3 side = Cross(face, along).Unit() * (width / 2);
    mesh_->positions[2 * i] = places_[i] + side;
    mesh_->positions[2 * i + 1] = places_[i] - side;
    mesh_->normals[2 * i] = mesh_->normals[2 * i + 1] = face;
  }
  mesh_->Changed();
}
