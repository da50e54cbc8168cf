#pragma once
#include "engine/render/Renderer.h"

// The thin board that carries a text plate. From behind one reads the same words. Outdoors, where no wall is near, it
// stands on a post.
class SignBoard final : public Component {
 public:
  static constexpr float BehindWords = 0.006f, Thick = 0.018f, Through = Thick + 2 * BehindWords;  // metres
  struct Shape {
    Vector2 size;  // metres
    float radius = 0;
    Color colour;
    bool operator==(const Shape&) const = default;
  };
  static SignBoard& Behind(Node& words);
  void Fit(const Shape& shape);
  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;

 private:
  float PostLength() const;  // below the board's middle, in metres; 0: none
  Ref<MeshRenderer> board_;
  Ref<Node> post_;
  Shape shape_;
  Vector3 place_;
  double nextLook_ = 0;
};
