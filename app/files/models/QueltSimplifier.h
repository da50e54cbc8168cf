#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/shapes/PlaneSums.h"

namespace QUELT::GlbTools {

// Leaves out triangles where they are missed least. No corner moves and none is added: edges shrink to one of their
// ends. It goes on from where it stopped, so several levels of detail cost little more than the coarsest alone.
class QueltSimplifier {
 public:
  static constexpr size_t AttributeCount = 5;  // the normal, and the place in the texture
  static constexpr float Weight = 0.5f;        // of their error against one in space, were the mesh a metre large
  using Attributes = std::array<float, AttributeCount>;
  enum Flag : uint8_t { Locked = 1, Protected = 2 };  // stays in its place; keeps the cut between its attributes

  QueltSimplifier(std::span<const Vector3> positions, std::span<const Attributes> attributes,
                  std::span<const uint32_t> indices);

  // Until no more indices than the target are left, or until the next step would be off by more than the limit. Loose,
  // it also goes over cuts in the attributes that aren't protected. Flags are by corner; there may be none.
  void Run(size_t target, float limit, bool loose, std::span<const uint8_t> flags);
  std::vector<uint32_t> Indices() const;
  size_t size() const { return indices_.size(); }
  float error() const { return error_ * scale_; }  // the largest so far, in the measure of the positions

 private:
  // How far a place is from planes, squared, each counted by its size.
  struct Planes : PlaneSums<float> {
    float At(Vector3 place) const;
  };
  struct Point {  // all corners at one place
    Vector3 place;
    Planes planes;
    float size = 0;                 // of the triangles around it
    uint32_t first = 0, count = 0;  // of them in `around_`
    uint32_t becomes = 0;
    bool busy = false;  // took part in this pass
  };
  // How attributes run over the triangles around a corner.
  struct Slopes {
    Planes squares;
    std::array<Vector3, AttributeCount> along{};
    std::array<float, AttributeCount> base{};
    float size = 0;
    void Add(const Slopes& other);
    float At(Vector3 place, const Attributes& values) const;
  };
  struct Corner {
    uint32_t given, point;
    Attributes values;
    Slopes slopes;
    uint32_t becomes = 0;
  };
  struct Step {
    float error;
    uint32_t from, to;  // points
    bool operator<(const Step& o) const { return error < o.error; }
  };

  void Measure(size_t triangle);
  void KeepBorders();
  void ListAround();
  bool Pass(size_t target, float limit, bool loose, std::span<const uint8_t> flags);
  Step Cheapest(uint32_t from, bool loose, std::span<const uint8_t> flags);
  bool Pair(uint32_t from, uint32_t to, bool loose, std::span<const uint8_t> flags);
  bool Flips(uint32_t from, uint32_t to) const;
  void LeaveOutSmallPieces(size_t target, float limit);
  uint32_t PointAt(size_t index) const { return corners_[indices_[index]].point; }

  std::vector<uint32_t> indices_;  // of the corners below
  std::vector<Corner> corners_;
  std::vector<Point> points_;
  std::vector<uint32_t> around_;                      // by point: the triangles that meet there
  std::vector<std::pair<uint32_t, uint32_t>> pairs_;  // which corner takes the place of which
  float scale_ = 1, error_ = 0;                       // within, the mesh is a metre large
};

}  // namespace QUELT::GlbTools
