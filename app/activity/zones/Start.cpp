/*
 * Hooks the zones into the program at three moments: once it has loaded, before the first scene
 * and after it. Nothing but this registering happens when the function is called; the work sits in
 * the callbacks. The toolbox tile made here uses the same PlaceZone and NewPlace as the button of
 * the panel, so both ways give the same kind of zone.
 */
#include "app/activity/paths/QueltArrival.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZoneEffects.h"
#include "app/activity/zones/QueltZoneHud.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/activity/zones/QueltZonesPanel.h"
#include "app/activity/zones/ZoneHandles.h"
#include "app/activity/zones/ZoneState.h"
#include "app/activity/zones/ZoneTab.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/making/panels/ListMakers.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/room/RoomTool.h"
#include "app/room/wrist/QueltWristMenu.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Program.h"

using namespace Quelt::Creator;

void StartActivityZones(Start& start) {
  start.Loaded([] {
    QueltRecords::Add<QueltZone>(QueltZone::Kind);
    ZoneState::Boot();
    GateState::Boot();
    QueltInspectorTabs::Register<ZoneTab>();
    ToolboxTiles::Add({.id = "zone",
                       .icon = "select_all",
                       .key = "zones.kind.zone",
                       .place = &QueltZonesPanel::PlaceZone,
                       .where = &QueltZonesPanel::NewPlace});
  });
  start.BeforeFirstScene([] { QueltWristMenu::AddStatus("zones.voice", "mic", [] { return QueltZoneHud::Voice(); }); });
  start.AfterFirstScene([] {
    // True while the scene describes more zones than are present, so arrival still has something
    // to wait for. With 3 texts that carry a zone and 2 zones present it is true; with 3 present
    // it is false.
    QueltArrival::Awaits->Add([](const TP& scene) {
      const auto isZone = [](const TPTexte& text) {
        return QueltBlob::Parse(text.properties).contains(QueltZone::Kind);
      };
      return std::ranges::count_if(scene.Textes, isZone) > std::ssize(QueltZone::Present());
    });
    // Two places are parted if some zone holds exactly one of them. Both inside the same zone, or
    // both outside it, does not count for that zone, but another may still part them.
    QueltArrival::Parted->Add([](Vector3 one, Vector3 other) {
      return std::ranges::any_of(QueltZone::Present(), [&](const QueltZone* zone) {
        const QueltZone::Standing area = zone->Now();
        return area.Contains(one) != area.Contains(other);
      });
    });
  });
  start.AfterFirstScene(&QueltZonePresence::Boot);
  start.AfterFirstScene(&QueltZoneEffects::Boot);
  start.AfterFirstScene(&ZoneHandles::Boot);
  start.AfterFirstScene([] {
    ListMakers::Add("zones", {"gates", "turnstiles", "zones"});
    QueltEditRail::Add<QueltZonesPanel>({.id = "zones",
                                         .group = RoomTool::Group::Places,
                                         .order = 2,
                                         .icon = "select_all",
                                         .label = "zones.panel.title"});
  });
}
