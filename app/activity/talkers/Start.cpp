/*
 * Registers talking characters with the program: their template and their positions when it has
 * loaded, and the button that opens their window after the first scene.
 */
#include "app/activity/talkers/NPC_Creator.h"
#include "app/activity/talkers/NPC_UI_Manager.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/making/toolbox/RoomyFloor.h"
#include "engine/scene/Program.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Creator;

void StartActivityTalkers(Start& start) {
  start.Loaded([] {
    Templates::Add(NPC_Creator::Template, &NPC_Creator::Build);
    // The scene is searched at each call, so characters that were added or removed since are taken
    // into account. Positions are appended; what other listeners put in stays.
    RoomyFloor::Visitors->Listen(Action<std::vector<Vector3>&>([](std::vector<Vector3>& people) {
      for (const NPC_Creator* one : Scenes::Active().top().AllBelow<NPC_Creator>())
        people.push_back(one->node().position());
    }));
  });
  start.AfterFirstScene([] {
    QueltEditRail::Add({.id = "talkers",
                        .group = RoomTool::Group::People,
                        .order = 4,
                        .icon = "record_voice_over",
                        .label = "npc.title",
                        .press = &NPC_UI_Manager::OnOpenMenu,
                        .close = &NPC_UI_Manager::OnCloseMenu,
                        .lit = &NPC_UI_Manager::IsOpen});
  });
}
