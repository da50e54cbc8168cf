#include "tests/support/app/Blocks.h"

#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/workspace/CommandsManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

namespace {

UnifiedPageDocument Sample() {
  Node* globe = ObjectSelectorRegistry::GetObject("Globe");
  std::string target = globe ? globe->Get<RuntimeMadeObject>()->objectApiID : "Globe";
  UnifiedPageDocument page;
  page.PageId = "sample";
  page.PageName = "Globe and planets";
  page.Variables = {{"stars", "int", "2"}};
  UnifiedBlock half = Block("operators_divide", {{"left", Block("reporter_player_count")}, {"right", 2}});
  UnifiedBlock more = Block("operators_greater_than", {{"left", VariableBlock("stars")}, {"right", half}});
  UnifiedBlock show = Block("players_show_message", {{"message", "Find the blue planet!"}});
  show.Comment = "Only the one who clicked sees this.";
  UnifiedBlock turn = Block(
      "motion_rotate_by",
      {{"ry", Block("operators_random_between", {{"left", 90}, {"right", 180}})}, {"dur", 1.5}, {"target", target}});
  UnifiedBlock choice = Block("control_if_else", {{"condition", more}},
                              {{Block("appearance_set_colour", {{"target", target}, {"colour", "Yellow"}})},
                               {Block("control_wait_seconds", {{"seconds", 0.5}})}});
  page.Roots = {Script("trigger_selection_on_mouse", {{"target", target}, {"action", "Click"}},
                       {show, Block("control_repeat", {{"count", 3}}, {{turn, choice}}),
                        Block("sound_play_effect", {{"sound", "Success"}})})};
  page.Roots[0].X = 86;
  page.Roots[0].Y = -72;
  return page;
}

}  // namespace

// The editor over a room, at three sizes.
PICTURE("blocks") {
  Visitor mila;
  Screen::Set({1920, 1080});
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  if (!mila.Arrive()) return;
  mila.Until([] { return PlayerNetworkSetup::Instance.Get() && PlayerNetworkSetup::Instance->avatarLoaded; });
  mila.Until([] { return PageManager::Instance && !PageManager::Instance->Pages().empty(); });
  PageManager::Instance->Take(Sample());
  CommandsManager::Toggle();
  CommandsManager::Instance->Open(*PageManager::Instance->GetPage("sample"));
  mila.Run(0.5);
  Frames::Picture().SavePng(Picture::Path("blocks.png"));
  mila.stage.Click("Category (Variables)");
  mila.stage.Click("ShowPages");
  mila.Run(0.5);
  Frames::Picture().SavePng(Picture::Path("blocks-lists.png"));
  Screen::Set({1280, 720});
  mila.stage.Click("HidePages");
  mila.Run(0.5);
  Frames::Picture().SavePng(Picture::Path("blocks-small.png"));
  CommandsManager::Toggle();
  mila.GoHome();
}
