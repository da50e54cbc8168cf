#include "app/activity/present/studio/PresentPanel.h"
#include "app/making/panels/QueltEditRail.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityPresentStudio(Start& start) {
  start.AfterFirstScene([] { QueltEditRail::Add<PresentPanel>(PresentPanel::Tool, "movie", "present.panel.title"); });
}
