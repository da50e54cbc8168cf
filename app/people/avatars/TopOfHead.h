#pragma once
#include <optional>
#include <vector>

#include "engine/scene/Node.h"

class Animator;
class Camera;
class Renderer;
class SkinnedRenderer;

// How high somebody's head reaches as it is drawn, with hair and hat, whether they stand, sit or bow. Names, and the
// tails of what is said or offered, end right above that.
class TopOfHead final : public Component {
 public:
  static std::optional<Vector3> Of(const Node& body);  // in the world; none: it is no person
  static std::optional<Vector3> Of(const Animator* body);
  static Vector3 Over(const Camera& eye, Vector3 top);  // where such a label ends: as far above it from near and far

 private:
  // What moves with the head, or with a bone below it.
  struct Part {
    Ref<SkinnedRenderer> skin;
    size_t bone = 0;
  };
  void FindParts(const Animator& body);
  float Highest() const;
  float Steady(float top);
  Live<std::optional<std::vector<Part>>> parts_;
  Live<std::optional<float>> steady_;
  int64_t frame_ = -1;
};
