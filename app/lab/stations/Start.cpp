/*
 * Registers the station kind once loading has finished: how its node is built, a "reset" action
 * that goes through RequestReset, and a "free" action offered where QueltPlayers::HostsHere holds;
 * then it starts LabReset and LabShuffle.
 */
#include "app/activity/players/QueltPlayers.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/stations/LabReset.h"
#include "app/lab/stations/LabShuffle.h"
#include "app/lab/stations/LabStation.h"
#include "engine/scene/Program.h"

using namespace Quelt::Interactables;

void StartLabStations(Start& start) {
  start.Loaded([] {
    LabKinds::Build(LabStation::KindId, [](Node& root) { root.Add<LabStation>(); });
    LabKinds::Run(LabStation::KindId, "reset", [](LabObject& lab) { lab.node().Get<LabStation>()->RequestReset(); });
    LabKinds::Run(
        LabStation::KindId, "free", [](LabObject& lab) { LabClaims::Free(lab.Id()); },
        [](const LabObject&) { return Quelt::Creator::QueltPlayers::HostsHere(); });
    LabReset::Boot();
    LabShuffle::Boot();
  });
}
