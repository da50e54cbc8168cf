/*
 * Adds the activity ideas before the first scene and, once loaded, registers the example check and
 * puts the button for the ready-made scripts at the palette's lead.
 */
#include "app/activity/ideas/ActivityIdeas.h"
#include "app/activity/ideas/ExampleCheck.h"
#include "app/activity/ideas/ReadyScriptsWindow.h"
#include "app/blocks/workspace/BlockPalette.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityIdeas(Start& start) {
  start.BeforeFirstScene(&AddActivityIdeas);
  start.Loaded([] {
    ExampleCheck::Register();
    BlockPalette::lead =
        BlockPalette::Lead{"ready.open", "bolt", "ready.open.tip", Action<>(&ReadyScriptsWindow::Open)};
  });
}
