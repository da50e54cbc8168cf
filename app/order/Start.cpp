/*
 * Hooks the keeping of order into the program: each player built from the "PC/Player" template
 * also gets an AdminstratedPlayer, and a room tool opens the list of people, shown only to those
 * who may keep order.
 */
#include "app/order/AdminstrateRoom.h"
#include "app/order/AdminstratedPlayer.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Toggle would close a list that is already open, and Modal has something to lend only while it is
// open.
void OpenPeople() {
  if (!AdminstrateRoom::IsOpen()) AdminstrateRoom::Toggle();
  QueltWristMenu::Instance->OpenPage(
      LentPanel::OfModal("admin.title", &AdminstrateRoom::Modal, Action<>(&AdminstrateRoom::Close), 0.72f));
}

}  // namespace

void StartOrder(Start& start) {
  start.Loaded([] { Templates::Extend("PC/Player", [](Node& player) { player.Add<AdminstratedPlayer>(); }); });
  start.BeforeFirstScene([] {
    RoomTools::Add(
        {.id = "People",
         .group = RoomTool::Group::Top,
         .icon = "shield",
         .label = "wrist.admin",
         .tip = "admin.tip",
         .press = &AdminstrateRoom::Toggle,
         .shown = &AdminstrateRoom::MayKeepOrder,
         .lit = &AdminstrateRoom::IsOpen,
         .leads = true,
         .wrist = {.row = RoomTool::OnWrist::Row::Move, .order = 4, .press = &OpenPeople, .staysOpen = true}});
  });
}
