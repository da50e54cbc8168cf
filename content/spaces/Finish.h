#pragma once
#include "content/spaces/SpacePlan.h"

// The closed bodies of an object, to find what nobody can see because it lies within them.
class Inside {
 public:
  explicit Inside(const std::vector<const Patch*>& solids);
  bool Holds(Vector3 point) const;
  void Drop(Patch& patch) const;  // its faces that lie inside, whole

 private:
  struct Solid {
    const Patch* patch;
    Bounds bounds;
    std::vector<Vector4> planes;
    bool convex = false;  // then its planes say it all
  };
  std::vector<Solid> solids_;
};

namespace Finish {

// Halves the longest edges until none is longer: large walls need corners to keep their light at.
void Halve(Patch& patch, float longest);
// Gives each corner a normal: large faces stay flat, small roundings between them look round.
void Round(const Patch& patch, float angle, std::vector<SpacePlan::Corner>& corners,
           std::vector<std::array<uint32_t, 3>>& faces);

}  // namespace Finish
