#include "app/activity/present/studio/PresentPanel.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/panels/QueltEditRail.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityPresentStudio(Start& start) {
  start.AfterFirstScene([] {
    ListMakers::Add(PresentPanel::Tool, {"cards", "cutscenes", "music_tracks", "narration_lines"});
    QueltEditRail::Add<PresentPanel>({.id = PresentPanel::Tool,
                                      .group = RoomTool::Group::Content,
                                      .order = 4,
                                      .icon = "movie",
                                      .label = "present.panel.title"});
  });
}
