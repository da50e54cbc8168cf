/*
 * Prepares lists of things for a role's page and shows them as chips that switch entries of one of
 * the role's lists. Sorted cleans, orders and numbers the names. Chips marks what the list already
 * holds, and each click edits that list in place and then tells the panel.
 */
#include "app/activity/roles/RoleRows.h"

#include "app/activity/roles/QueltPlayerSetupPanel.h"
#include "app/interface/panels/ChipLines.h"
#include "app/interface/widgets/QueltTick.h"
#include "base/Text.h"

namespace Quelt::Creator {

RoleRows::Things RoleRows::Sorted(Things things) {
  for (CreatorLists::Option& thing : things) {
    thing.words = Text::Trim(thing.words);
    if (thing.words.empty()) thing.words = "?";
  }
  // Stable, so things with equal names keep their incoming order and get their numbers in that
  // order.
  std::ranges::stable_sort(things, [](const auto& a, const auto& b) { return Text::Order(a.words, b.words) < 0; });
  std::map<std::string, int> called;
  for (CreatorLists::Option& thing : things) {
    // Case is ignored here: two things called Lamp become "Lamp" and "Lamp (2)".
    const int count = ++called[Text::Lower(thing.words)];
    if (count > 1) thing.words += " (" + std::to_string(count) + ")";
  }
  return things;
}

void RoleRows::Chips(Node& section, QueltPlayerSetupPanel& panel, const Things& things, ListOf list) {
  constexpr float Wide = 480;  // without their boxes
  ChipLines chips(CreatorUI::Column(section, "Chips", 6), Wide);
  for (const CreatorLists::Option& thing : things) {
    const bool has = std::ranges::count(list(*panel.Role()), thing.id) > 0;
    QueltButton& chip = chips.Add(thing.id, thing.words, has, {});
    chip.clicked.Listen(Action<>(&panel, [&panel, &chip, list, id = thing.id] {
      // The role is looked up again at each click, as the panel may show another one by then, or
      // none.
      if (!panel.Role()) return;
      std::vector<std::string>& chosen = list(*panel.Role());
      // Erasing 0 entries means the id wasn't chosen, so it is added; otherwise this click has
      // just removed it, with any duplicates.
      const bool add = std::erase(chosen, id) == 0;
      if (add) chosen.push_back(id);
      chip.SetSelected(add);
      panel.Changed();
    }));
    UI::QueltTick::Add(chip);
  }
}

}  // namespace Quelt::Creator
