#pragma once
#include "content/spaces/SpacePlan.h"
#include "engine/render/Environment.h"
#include "engine/shapes/TriangleTree.h"

// Measures the soft light of a furnished space: what its sky, its sun and all that the walls throw back bring to some
// points. A plan keeps the result as its "harmonics".
class MeasuredLight {
 public:
  explicit MeasuredLight(const Json& plan, int rays = 1500);

  // The plan's "harmonics", measured anew at the same points. They are made brighter than a real room would be:
  // "measuring" in the plan says by how much ("inside x", "outside x") and where the two points outside lie
  // ("terrace", "garden"). Without it, a room becomes as bright as the Studio, and what is outside stays as it was.
  Json Harmonics() const;

 private:
  struct Seen {  // where a ray from a point ends
    Vector3 way, before, normal;
    Vector3 color, light;  // what it throws back of the soft light, and what shines there by itself or in the sun
  };
  struct Lights {
    LightGrid inside;
    Bounds terraceArea;
    ::Harmonics terrace, garden;
    const ::Harmonics& Outside(Vector3 place) const { return terraceArea.Contains(place) ? terrace : garden; }
    Vector3 At(Vector3 place, Vector3 normal) const;
  };
  std::vector<Seen> Look(Vector3 from) const;
  Vector3 Sky(Vector3 way) const;
  ::Harmonics Sum(const std::vector<Seen>& seen, const Lights& lights) const;
  Vector3 Brighter(const LightGrid& inside) const;

  const Json& plan_;
  int rays_;
  Vector3 sun_, sunlight_;
  struct Paint {
    Vector3 color;
    float glow;
    bool furniture;
  };
  std::vector<Paint> paints_;                          // by corner
  std::unique_ptr<const TriangleTree> all_, casting_;  // both sides of everything but glass, and of what throws shadows
};
