#pragma once
#include "app/space/physics/HullTrace.h"
#include "engine/physics/Collider.h"
#include "engine/scene/Node.h"

// Lets those who make a space see the shapes of a thing that people bump into: lines with a dark rim and a faint fill,
// in one colour for what stops people and in another for what they walk through. Only while they edit.
class HullOutline final : public Component {
 public:
  static bool Shown(const Node& thing) { return thing.Get<HullOutline>(); }
  static void Show(Node& thing, bool shown);
  void OnLateFrame() override;

 private:
  struct Item {
    Ref<Collider> collider;
    std::shared_ptr<HullTrace> trace;  // of a mesh
    const MeshShape* traced = nullptr;
    Own<Mesh> pill;  // of a capsule, for these measures
    float radius = 0, half = 0;
  };
  void List();
  void Draw(Item& item);
  void DrawBall(const Collider& ball);
  void DrawPill(Item& item);
  void DrawMesh(Item& item);
  void Line(const Own<Mesh>& lines, const Matrix4& at) const;
  void Fill(const Own<Mesh>& fill, const Matrix4& at) const;

  std::vector<Item> items_;
  int treeSize_ = 0;
  double nextList_ = 0;
  bool through_ = false;  // of the one that is being drawn
};
