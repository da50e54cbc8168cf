#include "app/home/lists/HomePanels.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/settings/QueltSettingsPanel.h"
#include "engine/scene/Program.h"

using namespace Quelt::UI;

namespace {

void AddToHome(Node&, Node& topBar) {
  QueltButton& opener = Quelt::Creator::CreatorUI::IconButton(topBar, "Settings", "settings", "settings.title",
                                                              Action<>(&QueltSettingsPanel::Toggle));
  opener.node().SetIndex(topBar.Child("Language")->index() + 1);
}

}  // namespace

void StartSettings(Start& start) {
  start.BeforeFirstScene([] {
    HomeBuilt->Listen(Action<Node&, Node&>(&AddToHome));
    QueltSharedHud::Add(QueltSharedHud::Bar::Top, {.name = "Settings",
                                                   .icon = "settings",
                                                   .tipKey = "settings.title",
                                                   .press = Action<>(&QueltSettingsPanel::Toggle),
                                                   .lit = &QueltSettingsPanel::IsOpen});
    QueltWristMenu::AddTile({.id = "settings",
                             .icon = "settings",
                             .label = "wrist.settings",
                             .press = Action<>([] {
                               QueltSettingsPanel::Open();
                               QueltWristMenu::Instance->OpenPage(
                                   LentPanel::OfModal("settings.title", &QueltSettingsPanel::Modal,
                                                      Action<>(&QueltSettingsPanel::Close), 0.46f));
                             }),
                             .roomOnly = false,
                             .staysOpen = true,
                             .row = QueltWristMenu::Row::Menu});
  });
}
