/*
 * Holds what the tutorials share: the current step, its text on the board, and helpers that fill
 * the bench. The tutorials call LayOut first, add their tubes with PutTube, and enter step 1
 * through GoTo. Every later change of step goes through GoTo as well, and reaching the last one
 * calls Advanced.
 */
#include "app/worlds/practical/tutorials/SDK_Chimie_TutorielAbstract.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/space/nodes/ElementText.h"
#include "app/worlds/practical/BenchLayout.h"
#include "app/worlds/practical/BenchPlace.h"
#include "app/worlds/practical/BenchThings.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"

using Quelt::UI::QueltLoc;

void SDK_Chimie_TutorielAbstract::GoTo(int step) {
  // Set first, because SayStep and Finished both read it.
  step_ = step;
  KeepLiquids();
  SayStep();
  if (Finished()) Advanced();
}

// Some steps are done in another way on each device.
void SDK_Chimie_TutorielAbstract::SayStep() {
  std::string key = key_ + std::to_string(step_);
  const char* device = DeviceManager::IsHeadset() ? ".headset" : DeviceManager::IsMobile() ? ".touch" : ".mouse";
  // On a touch device step 2 of the tube tutorial takes "practical.tube.2.touch" if that text
  // exists, otherwise "practical.tube.2".
  if (QueltLoc::Exists(key + device)) key += device;
  said_ = QueltLoc::Get(key);
  if (board) board->Say(said_);
}

void SDK_Chimie_TutorielAbstract::LayOut(const std::string& objects) {
  Run(ProtocolFile::Read("\nGenCaracteristiques\nGenObjets\n" + objects));
  BenchLayout::Build(*this);
}

Node& SDK_Chimie_TutorielAbstract::PutTube(Vector2 place, float amount) {
  Node& rack = *BenchThings::Make(node(), "portoire");
  rack.SetPosition({place.x, BenchThings::Top, place.y});
  if (amount > 0) rack.Below<ElementText>()->SetText(Solution);
  Node& tube = *BenchThings::Make(node(), "eppendorf20");
  tube.SetPosition(rack.Below<BenchPlace>()->node().position());
  auto& liquid = *tube.Below<SDK_Chimie_Wobble>();
  if (liquid.AddLiquide(amount) && liquid.Hasliquide()) liquid.Set_name(Solution);
  liquid.SetColor(AskCarateristique(Solution));
  return tube;
}
