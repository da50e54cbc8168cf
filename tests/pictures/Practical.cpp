#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

// The practical, as its learner sees it: the menu, the bench with its board, a pipette at work, and a tutorial.
PICTURE("practical") {
  Visitor mila;
  Picture::OnDevice(mila.stage, false);
  if (!mila.EnterReadyMade("Practical")) return;
  mila.Until(
      [] { return SDK_Chimie_Main::Instance && SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->IsOpen(); });
  const auto save = [&](const std::string& name, double seconds = 1.5) {
    mila.Run(seconds);
    Frames::Picture().SavePng(Picture::Path("practical-" + name + ".png"));
  };
  save("menu", 3);
  SDK_Chimie_Main& main = *SDK_Chimie_Main::Instance;
  main.node().Get<SDK_Chimie_Menu>()->Liste_Protocol();
  save("protocols");
  main.node().Get<SDK_Chimie_Menu>()->FermerMenuOption();
  main.StartProtocol("Purification");
  const auto thing = [](std::string_view name) -> Node& { return *SDK_Chimie_Protocol::Current->node().Find(name); };
  save("bench", 3);
  thing("source").Get<SDK_Chimie_BecBusen>()->ActivateBecBusen();
  BenchHand& hand = *BenchHand::Here;
  hand.Click(thing("Pipette"));
  save("pipette");
  hand.Click(thing("embout0"));
  mila.Run(2);
  thing("Pipette").Get<SDK_Chimie_PipetteAction>()->SetCapacity(50);
  hand.Click(thing("eppendorf15"));
  save("warning");
  main.StartTutorial("TutoTubeEssai");
  save("tutorial", 2);
}
