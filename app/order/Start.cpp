#include "app/order/AdminstrateRoom.h"
#include "app/order/AdminstratedPlayer.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using Quelt::UI::QueltSharedHud;

void StartOrder(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<AdminstratedPlayer>(); }); });
  start.BeforeFirstScene([] {
    QueltSharedHud::Add(QueltSharedHud::Bar::Top, {.name = "People",
                                                   .icon = "shield",
                                                   .tipKey = "admin.tip",
                                                   .press = Action<>(&AdminstrateRoom::Toggle),
                                                   .shown = &AdminstrateRoom::MayKeepOrder,
                                                   .lit = &AdminstrateRoom::IsOpen});
    QueltWristMenu::AddTile({.id = "admin",
                             .icon = "admin_panel_settings",
                             .label = "wrist.admin",
                             .offered = &AdminstrateRoom::MayKeepOrder,
                             .press = Action<>([] {
                               if (!AdminstrateRoom::IsOpen()) AdminstrateRoom::Toggle();
                               QueltWristMenu::Instance->OpenPage(LentPanel::OfModal(
                                   "admin.title", &AdminstrateRoom::Modal, Action<>(&AdminstrateRoom::Close), 0.72f));
                             }),
                             .staysOpen = true,
                             .row = QueltWristMenu::Row::Move});
  });
}
