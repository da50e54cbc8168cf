#pragma once
#include "base/PerRun.h"
#include "engine/models/Model.h"
#include "engine/render/Renderer.h"

namespace QUELT::GlbTools {

// Draws the many small parts of a model that look alike as one. The parts stay where they are, with all that hangs on
// them; as soon as one of them moves or looks different, they are drawn by themselves again.
class QueltPartMerge final : public Component {
 public:
  static constexpr int SmallPart = 2000;    // triangles: parts must have fewer
  static constexpr size_t FewestParts = 4;  // that are worth it
  static constexpr int Order = 31000;       // when all others have moved
  static inline PerRun<bool> Enabled{true};

  // The meshes are made once for all copies of a model, beside the main thread. Until then its parts are drawn.
  static Task<> Attach(Own<Model> import, Ref<Node> model);

  void OnEnable() override;
  void OnLateFrame() override;
  void OnDisable() override;
  void OnDestroy() override;

 private:
  struct Batch {
    std::vector<size_t> parts;   // by their places among the model's renderers
    std::vector<Matrix4> poses;  // from each into the model
    Own<Mesh> mesh;
  };
  struct Plan final : Object {  // the model keeps it
    size_t renderers = 0;
    std::vector<Batch> batches;
    TaskSource<> made;
  };
  struct Drawn {
    const Batch* batch;
    std::vector<Ref<MeshRenderer>> parts;
    std::vector<Renderer::Hide> hides;
    Ref<MeshRenderer> merged;
    size_t next = 0;  // the one looked at next
  };

  static Own<Plan> Make(const Node& model, std::span<MeshRenderer* const> renderers);
  static Task<> Combine(Own<Plan> plan, std::vector<MeshRenderer*> renderers, std::string name);
  void Draw(const Own<Plan>& plan, std::span<MeshRenderer* const> renderers);
  void Follow(bool now);
  void SplitChanged();
  bool Alike(Drawn& drawn);
  static void Split(Drawn& drawn);

  Live<Own<Plan>> plan_;  // a copy of a merged model begins with its parts
  Live<std::vector<Drawn>> drawn_;
  Live<Ref<Node>> holder_;
  Matrix4 lastPose_, toModel_;
};

}  // namespace QUELT::GlbTools
