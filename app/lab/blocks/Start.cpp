/*
 * Registers the blocks of the lab once the program reports that it is loaded, by running the Add
 * methods of LabFlowBlocks in turn.
 */
#include "app/lab/blocks/LabFlowBlocks.h"
#include "engine/scene/Program.h"

using Quelt::Interactables::LabFlowBlocks;

void StartLabBlocks(Start& start) {
  start.Loaded([] {
    LabFlowBlocks::AddLists();
    LabFlowBlocks::AddThings();
    LabFlowBlocks::AddDevices();
    LabFlowBlocks::AddSeats();
    LabFlowBlocks::AddGlassLists();
    LabFlowBlocks::AddGlasses();
    LabFlowBlocks::AddInstruments();
    LabFlowBlocks::AddStations();
    LabFlowBlocks::AddLight();
  });
}
