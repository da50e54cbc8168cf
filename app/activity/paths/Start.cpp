/*
 * Registers what points and paths add to the program, in two stages. On loading come the record
 * kinds, the scene check, the toolbox tile, the inspector tabs and the arrival component of the
 * player; after the first scene come the parts that extend lists, the edit rail and pages already
 * defined.
 */
#include "app/activity/paths/ArrivalChips.h"
#include "app/activity/paths/PathBlocks.h"
#include "app/activity/paths/PathTab.h"
#include "app/activity/paths/PointTab.h"
#include "app/activity/paths/QueltArrival.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPlaces.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/paths/QueltPointsPanel.h"
#include "app/activity/paths/SeenFirst.h"
#include "app/activity/paths/StopHandle.h"
#include "app/activity/paths/StopsInHand.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/room/RoomTool.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

namespace {

std::vector<QueltSceneCheck::Unfinished> PathsWithoutStops() {
  std::vector<QueltSceneCheck::Unfinished> found;
  for (const QueltPath* path : QueltRecords::All<QueltPath>(QueltPath::Kind)) {
    // An empty list of stops is what makes a path unfinished; each one found is reported with its
    // element.
    if (path->block().stops.empty())
      found.push_back({path->Name(), Ref<RuntimeMadeObject>(path->node().Get<RuntimeMadeObject>()), QueltPath::Kind});
  }
  return found;
}

}  // namespace

void StartActivityPaths(Start& start) {
  start.Loaded([] {
    // Points alone pass a converter, which makes a block from the older spawn flag.
    QueltRecords::Add<QueltPoint>(QueltPoint::Kind, &QueltPoint::FromOlder);
    QueltRecords::Add<QueltPath>(QueltPath::Kind);
    QueltRecords::Add<SeenFirst>(SeenFirst::Kind);
    QueltPaths::Boot();
    StopsInHand::Boot();
    QueltMoves::Boot();
    QueltSceneCheck::Add({"route", "check.path.noStops", &PathsWithoutStops});
    // The tile uses the same function as the panel's button, so both name and place points alike.
    ToolboxTiles::Add(
        {.id = "point", .icon = "location_on", .key = "paths.kind.point", .place = &QueltPointsPanel::PlacePoint});
    RegisterPathBlocks();
    QueltInspectorTabs::Register<PointTab>();
    QueltInspectorTabs::Register<PathTab>();
    // Extends the template, so that players made from it carry QueltArrival.
    Templates::Extend("PC/Player", [](Node& player) { player.Add<QueltArrival>(); });
  });
  start.AfterFirstScene([] {
    QueltInspectorTabs::Built->Listen([](std::string_view id, Node& page, RuntimeMadeObject& object) {
      // Built reports pages of other tabs too, so the id is compared before the chips are added.
      if (id == "spawn") ArrivalChips::Add(page, object);
    });
    ListMakers::Add("points", {"paths", "points"});
    QueltEditRail::Add<QueltPointsPanel>(
        {.id = "points", .group = RoomTool::Group::Places, .order = 1, .icon = "route", .label = "paths.panel.title"});
    QueltPlaces::Boot();
    StopHandle::Boot();
  });
}
