#include "app/room/QueltOnePanel.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/WorldScene.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/together/chat/ChatManager.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using Quelt::UI::QueltSharedHud;

void StartTogetherChat(Start& start) {
  start.Loaded([] {
    AddToRooms([](Scene& scene) {
      scene.Add("ChatMessages").Add<ChatPhotonManager>();
      ChatManager::Build(*scene.Find("MainSceneUI"));
    });
    QueltOnePanel::Add({"Chat", &ChatManager::IsOpen, Action<>(&ChatManager::Toggle)});
  });
  start.BeforeFirstScene([] {
    ChatPhotonManager::WatchRooms();
    QueltSharedHud::Add(QueltSharedHud::Bar::Rail, {.name = "Chat",
                                                    .icon = "forum",
                                                    .tipKey = "hud.tooltip.chat",
                                                    .press = Action<>(&ChatManager::Toggle),
                                                    .lit = &ChatManager::IsOpen,
                                                    .badge = &ChatManager::Unread});
    QueltWristMenu::AddTile({.id = "chat",
                             .icon = "forum",
                             .label = "wrist.chat",
                             .press = Action<>([] {
                               if (!ChatManager::IsOpen()) ChatManager::Toggle();
                               QueltWristMenu::Instance->OpenPage({.title = "hud.tooltip.chat",
                                                                   .find = &ChatManager::Card,
                                                                   .isOpen = &ChatManager::IsOpen,
                                                                   .close = Action<>([] {
                                                                     if (ChatManager::IsOpen()) ChatManager::Toggle();
                                                                   }),
                                                                   .metres = 0.32f,
                                                                   .size = {ChatManager::Width, ChatManager::Highest}});
                             }),
                             .staysOpen = true,
                             .row = QueltWristMenu::Row::Talk});
  });
}
