/*
 * Leads the learner through five steps. Begin lays out the bench and opens step 1, OnFrame polls
 * the flame, the tube and the thermocycler for steps 1 to 3, and a thermo report ends step 4.
 */
#include "app/worlds/practical/tutorials/MachinesTutorial.h"

#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_ObjectControl.h"

void MachinesTutorial::Begin() {
  LayOut("BecBusen\nThermocycleur,cycler");
  tube_ = PutTube({0.2f, 2.2f}, 500);
  cycler_ = node().Below<SDK_Chimie_Thermocycleur>();
  GoTo(1);
}

void MachinesTutorial::OnFrame() {
  if (!tube_ || !cycler_) return;
  const bool stands = tube_->Get<SDK_ObjectControl>()->HeldBy() == SDK_ObjectControl::None;
  // Etape() is read anew by each test, so one frame can pass several steps whose conditions
  // already hold.
  if (Etape() == 1 && BecBusen->activate()) GoTo(2);
  if (Etape() == 2 && stands && checkInSC(*tube_)) GoTo(3);
  if (Etape() == 3 && stands && !cycler_->DansLeThermo().empty()) GoTo(4);
}

bool MachinesTutorial::ReciveEventEtape(Node&, const infoTp::Etape& etape) {
  if (Etape() != 4 || etape.type_etape != infoTp::thermo) return false;
  GoTo(5);
  return true;
}
