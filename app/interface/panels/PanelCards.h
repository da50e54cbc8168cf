#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The plates of all panels and windows. What one can press or read one by one is dark, so that it stands out from a
// panel and from a group of settings alike; `ShowChosen` lights it.

// A row of a list: fill it from left to right.
Box& ListRow(Node& parent, std::string name, float height = -1, const Action<>& press = {});

// One of a few ways to choose from. What it means stands under its key + ".hint".
Box& ChoiceCard(Node& parent, std::string name, std::string_view key, bool chosen, const Action<>& press);

// Settings that belong together, below their title.
Box& SettingsGroup(Node& parent, std::string name, std::string_view titleKey);

}  // namespace Quelt::Creator
