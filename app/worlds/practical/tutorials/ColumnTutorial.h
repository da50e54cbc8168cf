#pragma once
#include "app/worlds/practical/tutorials/SDK_Chimie_TutorielAbstract.h"

class SDK_Chimie_PipetteAction;

// The fourth tutorial: what a column is for. A liquid goes onto it, and comes out clean.
class ColumnTutorial final : public SDK_Chimie_TutorielAbstract {
 public:
  static constexpr const char* Clean = "clean";
  ColumnTutorial() : SDK_Chimie_TutorielAbstract("practical.extract.", 5) {}
  void Begin() override;
  bool ReciveEventEtape(Node& From, const infoTp::Etape& etape) override;

 private:
  Ref<SDK_Chimie_PipetteAction> pipette_;
};
