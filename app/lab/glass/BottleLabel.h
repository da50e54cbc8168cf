#pragma once
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Interactables {

// The paper on a bottle with the words that its makers chose for it, always on the side that one sees.
class BottleLabel final : public Component {
 public:
  static void AddTo(Node& bottle);
  void OnLateFrame() override;

 private:
  void Show(const std::string& words);
  Ref<Label> words_;
};

}  // namespace Quelt::Interactables
