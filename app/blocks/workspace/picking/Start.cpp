/*
 * On load, adds the ThingField block field, and hands the picker mode's IsPicking to world clicks
 * and the spawn dock and its IsWanted to the cursor.
 */
#include "app/blocks/workspace/picking/ObjectPickerMode.h"
#include "app/interface/screen/QueltCursor.h"
#include "app/making/toolbox/QueltSpawnDock.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "engine/scene/Program.h"

void StartBlocksWorkspacePicking(Start& start) {
  start.Loaded([] {
    BlockFields::Add<ThingField>();
    QueltWorldClicks::covered->Add(&ObjectPickerMode::IsPicking);
    QueltSpawnDock::Covered->Add(&ObjectPickerMode::IsPicking);
    Quelt::UI::QueltCursor::OverWantedThing->Add(&ObjectPickerMode::IsWanted);
  });
}
