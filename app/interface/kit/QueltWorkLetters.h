#pragma once
#include "app/interface/kit/QueltTheme.h"
#include "engine/scene/Component.h"

namespace Quelt::UI {

// For the studios and panels in which people make things. Phones draw them larger than other cards, so the least
// letters that can be read are fewer units high there, and leave more room for what one works on.
class QueltWorkLetters final : public Component {
 public:
  float larger = 1;                              // for a board that one sees from further away
  static QueltTheme* ThemeAt(const Node& node);  // the current one, with these letters if it lies on such a card
  // How much of their size letters have on a plate that is enlarged: here all, as they are small already.
  static float ShareAt(const Node& node);
  void OnEnable() override;  // also for what lies there already
};

}  // namespace Quelt::UI
