#pragma once
#include "app/interface/panels/CreatorUI.h"

class RoomPlayer;

namespace Quelt::Creator {

// Hands somebody their name badge: a card in the colour of their role.
class QueltNameBadge {
 public:
  static void Boot();
  static void ShowTo(const std::string& title, const std::vector<RoomPlayer*>& players);
  static void Show(const std::string& title);
  static bool IsOpen();
};

}  // namespace Quelt::Creator
