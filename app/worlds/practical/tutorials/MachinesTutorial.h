#pragma once
#include "app/worlds/practical/tutorials/SDK_Chimie_TutorielAbstract.h"

class SDK_Chimie_Thermocycleur;

// The third tutorial: working beside the flame, and running a programme of the thermocycler.
class MachinesTutorial final : public SDK_Chimie_TutorielAbstract {
 public:
  MachinesTutorial() : SDK_Chimie_TutorielAbstract("practical.machines.", 5) {}
  void Begin() override;
  bool ReciveEventEtape(Node& From, const infoTp::Etape& etape) override;

  void OnFrame() override;

 private:
  Ref<Node> tube_;
  Ref<SDK_Chimie_Thermocycleur> cycler_;
};
