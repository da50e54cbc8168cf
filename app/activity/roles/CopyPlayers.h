#pragma once
#include "app/activity/roles/QueltPlayerSetupPanel.h"

namespace Quelt::Creator {

// Takes over the roles and teams of another scene of the same space.
class CopyPlayers final : public Object {
 public:
  static void Open(QueltPlayerSetupPanel& panel);
  static void Close();
  // Removes links to things of the other scene. Returns how many there were.
  static int DropLinks(PlayersSetup& setup);

 private:
  Task<> List();
  Task<> Copy(std::string scene);
  Ref<QueltPlayerSetupPanel> panel_;
  Own<CreatorModal> modal_;
  Ref<Node> scenes_;
};

}  // namespace Quelt::Creator
