#include "app/activity/talkers/NPC_Creator.h"
#include "app/activity/talkers/NPC_UI_Manager.h"
#include "app/making/panels/QueltEditRail.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

void StartActivityTalkers(Start& start) {
  start.Loaded([] { Templates::Add(NPC_Creator::Template, &NPC_Creator::Build); });
  start.AfterFirstScene([] {
    QueltEditRail::Add({.id = "talkers",
                        .icon = "record_voice_over",
                        .labelKey = "npc.title",
                        .lineKey = "creator.tools.talkers.line",
                        .press = Action<>(&NPC_UI_Manager::OnOpenMenu),
                        .close = Action<>(&NPC_UI_Manager::OnCloseMenu),
                        .isOpen = &NPC_UI_Manager::IsOpen});
  });
}
