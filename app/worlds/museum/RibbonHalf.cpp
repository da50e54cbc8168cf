/*
 * Lets one half of a cut ribbon fall like cloth and draws it as a strip. Look builds the mesh with
 * the whole ribbon's colour and material; OnEnable lays the points in a straight line from post to
 * cut, so both must be set before. OnFrame then moves the points in fixed steps with Fall and
 * writes the strip's two edges anew with Draw.
 */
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
  // Corners 2i and 2i + 1 are the two edges at point i; 16 points give 15 quads, the last from
  // corners 28 to 31.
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
  // After a long frame about 12 steps are made at most and the rest of the time is dropped, so
  // slow frames can't pile up work.
  left_ = std::min(left_ + Clock::Delta(), Most);
  for (; left_ >= Step; left_ -= Step) Fall(Step);
  if (mesh_) Draw();
}

void RibbonHalf::Fall(float seconds) {
  constexpr float Gravity = 9.8f, Keeps = 0.985f;  // of its speed: cloth is slowed by the air
  constexpr int Rounds = 12, Curve = 4;
  const float link = Distance(post, cut) / static_cast<float>(Points - 1);
  for (size_t i = 1; i < places_.size(); ++i) {
    const Vector3 was = places_[i];
    // The way made in the last step stands for the speed, so the steps must be equally long.
    places_[i] += (was - before_[i]) * Keeps - Up * (Gravity * seconds * seconds);
    before_[i] = was;
  }
  for (int round = 0; round < Rounds; ++round) {
    for (size_t i = 1; i < places_.size(); ++i) {
      const Vector3 way = places_[i] - places_[i - 1];
      const Vector3 off = way - way.Unit() * link;
      if (i == 1) {
        // Point 0 is fixed to the post, so point 1 takes the whole correction; further on, two
        // neighbours share it.
        places_[i] -= off;
        continue;
      }
      places_[i - 1] += off * 0.5f;
      places_[i] -= off * 0.5f;
    }
    // It bends in a curve, not in a fold.
    for (size_t i = Curve; i < places_.size(); ++i) {
      const Vector3 way = places_[i] - places_[i - Curve];
      // Points four links apart are pushed away from each other when closer than 3.4 links: 0.34 m
      // for links of 0.1 m.
      const float least = 0.85f * link * Curve, length = way.Length();
      if (length >= least) continue;
      const Vector3 off = way.Unit() * ((least - length) / 2);
      if (i > Curve) places_[i - Curve] -= off;
      places_[i] += off;
    }
  }
  for (Vector3& place : places_) place.y = std::max(place.y, floor + 0.01f);
}

// Where it hangs, its face stays towards those who stood before it; where it lies, it has turned over and lies flat.
void RibbonHalf::Draw() {
  const Vector3 face = Cross(cut - post, Up).Unit();
  constexpr float Turning = 0.22f, Wave = 0.05f;  // metres: above the floor; to both sides, where it lies
  constexpr float Gathered = 0.6f;                // of its width, where it hangs
  for (size_t i = 0; i < places_.size(); ++i) {
    const Vector3 along = (places_[std::min(i + 1, places_.size() - 1)] - places_[i ? i - 1 : 0]).Unit();
    // Points at rest are 0.01 m above the floor and so lie fully; at 0.12 m the strip is half
    // turned.
    const float lies = 1 - SmoothStep(0.02f, Turning, places_[i].y - floor);
    const Vector3 way = Lerp(Cross(face, along).Unit(), -face, lies).Unit();
    const Vector3 side = way * (width / 2 * Lerp(Gathered, 1, lies));
    const Vector3 middle = places_[i] + face * (Wave * lies * std::sin(0.8f * static_cast<float>(i)));
    mesh_->positions[2 * i] = middle + side;
    mesh_->positions[2 * i + 1] = middle - side;
    mesh_->normals[2 * i] = mesh_->normals[2 * i + 1] = Cross(along, way).Unit();
  }
  mesh_->Changed();
}
