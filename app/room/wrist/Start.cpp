/*
 * Gives the wrist menu its own tiles and sees to it that the menu exists. Before the first scene
 * the tiles go into RoomTools, and a listener on QueltXRSession::Made creates the menu once there
 * is a rig to hang it on. The tiles hold functions rather than state: what is lit or shown is
 * asked of the recorder, the arc or the menu itself.
 */
#include "app/interface/notices/QueltToasts.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/headset/TeleportArc.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/MainSceneUI.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/scene/Program.h"

using Menu = QueltWristMenu;
using Row = RoomTool::OnWrist::Row;

namespace {

// Without a recorder this counts as silent, so the tile then shows mic_off and offers to unmute.
bool Speaks() { return PhotonRecorderManager::Instance && PhotonRecorderManager::Instance->GetVoiceStatus(); }

void SwitchVoice() {
  if (auto* recorder = PhotonRecorderManager::Instance.Get()) recorder->SwitchSoundStatus();
}

void BackToStart() {
  if (MainSceneUI* screen = MainSceneUI::Instance.Get()) screen->OnClickResetPosition();
}

void Leave() {
  if (MainSceneUI* screen = MainSceneUI::Instance.Get()) screen->OnClickLeaveRoom();
}

// True as soon as one tool of the two groups sits in the Leading row and is shown now. With none
// the tile "leading" stays away, so nobody opens an empty set of tools.
bool AnyLeading() {
  return std::ranges::any_of(RoomTools::Of(RoomTool::Group::Card, RoomTool::Group::Leading),
                             [](const KeptTool& tool) { return tool->WristRow() == Row::Leading && tool->IsShown(); });
}

void AddOwnTiles() {
  constexpr auto Wrist = RoomTool::Group::Wrist;
  RoomTools::Add(
      {.id = "mic",
       .group = Wrist,
       .icon = "mic",
       .label = "wrist.mute",
       .press = &SwitchVoice,
       .face =
           [] { return Speaks() ? RoomTool::Face{"mic", "wrist.mute"} : RoomTool::Face{"mic_off", "wrist.unmute"}; },
       .wrist = {.row = Row::Talk, .order = 1, .staysOpen = true}});
  // This and the other lambdas use Menu::Instance without asking whether it is there, so they may
  // run only while a menu exists.
  RoomTools::Add({.id = "map",
                  .group = Wrist,
                  .icon = "map",
                  .label = "wrist.map",
                  .press = [] { Menu::Instance->ToggleMap(); },
                  .lit = [] { return Menu::Instance->MapShown(); },
                  .wrist = {.row = Row::Talk, .order = 3, .staysOpen = true}});
  // The same flag is flipped by the press and read for the light, so the two can't drift apart.
  RoomTools::Add({.id = "teleport",
                  .group = Wrist,
                  .icon = "near_me",
                  .label = "wrist.teleport",
                  .press = [] { TeleportArc::Wanted = !*TeleportArc::Wanted; },
                  .lit = [] { return *TeleportArc::Wanted; },
                  .wrist = {.row = Row::Move, .order = 1, .staysOpen = true}});
  RoomTools::Add({.id = "start",
                  .group = Wrist,
                  .icon = "restart_alt",
                  .label = "wrist.start",
                  .press = &BackToStart,
                  .wrist = {.row = Row::Move, .order = 2, .staysOpen = true}});
  RoomTools::Add({.id = "recentre",
                  .group = Wrist,
                  .icon = "my_location",
                  .label = "wrist.recentre",
                  .press = &QueltXRSession::Recentre,
                  .wrist = {.row = Row::Move, .order = 3, .atHome = true, .staysOpen = true}});
  RoomTools::Add({.id = "leading",
                  .group = Wrist,
                  .icon = "apps",
                  .label = "tools.title",
                  .press = [] { Menu::Instance->ShowLeading(true); },
                  .shown = &AnyLeading,
                  .wrist = {.order = 9, .staysOpen = true}});
  // Shown only while the menu is on the wrist. A press brings it to the front, and with that the
  // condition for this tile no longer holds.
  RoomTools::Add({.id = "menu",
                  .group = Wrist,
                  .icon = "menu",
                  .label = "wrist.menu",
                  .press = [] { Menu::Instance->Show(Menu::Shown::Front); },
                  .shown = [] { return Menu::Instance->shown() == Menu::Shown::Wrist; },
                  .wrist = {.row = Row::Menu, .order = 2, .atHome = true, .staysOpen = true}});
  // The one tile here that leaves staysOpen at its default, since after leaving there is no room
  // to go on working in.
  RoomTools::Add({.id = "leave",
                  .group = Wrist,
                  .icon = "logout",
                  .label = "wrist.leave",
                  .press = &Leave,
                  .look = RoomTool::Look::Grave,
                  .wrist = {.row = Row::Menu, .order = 3}});
}

}  // namespace

void StartRoomWrist(Start& start) {
  start.BeforeFirstScene([] {
    AddOwnTiles();
    QueltXRSession::Made->Listen(Action<QueltXRRig&>([](QueltXRRig& rig) { Menu::Create(rig); }));
  });
}
