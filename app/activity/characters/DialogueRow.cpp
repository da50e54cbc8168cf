#include "app/activity/characters/DialogueRow.h"

#include "app/activity/lines/DialogueLibrary.h"
#include "app/interface/panels/CreatorLists.h"

namespace Quelt::Creator {

void DialogueRow::Build(Node& parent, float labelWidth, const std::string& chosen,
                        const Action<const std::string&>& picked) {
  const std::string now = chosen.substr(0, chosen.find('@'));
  const auto dialogues = [now] {
    std::vector<CreatorLists::Option> all{{"", UI::QueltLoc::Get("characters.talking.none")}};
    for (const DialogueDef& dialogue : DialogueLibrary::Mine()) all.push_back({dialogue.id, dialogue.Name()});
    if (!std::ranges::count(all, now, &CreatorLists::Option::id)) all.push_back({now, now});  // somebody else's
    return all;
  };
  Box& row = CreatorUI::LabelledRow(parent, "characters.talking.dialogue", labelWidth);
  UI::QueltUIFactory::FillWidth(CreatorLists::Dropdown(row, dialogues, now, picked).node());
}

}  // namespace Quelt::Creator
