#pragma once
#include "engine/render/Mesh.h"
#include "engine/scene/Node.h"

class MeshRenderer;

namespace Quelt::Editing {

// A thin cage along the edges of a thing's box. It marks what is selected where there is no shape to draw a line
// around: words, a place, something whose content has not come yet.
class EditHighlightCage final : public Component {
 public:
  static constexpr int VertexCount = 96, TriangleIndexCount = 432;
  // Half the thickness of its bars: a share of the longest side, within limits.
  static float HalfThicknessFor(Vector3 size, float fraction = 0.01f, float minimum = 0.003f, float maximum = 0.025f);
  static void Fill(Vector3 size, float halfThickness, std::vector<Vector3>& vertices, std::vector<uint32_t>& triangles);

  static EditHighlightCage& Build(Node& root);  // whoever wants it gone destroys its node
  void Paint(Color colour);
  void OnLateFrame() override;

 private:
  void Look();
  Ref<Node> root_, bars_;
  std::optional<Bounds> box_;
  Vector3 drawn_;  // the size of the bars that are there
  Color colour_;
  double nextLook_ = 0;
};

}  // namespace Quelt::Editing
