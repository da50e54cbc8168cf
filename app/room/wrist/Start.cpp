#include "app/interface/notices/QueltToasts.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/people/headset/QueltXRSession.h"
#include "app/people/headset/TeleportArc.h"
#include "app/people/voice/PhotonRecorderManager.h"
#include "app/room/MainSceneUI.h"
#include "app/room/RaiseHand.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "engine/scene/Program.h"

using Menu = QueltWristMenu;

namespace {

bool Speaks() { return PhotonRecorderManager::Instance && PhotonRecorderManager::Instance->GetVoiceStatus(); }

void SwitchVoice() {
  if (auto* recorder = PhotonRecorderManager::Instance.Get()) recorder->SwitchSoundStatus();
}

void BackToStart() {
  if (MainSceneUI* screen = MainSceneUI::Instance.Get()) screen->OnClickResetPosition();
}

// The questions of who leaves are asked on the panel.
void Leave() {
  if (auto* panel = QueltVirtualScreen::Instance.Get()) panel->SetMenuOpen(true);
  if (MainSceneUI* screen = MainSceneUI::Instance.Get()) screen->OnClickLeaveRoom();
}

void AddOwnTiles() {
  Menu::AddTile({.id = "mic",
                 .icon = "mic",
                 .label = "wrist.mute",
                 .press = Action<>(&SwitchVoice),
                 .staysOpen = true,
                 .row = Menu::Row::Talk,
                 .now = [] { return std::string(Speaks() ? "mic wrist.mute" : "mic_off wrist.unmute"); }});
  Menu::AddTile({.id = "map",
                 .icon = "map",
                 .label = "wrist.map",
                 .press = Action<>([] { Menu::Instance->ToggleMap(); }),
                 .staysOpen = true,
                 .row = Menu::Row::Talk,
                 .lit = [] { return Menu::Instance->MapShown(); }});
  Menu::AddTile({.id = "hand",
                 .icon = "front_hand",
                 .label = "hand.raise.tip",
                 .offered = &RaiseHand::Allowed,
                 .press = Action<>([] {
                   if (RaiseHand::Instance) RaiseHand::Instance->RaiseHandOnce();
                 }),
                 .row = Menu::Row::Talk,
                 .lit = [] { return RaiseHand::Instance && RaiseHand::Instance->isWaving; }});
  Menu::AddTile({.id = "teleport",
                 .icon = "near_me",
                 .label = "wrist.teleport",
                 .press = Action<>([] { TeleportArc::Wanted = !*TeleportArc::Wanted; }),
                 .staysOpen = true,
                 .row = Menu::Row::Move,
                 .lit = [] { return *TeleportArc::Wanted; }});
  Menu::AddTile({.id = "start",
                 .icon = "restart_alt",
                 .label = "wrist.start",
                 .press = Action<>(&BackToStart),
                 .staysOpen = true,
                 .row = Menu::Row::Move});
  Menu::AddTile({.id = "recentre",
                 .icon = "my_location",
                 .label = "wrist.recentre",
                 .press = Action<>(&QueltXRSession::Recentre),
                 .roomOnly = false,
                 .staysOpen = true,
                 .row = Menu::Row::Move});
  Menu::AddTile({.id = "menu",
                 .icon = "menu",
                 .label = "wrist.menu",
                 .offered = [] { return Menu::Instance->shown() == Menu::Shown::Wrist; },
                 .press = Action<>([] { Menu::Instance->Show(Menu::Shown::Front); }),
                 .roomOnly = false,
                 .staysOpen = true,
                 .row = Menu::Row::Menu});
  Menu::AddTile({.id = "leave",
                 .icon = "logout",
                 .label = "wrist.leave",
                 .press = Action<>(&Leave),
                 .row = Menu::Row::Menu,
                 .variant = Quelt::UI::ButtonVariant::Danger});
}

}  // namespace

void StartRoomWrist(Start& start) {
  start.BeforeFirstScene([] {
    AddOwnTiles();
    QueltXRSession::Made->Listen(Action<QueltXRRig&>([](QueltXRRig& rig) { Menu::Create(rig); }));
  });
}
