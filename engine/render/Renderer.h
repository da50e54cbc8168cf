#pragma once
#include "engine/render/Material.h"
#include "engine/render/Mesh.h"
#include "engine/scene/Node.h"

class DrawList;
struct Sight;

enum class Shadows : uint8_t { Off, On, Only };  // only: throws a shadow, but is not seen itself

// The visible part of a node. Subclasses say what they draw; materials and how it meets light are common.
class Renderer : public Component {
 public:
  Renderer() = default;
  Renderer(const Renderer& other);

  std::vector<Own<Material>> materials;  // by part of the mesh; shared with whoever else has them
  Shadows shadows = Shadows::On;
  bool receivesShadows = true;
  bool lightFromPlace = true;  // soft light as measured where it stands; or as the whole scene has it
  bool mirrorsPlace = true;    // shows what probes near it see
  int forcedLevel = -1;        // of the mesh's detail, 0 the finest; below: as large as it is on the screen
  int order = 0;               // among transparent things of the same queue, before their depth

  Material* material(int part = 0) const {
    return part < static_cast<int>(materials.size()) ? materials[static_cast<size_t>(part)].Get() : nullptr;
  }
  void SetMaterial(const Own<Material>& material, size_t part = 0);

  // Values above those of the materials: for all of them, or for one, which counts more.
  void SetOverrides(const Overrides& values, int part = -1);  // empty ones take them away
  Overrides GetOverrides(int part = -1) const;
  const Overrides* OverridesOf(int part) const;

  const Own<Mesh>& mesh() const { return mesh_; }
  void SetMesh(const Own<Mesh>& mesh) {
    mesh_ = mesh;
    MarkBounds();
  }

  const Bounds& WorldBounds() const;  // current, also within the frame that moved or made it
  bool follows() const { return follows_; }
  void MarkBounds() { placed_ = false; }

  virtual void List(DrawList& list) = 0;  // what a camera that sees its bounds draws

  void OnEnable() override;
  void OnDisable() override;
  void OnMoved() override { placed_ = false; }

  static std::span<Renderer* const> All();  // those that are shown

  // As long as one lives, the renderer is not drawn though it is enabled: something else is, in its place.
  class Hide {
   public:
    explicit Hide(Renderer& hidden) : hidden_(hidden) { ++hidden.hides_; }
    Hide(Hide&&) noexcept = default;
    Hide& operator=(Hide&& other) noexcept {
      std::swap(hidden_, other.hidden_);
      return *this;
    }
    ~Hide() {
      if (hidden_) --hidden_->hides_;
    }

   private:
    Ref<Renderer> hidden_;
  };
  bool hiddenByOthers() const { return hides_ > 0; }

  // ---- for drawing: the world matrix by rows, and what it does to the mesh
  struct Placed {
    float rows[12];
    bool stretched, mirrored;
  };
  const Placed& placed() const {
    if (!placed_ || follows_ || (mesh_ && mesh_->version() != seen_)) Place();
    return place_;
  }

 protected:
  virtual Bounds ComputeBounds() const;  // in the world; by default its mesh's
  bool follows_ = false;                 // other nodes than its own move it

 private:
  int hides_ = 0;
  void Place() const;
  mutable Placed place_;
  mutable Bounds bounds_;
  mutable bool placed_ = false;
  mutable uint32_t seen_ = 0;  // the mesh's version
  Own<Mesh> mesh_;
  struct PartOverrides {
    int part;
    Overrides values;
  };
  std::vector<PartOverrides> overrides_;
  Live<int> slot_;
};

// Shows a mesh.
class MeshRenderer final : public Renderer {
 public:
  void List(DrawList& list) override;
};
