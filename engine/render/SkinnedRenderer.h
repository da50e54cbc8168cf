#pragma once
#include "engine/render/Renderer.h"

// Shows a mesh that bones bend and blend shapes change. Without bones it stands where its node is.
class SkinnedRenderer final : public Renderer {
 public:
  SkinnedRenderer() { follows_ = true; }
  SkinnedRenderer(const SkinnedRenderer& other);
  ~SkinnedRenderer() override;

  std::vector<Ref<Node>> bones;  // in the order of the mesh's binds
  Ref<Node> rootBone;
  std::optional<Bounds> localBounds;  // in the root bone's space; otherwise measured from the pose

  // How far a blend shape is applied: 0 to 100, beyond that it exaggerates.
  float Weight(int shape) const;
  void SetWeight(int shape, float percent);
  void SetWeight(std::string_view shape, float percent);

  // The mesh as it stands now, for its own node: with its scale taken out again, or left in.
  Own<Mesh> Bake(bool forScaledNode = true) const;

  void List(DrawList& list) override;
  uint32_t revision() const { return shaped_->revision; }  // counts how often its blend shapes were applied anew

 protected:
  Bounds ComputeBounds() const override;

 private:
  const std::vector<Matrix4>& Pose() const;  // from the mesh at rest into the world, by bone
  void Shape(std::vector<Mesh::Corner>& corners) const;
  uint32_t ShapedArrays() const;
  std::vector<float> weights_;
  bool anyWeight_ = false;
  struct Shaped {  // places and normals of its own, while a blend shape is applied
    uint32_t buffer = 0, arrays = 0, version = 0, revision = 0;
    const Mesh* mesh = nullptr;
    bool stale = true;
  };
  mutable Live<Shaped> shaped_;
  struct Posed {  // worked out once, until anything moves
    std::vector<Matrix4> bones;
    Bounds bounds;
    const Mesh* mesh = nullptr;
    uint32_t version = 0, moves = 0;
  };
  mutable Live<Posed> posed_;
};
