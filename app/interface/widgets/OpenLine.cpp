#include "app/interface/widgets/OpenLine.h"

#include "app/interface/kit/QueltUIFactory.h"

namespace Quelt::UI {

void OpenLine::Show(Node& button, bool shown, bool isTab) {
  constexpr std::string_view Name = "OpenLine";
  constexpr float Width = 22, Height = 3, Beside = 10;
  Node* line = button.Child(Name);
  if (!line && shown) {
    Image& made = QueltUIFactory::Panel(button, std::string(Name), ColorRole::Accent, 2);
    made.pointerTarget = false;
    made.box().SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 0}).SetSize({Width, Height});
    if (isTab) made.box().SetAnchors({0, 0}, {1, 0}).SetOffsetMin({Beside, 0}).SetOffsetMax({-Beside, Height});
    QueltUIFactory::Size(made).SetIgnored(true);
    line = &made.node();
  }
  if (line && line->active() != shown) line->SetActive(shown);
}

}  // namespace Quelt::UI
