/*
 * Makes the settings reachable from three places: the top bar at home, the top tools of a room and
 * the wrist menu. All of them lead to the same single panel, which the first two toggle, while the
 * wrist opens it and borrows its modal as a page.
 */
#include "app/home/lists/HomePanels.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

namespace {

void AddToHome(Node&, Node& topBar) {
  QueltButton& opener = Quelt::Creator::CreatorUI::IconButton(topBar, "Settings", "settings", "settings.title",
                                                              Action<>(&QueltSettingsPanel::Toggle));
  // Puts the button right after "Language", which must already be in the bar.
  opener.node().SetIndex(topBar.Child("Language")->index() + 1);
}

void OpenOnWrist() {
  QueltSettingsPanel::Open();
  // The panel must be open by now, because Modal gives null before that. The page gets Close as
  // well, so it can end the panel it shows.
  QueltWristMenu::Instance->OpenPage(
      LentPanel::OfModal("settings.title", &QueltSettingsPanel::Modal, Action<>(&QueltSettingsPanel::Close), 0.46f));
}

}  // namespace

void StartSettings(Start& start) {
  start.BeforeFirstScene([] {
    HomeBuilt->Listen(Action<Node&, Node&>(&AddToHome));
    RoomTools::Add({.id = "Settings",
                    .group = RoomTool::Group::Top,
                    .order = 10,
                    .icon = "settings",
                    .label = "settings.title",
                    .press = &QueltSettingsPanel::Toggle,
                    .lit = &QueltSettingsPanel::IsOpen,
                    .inPlay = true,
                    .wrist = {.row = RoomTool::OnWrist::Row::Menu,
                              .order = 1,
                              .press = &OpenOnWrist,
                              .atHome = true,
                              .staysOpen = true}});
  });
}
