#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "base/Math.h"

// Finds the way on which a visitor walks from one view of a place to the next, a few milliseconds at a time. Where
// nobody can walk, it flies.
class LegFinder {
 public:
  static constexpr float Cell = 0.25f, EyeHeight = 1.62f;  // metres
  static constexpr int Most = 70000;                       // cells looked at

  LegFinder(Vector3 from, Vector3 to, Vector3 centre, uint32_t layers)
      : from_(from), to_(to), centre_(centre), layers_(layers) {}
  void Work(double milliseconds);

  bool Done = false, Walks = false;
  std::vector<Vector3> Path;  // none: there is no way

 private:
  struct Spot {
    Vector3 floor;
    int parent;
    float cost;
    bool closed = false;
  };
  void Begin();
  bool Ground(Vector3 under, Vector3& floor) const;
  bool Step(Vector3 from, Vector3 towards, Vector3& floor) const;
  void Push(Vector3 floor, int parent, float cost);
  void Walk(int last);
  void Fly(bool around);
  bool Straight(const std::vector<Vector3>& floors, size_t from, size_t to) const;

  Vector3 from_, to_, centre_, goal_;
  uint32_t layers_;
  bool started_ = false;
  int expanded_ = 0;
  std::unordered_map<int64_t, int> index_;
  std::vector<Spot> spots_;
  std::vector<std::pair<float, int>> heap_;
};
