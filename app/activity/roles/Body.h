#pragma once
#include <optional>

#include "engine/animation/Animator.h"
#include "engine/scene/Node.h"

class SkinnedRenderer;

namespace Quelt::Creator {

// The measures of a person's model as it was made, whatever pose it is in now. Clothes are fitted to them, and hang on
// its bones. Places are in metres, in the model's own space.
class Body {
 public:
  static constexpr int Bands = 12;  // between hips and neck
  struct Joint {
    Ref<Node> node;
    Matrix4 rest;
    Vector3 place() const { return rest.place(); }
  };
  Joint hips, chest, neck, head;
  std::array<Ref<Node>, 2> thighs, knees;  // left, right
  Vector3 headTop, forward = Forward, up = Up, right = Right;
  float shoulders = 0.33f, torso = 0.5f, headSize = 0.2f;

  // None where it is no person.
  static std::optional<Body> Read(const Animator* animator, const Node& model);

  // How far the body reaches before and behind the line through its hips, by height: 0 at the hips, 1 at the neck.
  float FrontAt(float height) const { return At(front_, height, 0.4f); }
  float BackAt(float height) const { return At(back_, height, -0.4f); }
  float SideAt(float height) const { return At(side_, height, 0.5f); }  // half of its width, below the arms
  // From the corners of a mesh, as it was made, to these places. None if it hangs on other bones.
  std::optional<Matrix4> From(const SkinnedRenderer& skin) const;
  struct Range {
    float front, back;
    float middle() const { return (front + back) / 2; }
    float half() const { return (front - back) / 2; }
  };
  Range Depth(float from, float to) const;
  Vector3 Spine(float height) const { return Lerp(hips.place(), neck.place(), std::clamp(height, 0.0f, 1.0f)); }
  Vector3 At(Vector3 base, float x, float y, float z) const { return base + right * x + up * y + forward * z; }
  Quaternion Facing() const { return Quaternion::Looking(forward, up); }

 private:
  using Profile = std::array<float, Bands>;
  float At(const Profile& profile, float height, float otherwise) const;
  void Measure(const Node& model);
  void Fill();
  Profile front_{}, back_{}, side_{};
  bool measured_ = false;
};

}  // namespace Quelt::Creator
