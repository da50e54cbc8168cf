#pragma once
#include "app/worlds/practical/tutorials/SDK_Chimie_TutorielAbstract.h"

class SDK_Chimie_PipetteAction;

// The second tutorial: putting a tip on a pipette, setting its volume, drawing and giving.
class PipetteTutorial final : public SDK_Chimie_TutorielAbstract {
 public:
  static constexpr float Volume = 200;  // microlitres
  PipetteTutorial() : SDK_Chimie_TutorielAbstract("practical.pipette.", 6) {}
  void Begin() override;
  bool ReciveEventEtape(Node& From, const infoTp::Etape& etape) override;

  void OnFrame() override;

 private:
  Ref<SDK_Chimie_PipetteAction> pipette_;
};
