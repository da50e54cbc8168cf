#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/interface/graphics/Image.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On a chosen card, row or button: a light edge tells it from those beside it, whatever its ground is. Muted words
// below it are lighter than elsewhere: nobody could read them on its lit ground.
class QueltLitGround final : public Component {
 public:
  static constexpr std::string_view Edge = "ChosenEdge";         // it lies on the face, over what is there by then
  static void Set(Node& card, bool lit, Image* face = nullptr);  // the face, where it isn't on the card itself
  static bool IsBelow(const Node& words);
  static ColorRole Ink(const Node& words, ColorRole usual);

 private:
  void ShowEdge(Image* face, bool lit);
  Live<Ref<Image>> edge_;
};

}  // namespace Quelt::UI
