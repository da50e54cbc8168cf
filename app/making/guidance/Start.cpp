/*
 * Connects the scene check and the tool tour to the events of the editor, the tools and the
 * windows at start. The tour opens when a tool of the edit rail opens, and closes when editing
 * ends, something is selected, a modal is hidden or the look of the scene changes.
 */
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/guidance/QueltToolTour.h"
#include "app/making/panels/QueltEditRail.h"
#include "app/space/surroundings/QueltSceneLook.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartMakingGuidance(Start& start) {
  start.Loaded(&QueltSceneCheck::Boot);
  start.BeforeFirstScene([] {
    QueltEditPresenter::Made->Listen(Action<QueltEditPresenter&>([](QueltEditPresenter& made) {
      made.Session().EditingChanged.Listen(&made, [](bool editing) {
        if (!editing) QueltToolTour::Hide();
      });
      // Something was made with the tool, or one goes on with something else.
      made.Session().SelectionChanged.Listen(&made, [](Quelt::Editing::IEditTarget* chosen) {
        // A cleared selection arrives as null and leaves the tour standing.
        if (chosen) QueltToolTour::Hide();
      });
    }));
  });
  start.Loaded([] {
    RoomTools::Opened->Listen(Action<const RoomTool&>([](const RoomTool& tool) {
      if (QueltEditRail::IsOne(tool)) QueltToolTour::FirstOpen(tool.id);
    }));
    CreatorModal::Hidden->Listen(Action<>(&QueltToolTour::Hide));
    QueltSceneLook::Changed->Listen(Action<>(&QueltToolTour::Hide));
  });
}
