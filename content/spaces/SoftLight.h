#pragma once
#include "content/spaces/SpacePlan.h"
#include "engine/render/Environment.h"

// The light that reaches the surfaces of a space from everywhere but the sun: read from a few measured points,
// and darkened where things stand close together. Kept at the corners, and for the ground in a small picture.
class SoftLight {
 public:
  SoftLight(const Json& light, const std::vector<SpacePlan::Surface>& surfaces, const Json& materials);

  // The light at each corner. Computed side by side with others on the workers.
  std::vector<Vector3> Of(const SpacePlan::Surface& surface) const;

  struct Ground {
    int width, height;
    Vector2 from, to;  // x and z of its corners
    std::vector<Vector3> texels;
  };
  Ground OfGround() const;

  Vector3 At(Vector3 place, Vector3 normal) const;  // without what stands near
  static Harmonics Read(const Json& values);
  static Bounds Area(const Json& area);  // as the plan has it: from, to

 private:
  struct Face {
    Vector3 a, b, c;
    bool building;
  };
  struct Branch {
    Bounds bounds;
    uint32_t first, count;  // of faces; without any: the first of its two branches
  };
  void Grow(uint32_t branch, uint32_t first, uint32_t count);
  struct Around {  // what stands near a place, measured from there
    struct Leaf {
      Vector3 low, high;
      uint32_t first, last;
    };
    struct Face {
      Vector3 across, first, second;
      float distance;
    };
    std::vector<Leaf> leaves;
    std::vector<Face> faces;
  };
  void Gather(Vector3 from, Vector3 normal, bool buildingOnly, Around& near) const;
  float Hit(Vector3 way, const Around& near) const;  // how near, within the reach; 1: nothing
  float Shaded(Vector3 place, Vector3 normal, bool buildingOnly) const;
  Vector3 Shade(Vector3 light, float strength, float shaded) const;

  LightGrid inside_;
  Bounds terraceArea_;
  Harmonics terrace_, garden_;
  const Json& light_;
  const Json& materials_;
  int rays_;
  float reach_;
  std::vector<Face> faces_;
  std::vector<Branch> branches_;
};
