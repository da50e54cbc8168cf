#pragma once
#include "app/worlds/practical/tutorials/SDK_Chimie_TutorielAbstract.h"

// The first tutorial: taking a tube, opening it, mixing what is in it, and emptying it. Each step is written on the
// board; a large tube beside it shows the last two.
class SDK_Chimie_TutoTubeEssai final : public SDK_Chimie_TutorielAbstract {
 public:
  SDK_Chimie_TutoTubeEssai() : SDK_Chimie_TutorielAbstract("practical.tube.", 5) {}
  void Begin() override;
  bool ReciveEventEtape(Node& From, const infoTp::Etape& etape) override;

  void OnFrame() override;

 private:
  void SpawnBouteille();
  void Demonstrate(bool throwing);
  void EndDemonstration();
  bool taken_ = false;
  Ref<Node> TubeEssai, Poubelle, shown_;
};
