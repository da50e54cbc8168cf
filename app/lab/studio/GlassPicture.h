#pragma once
#include "engine/interface/graphics/Image.h"

namespace Quelt::Interactables {

// A glass in the light of the house: what a liquid looks like.
class GlassPicture final : public Component {
 public:
  static GlassPicture& Add(Node& parent, float height);  // as wide as its place
  // Its alpha says how much one sees through it. A solid lies at the bottom.
  void Show(Color colour, bool solid = false);

 private:
  Ref<Image> liquid_, surface_;
};

}  // namespace Quelt::Interactables
