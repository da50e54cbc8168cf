#include "app/activity/paths/PathBlocks.h"
#include "app/activity/paths/PathTab.h"
#include "app/activity/paths/PointTab.h"
#include "app/activity/paths/QueltArrival.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPlaces.h"
#include "app/activity/paths/QueltPointsPanel.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityPaths(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltPoint>(QueltPoint::Kind, &QueltPoint::FromOlder);
    QueltRecords::Add<QueltPath>(QueltPath::Kind);
    QueltPaths::Boot();
    QueltMoves::Boot();
    RegisterPathBlocks();
    QueltInspectorTabs::Register<PointTab>();
    QueltInspectorTabs::Register<PathTab>();
    Templates::Extend("PC/Player", [](Node& player) { player.Add<QueltArrival>(); });
  });
  start.AfterFirstScene([] {
    QueltEditRail::Add<QueltPointsPanel>("points", "route", "paths.panel.title");
    QueltPlaces::Boot();
  });
}
