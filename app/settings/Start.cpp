#include "app/home/lists/HomePanels.h"
#include "app/room/QueltSharedHud.h"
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
  });
}
