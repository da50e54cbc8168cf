#include "app/worlds/practical/tutorials/PipetteTutorial.h"

#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_ObjectControl.h"

void PipetteTutorial::Begin() {
  LayOut("generateurObjet,embout\nPipette,Bleu");
  PutTube({0.58f, 2.45f}, 1000);
  PutTube({0.7f, 2.45f}, 0);
  pipette_ = node().Below<SDK_Chimie_PipetteAction>();
  GoTo(1);
}

void PipetteTutorial::OnFrame() {
  if (!pipette_) return;
  if (Etape() == 1 && pipette_->node().Get<SDK_ObjectControl>()->HeldBy() != SDK_ObjectControl::None) GoTo(2);
  if (Etape() == 2 && pipette_->Has_Embout()) GoTo(3);
  if (Etape() == 3 && pipette_->Capacity() == Volume) GoTo(4);
  // Who throws off the tip or turns the volume again has to be told what is missing.
  if ((Etape() == 3 || Etape() == 4) && !pipette_->Has_Embout()) GoTo(2);
  if (Etape() == 4 && pipette_->Capacity() != Volume) GoTo(3);
}

bool PipetteTutorial::ReciveEventEtape(Node&, const infoTp::Etape& etape) {
  const bool draws = Etape() == 4 && etape.type_etape == infoTp::AjoutDansPipette && etape.quantiter == Volume;
  // What was drawn may have ended in the bin, or with its tip.
  if (Etape() == 5 && etape.type_etape == infoTp::AjoutDansPipette) return pipette_->applyRemove();
  const bool gives = Etape() == 5 && etape.type_etape == infoTp::AjoutDansTube;
  infoTp::Etape becomes;
  becomes.setUpNom(Solution, Solution, "");
  if ((draws && pipette_->applyRemove()) || (gives && pipette_->applyAjoute(becomes))) {
    GoTo(Etape() + 1);
    return true;
  }
  return false;
}
