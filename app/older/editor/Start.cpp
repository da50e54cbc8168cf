/*
 * Hooks the older event editor into the program's start: Boot is registered for after the first
 * scene, and a loading callback adds the rail button. The button's hooks are static functions, so
 * it can be registered without a window object.
 */
#include "app/older/editor/QueltEventsScenariosUiManager.h"
#include "app/room/QueltSharedHud.h"
#include "engine/scene/Program.h"

using Quelt::Creator::QueltEventsScenariosUiManager;
using Quelt::UI::QueltSharedHud;

void StartOlderEditor(Start& start) {
  start.AfterFirstScene(&QueltEventsScenariosUiManager::Boot);
  start.Loaded([] {
    RoomTools::Add({.id = "OlderEvents",
                    .group = RoomTool::Group::Rail,
                    .icon = "bolt",
                    .tip = "events.older.tip",
                    .press = &QueltEventsScenariosUiManager::Toggle,
                    .shown = &QueltEventsScenariosUiManager::IsOffered,
                    .lit = &QueltEventsScenariosUiManager::IsOpen,
                    .wrist = {.row = RoomTool::OnWrist::Row::None, .label = "events.older.word"}});
  });
}
