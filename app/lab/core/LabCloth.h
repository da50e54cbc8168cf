#pragma once
#include <functional>

#include "app/activity/roles/Body.h"
#include "base/Math.h"

class Mesh;
class SkinnedRenderer;

namespace Quelt::Interactables {

// Clothes cut to a person's own body, which bend with it in every pose. A part from which nothing can be cut, such as
// somebody else's model without colours of its own, gives none.
class LabCloth {
 public:
  LabCloth(const SkinnedRenderer& skin, const Creator::Body& body, const Animator& animator);
  Ref<Node> Shirt(Color colour) const;   // over the shirt and the arms
  Ref<Node> Gloves(Color colour) const;  // with all fingers
  Ref<Node> Skirt(Color colour) const;   // from the waist to the knees

 private:
  using Bones = std::vector<bool>;  // which of the skin's bones
  Bones Among(HumanBone first, HumanBone last) const;
  float Share(uint32_t corner, const Bones& bones) const;  // of its weight
  struct Arm;
  std::vector<Arm> Arms() const;
  float MetresEach() const;
  Own<Mesh> Cover(Color colour, float wider, const std::function<bool(uint32_t corner)>& covers) const;
  Ref<Node> Wear(const char* name, Own<Mesh> cloth) const;
  const SkinnedRenderer& skin_;
  const Creator::Body& body_;
  const Animator& animator_;
  std::optional<Matrix4> toBody_;  // none: nothing can be cut from it
};

}  // namespace Quelt::Interactables
