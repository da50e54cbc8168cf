/*
 * Enters the chat into the program at its start. Rooms get the component that carries messages and
 * the panel that shows them, and the chat gets one tool with two ways in: the rail toggles the
 * panel, while the wrist menu opens it as a page of its own. Both act on the same panel, so its
 * open state is shared.
 */
#include "app/interface/notices/WordsInRoom.h"
#include "app/room/QueltOnePanel.h"
#include "app/room/RoomTool.h"
#include "app/room/WorldScene.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/together/chat/ChatManager.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

namespace {

// Nobody chats with both hands at work, unless somebody has written.
bool IsOnRail() { return !Quelt::UI::WordsInRoom::IsCloseWork() || ChatManager::IsOpen() || ChatManager::Unread() > 0; }

// Toggle only flips the state, so it may be called just when the state differs.
void Show(bool open) {
  if (ChatManager::IsOpen() != open) ChatManager::Toggle();
}

// The panel has to be open before the page is made, since Card gives null while it is closed.
void OpenChat() {
  Show(true);
  QueltWristMenu::Instance->OpenPage({.title = "hud.tooltip.chat",
                                      .find = &ChatManager::Card,
                                      .isOpen = &ChatManager::IsOpen,
                                      .close = [] { Show(false); },
                                      .metres = 0.32f,
                                      .size = {ChatManager::Width, ChatManager::Highest}});
}

}  // namespace

void StartTogetherChat(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      scene.Add("ChatMessages").Add<ChatPhotonManager>();
      // The scene must already hold MainSceneUI, as the result is used without a test.
      ChatManager::Build(*scene.Find("MainSceneUI"));
    });
    QueltOnePanel::Add({"Chat", &ChatManager::IsOpen, Action<>(&ChatManager::Toggle)});
  });
  start.BeforeFirstScene([] {
    // Listening starts before there is a scene, so that the first join is noted too; the time of
    // entering decides which messages count as unread.
    ChatPhotonManager::WatchRooms();
    RoomTools::Add({.id = "Chat",
                    .group = RoomTool::Group::Rail,
                    .icon = "forum",
                    .label = "hud.tooltip.chat",
                    .press = &ChatManager::Toggle,
                    .shown = &IsOnRail,
                    .lit = &ChatManager::IsOpen,
                    .badge = &ChatManager::Unread,
                    .inPlay = true,
                    .wrist = {.row = RoomTool::OnWrist::Row::Talk,
                              .order = 2,
                              .label = "chat.word",
                              .shown = [] { return true; },
                              .press = &OpenChat,
                              .staysOpen = true}});
  });
}
