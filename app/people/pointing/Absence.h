#pragma once
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"

// As long as it lives, a thing is away from its place: nobody sees it, uses it or bumps into it, and it doesn't fall.
// What its makers or scripts have set of it stays as it is, and is saved so.
class Absence {
 public:
  explicit Absence(Node& thing);
  Absence(const Absence&) = delete;
  ~Absence();
  void TakeIn();                     // also parts that have come since
  static bool Of(const Node& node);  // it, or what it belongs to, is away

 private:
  void ShowMerged(bool shown) const;
  Ref<Node> thing_;
  const Node* key_;  // also once it has ended
  std::vector<Renderer::Hide> renderers_;
  std::vector<Off<Collider>> colliders_;
  std::vector<Off<Body>> bodies_;
};
