#include "app/worlds/practical/tutorials/ColumnTutorial.h"

#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"

void ColumnTutorial::Begin() {
  LayOut("generateurObjet,embout\nextracteur\nPipette,Bleu");
  CouleurSolution[Solution] = ProtocolFile::Colours().at("Orange");
  CouleurSolution[Clean] = ProtocolFile::Colours().at("Eau");
  PutTube({0, 2.2f}, 500);
  PutTube({0.1f, 2.2f}, 0);
  pipette_ = node().Below<SDK_Chimie_PipetteAction>();
  GoTo(1);
}

// Drawing, onto the column, drawing from it, into the empty tube.
bool ColumnTutorial::ReciveEventEtape(Node&, const infoTp::Etape& etape) {
  const infoTp::TypeAction wanted[]{infoTp::AjoutDansPipette, infoTp::AjoutDansColonne, infoTp::AjoutDansPipette,
                                    infoTp::AjoutDansTube};
  const char* from[]{Solution, Solution, Clean, Clean};
  if (Finished()) return false;
  const int step = Etape() - 1;
  const bool fits = etape.type_etape == wanted[step], draws = etape.type_etape == infoTp::AjoutDansPipette;
  // What was drawn may have ended in the bin, or with its tip: then it is drawn again.
  if (!fits && !draws) return false;
  if (draws && etape.nomDepart.front() != from[step]) return false;
  infoTp::Etape becomes;
  becomes.setUpNom(from[step], Clean, "");
  if (!(draws ? pipette_->applyRemove() : pipette_->applyAjoute(becomes))) return false;
  if (fits) GoTo(Etape() + 1);
  return true;
}
