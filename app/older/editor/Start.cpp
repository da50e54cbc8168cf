#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/room/QueltSharedHud.h"
#include "engine/scene/Program.h"

using Quelt::Creator::QueltEventsScenariosUiManager;
using Quelt::UI::QueltSharedHud;

void StartOlderEditor(Start& start) {
  start.AfterFirstScene(&QueltEventsScenariosUiManager::Boot);
  start.Loaded([] {
    QueltSharedHud::Add(QueltSharedHud::Bar::Rail, {.name = "OlderEvents",
                                                    .icon = "bolt",
                                                    .tipKey = "events.older.tip",
                                                    .press = Action<>(&QueltEventsScenariosUiManager::Toggle),
                                                    .shown = &QueltEventsScenariosUiManager::IsOffered,
                                                    .lit = &QueltEventsScenariosUiManager::IsOpen});
  });
}
