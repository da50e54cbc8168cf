#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A card that does something when it is pressed, and says what in a line. Gives its first row, for a button in it.
struct ActionCardLook {
  std::string name, icon, title, line;
  Action<> press;
  std::string picture = {};  // what one gets, above the words: its path among what comes with the program
};
Box& ActionCard(Node& parent, const ActionCardLook& look);

}  // namespace Quelt::Creator
