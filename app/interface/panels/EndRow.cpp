#include "app/interface/panels/EndRow.h"

#include "app/interface/widgets/InLine.h"

namespace Quelt::Creator {

QueltButton& EndRow(Node& page, std::string_view key, std::string_view icon, const Action<>& press,
                    std::string_view tip) {
  QueltButton& button = CreatorUI::Button(page, key, ButtonVariant::Ghost, icon, press, ControlSize::Small, tip);
  button.node().Get<RowLayout>()->SetAlign(Align::MiddleLeft);
  button.node().Get<UI::WordsInLine>()->fillsRow = true;
  UI::QueltUIFactory::FillWidth(button);
  return button;
}

}  // namespace Quelt::Creator
