#pragma once
#include <string>
#include <vector>

#include "content/people/PersonShape.h"

// A person's body as a model: skinned triangles with colours, a face that moves, and the joints. In the figure's
// own axes, metres. Made from numbers alone, in a fraction of a second, on any thread.
struct PersonModel {
  struct Point {
    Vector3 place, normal, color;  // linear light
    std::array<uint8_t, 4> bones{};
    std::array<float, 4> weights{};
    float cover = 1;  // how solid it is
  };
  // Almost solid is what belongs to the shirt. Nobody sees that, and who dyes the shirt finds it.
  static constexpr float ShirtCover = 254.0f / 255;
  struct Expression {
    std::string name;
    std::vector<Vector3> moves, turns;  // what it adds to places and normals
  };
  struct Mesh {
    std::string name;
    std::vector<Point> points;
    std::vector<std::array<uint32_t, 3>> triangles;
    std::vector<Expression> expressions;
  };
  Mesh body, face;
  std::array<Vector3, HumanBoneCount> joints;
  Vector3 headTop;

  explicit PersonModel(const PersonLook& look);
  // As a binary glTF file, bones named as avatar files name them.
  std::vector<uint8_t> Glb() const;

  static const char* JointName(HumanBone bone);
};
