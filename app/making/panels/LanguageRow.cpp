#include "app/making/panels/LanguageRow.h"

#include "base/Text.h"

namespace Quelt::Creator {

void LanguageRow::Add(Node& row, std::string_view chosen, const Action<const std::string&>& choose) {
  for (const QueltLoc::LanguageOption& option : QueltLoc::Available) {
    const std::string code(option.code);
    QueltButton& button = CreatorUI::Button(row, "", ButtonVariant::Secondary, "", {}, ControlSize::Small);
    button.clicked.Listen(Action<>(&button, [choose, code] { choose(code); }));
    button.node().name = "Lang_" + code;
    button.label->SetText(Text::Upper(code));
    button.SetSelected(code == chosen);
  }
}

}  // namespace Quelt::Creator
