/*
 * Makes a small Ghost button through CreatorUI and stretches it over the page's width, its
 * contents at the left.
 */
#include "app/interface/panels/EndRow.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/InLine.h"

namespace Quelt::Creator {

QueltButton& EndRow(Node& page, std::string_view key, std::string_view icon, const Action<>& press,
                    std::string_view tip) {
  QueltButton& button = CreatorUI::Button(page, key, ButtonVariant::Ghost, icon, press, ControlSize::Small, tip);
  auto& inside = *button.node().Get<RowLayout>();
  inside.SetAlign(Align::MiddleLeft);
  if (DeviceManager::IsMobile()) inside.SetPadding({10, 10, 0, 0});  // its ground is seen there, as those of the rows
  // Button adds WordsInLine to Ghost and Link buttons, so another variant above would leave
  // nothing to find here.
  button.node().Get<UI::WordsInLine>()->fillsRow = true;
  UI::QueltUIFactory::FillWidth(button);
  return button;
}

}  // namespace Quelt::Creator
