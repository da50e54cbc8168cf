#pragma once
#include "base/Task.h"
#include "engine/physics/Collider.h"
#include "engine/render/Mesh.h"

// What people bump into of a model that brings shapes of its own for that. Boxes count at all times, others only while
// the model rests: when it moves, a box around all of it takes their place.
class QueltModelColliders final : public Component {
 public:
  static constexpr double LooksEvery = 0.25;  // seconds

  // Takes those shapes out of what is seen. Ends when they can be stood on.
  static Task<> Build(Ref<Node> element, Ref<Node> model);
  static bool IsBox(const Mesh& mesh);
  bool Any() const { return !shapes_.empty(); }
  bool Owns(const Collider& collider) const;
  void Refresh();
  static void BeforeFree(Node& element);  // right before its body may move by itself

  void OnFrame() override;

 private:
  void Drop();
  void Wear(bool still);

  std::vector<Ref<Collider>> shapes_;
  Ref<Collider> whole_;  // around all of it, once it was needed
  double next_ = 0;
};
