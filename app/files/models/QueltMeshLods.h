#pragma once
#include "base/PerRun.h"
#include "base/Task.h"
#include "engine/render/Mesh.h"

class Node;

namespace QUELT::GlbTools {

// Gives large meshes coarser levels for when they are small on the screen: beside the main thread, one mesh at a time,
// while they are shown already.
class QueltMeshLods {
 public:
  static constexpr int MinTriangles = 2000, MaxTriangles = 4'000'000;
  static constexpr float Shares[] = {0.5f, 0.25f, 0.1f, 0.03f};  // of the triangles, by level
  static constexpr int SmallestLevel = 150;                      // triangles
  static constexpr float MostError = 0.04f;                      // of the mesh's diagonal
  // A flat, detailed mesh shows its corners at any size.
  static constexpr float FlatShare = 0.2f;  // of the shortest side in the longest
  static constexpr int FlatMaxTriangles = 50'000;
  // Limits at which the levels change on the screen.
  static constexpr float PixelsOff = 1, NearestSlope = 0.8f, NearestBias = 8;

  static inline PerRun<bool> Enabled{true};
  static inline PerRun<int> MeshesDone{0};

  static void Generate(const Node* root);  // all meshes below it, in the background
  static Task<> Generate(std::vector<Ref<Mesh>> meshes);

  struct Curve {
    float slope, bias;
  };
  static Curve CurveOf(std::span<const float> errors, float diagonal);  // by level, from the first coarser one

 private:
  struct Source;
  static std::shared_ptr<Source> Read(const Mesh& mesh);
  static Mesh::Levels Build(const Source& source);
  static bool FlatAndDetailed(Vector3 size, int triangles);
};

}  // namespace QUELT::GlbTools
