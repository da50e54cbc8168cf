#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "base/Task.h"
#include "engine/physics/Collider.h"

// Finds ways on foot through a part of the world. It is made of the things that stand there when it is built, in tiles
// on worker threads, and never changes afterwards.
//
//   Own<WalkingMesh> mesh = co_await WalkingMesh::Build(area, {}, &CountsAsGround);
//   std::vector<Vector3> way = mesh->Route(here, there);
class WalkingMesh final : public Object {
 public:
  struct Walker {
    float radius = 0.3f, height = 1.7f;
    float slope = 40;         // degrees
    float step = 0.35f;       // how high
    float cell = 0.1f;        // how exactly it is measured
    float smallestPlace = 1;  // square metres; smaller ones don't count
  };
  using Counts = std::function<bool(const Collider& collider)>;  // triggers never do
  // Waits a frame now and then, so that none takes long.
  static Task<Own<WalkingMesh>> Build(Bounds area, Walker walker, Counts counts, Cancel cancel = {});

  WalkingMesh();
  ~WalkingMesh() override;

  std::optional<Vector3> Nearest(Vector3 place, float within) const;
  // All corners, with both ends as the mesh has them. Empty where no way leads there.
  std::vector<Vector3> Route(Vector3 from, Vector3 to, float within) const;
  int tiles() const { return tiles_; }  // on which one can walk

 private:
  struct Ways;
  std::unique_ptr<Ways> ways_;
  int tiles_ = 0;
};
