#pragma once
#include <array>
#include <memory>
#include <span>
#include <vector>

#include "base/Math.h"

// The triangles of a hollow mesh, sorted into a tree of boxes with four branches each. Built on the workers;
// afterwards it never changes and is read from any thread.
class TriangleTree {
 public:
  // Passes over triangles without a surface or with endless or missing corners; none if nothing is left.
  static std::unique_ptr<const TriangleTree> Build(std::span<const Vector3> corners, std::span<const uint32_t> indices);

  struct Hit {
    float distance;
    uint32_t triangle;
  };
  // The nearest front face before `length`, counted in lengths of the direction; false if there is none.
  bool Cast(Vector3 origin, Vector3 direction, float length, Hit& hit) const;

  // Calls found(index) for each triangle whose box touches this one, until it answers false.
  template <class F>
  bool Within(const Bounds& box, F found) const;

  std::array<Vector3, 3> Corners(uint32_t triangle) const {
    const std::array<uint32_t, 3>& of = triangles_[triangle];
    return {corners_[of[0]], corners_[of[1]], corners_[of[2]]};
  }
  std::span<const Vector3> corners() const { return corners_; }
  std::span<const std::array<uint32_t, 3>> triangles() const { return triangles_; }
  size_t size() const { return triangles_.size(); }
  const Bounds& bounds() const { return bounds_; }

 private:
  friend class TreeBuilder;
  struct alignas(64) Branch {
    float low[3][4], high[3][4];
    uint32_t first[4];  // triangles from here on, or another branch where the count is 0
    uint32_t count[4];
  };
  std::vector<Vector3> corners_;
  std::vector<std::array<uint32_t, 3>> triangles_;
  std::vector<Branch> branches_;
  Bounds bounds_;
};

template <class F>
bool TriangleTree::Within(const Bounds& box, F found) const {
  uint32_t waiting[128];
  int count = 0;
  waiting[count++] = 0;
  while (count > 0) {
    const Branch& branch = branches_[waiting[--count]];
    for (int i = 0; i < 4; ++i) {
      if (branch.low[0][i] > box.max.x || branch.high[0][i] < box.min.x || branch.low[1][i] > box.max.y ||
          branch.high[1][i] < box.min.y || branch.low[2][i] > box.max.z || branch.high[2][i] < box.min.z) {
        continue;
      }
      if (branch.count[i] == 0) {
        waiting[count++] = branch.first[i];
        continue;
      }
      for (uint32_t at = branch.first[i], end = at + branch.count[i]; at < end; ++at) {
        const std::array<Vector3, 3> corners = Corners(at);
        Vector3 low = Min(Min(corners[0], corners[1]), corners[2]), high = Max(Max(corners[0], corners[1]), corners[2]);
        if (low.x > box.max.x || high.x < box.min.x || low.y > box.max.y || high.y < box.min.y || low.z > box.max.z ||
            high.z < box.min.z) {
          continue;
        }
        if (!found(at)) return false;
      }
    }
  }
  return true;
}
