/*
 * Plays through the practical and shoots it on the way: a long run on a desktop, a short one on a
 * phone and one with a headset. Each waits until the room's main object exists and its menu is
 * open, then starts a protocol or tutorial and works the bench through BenchHand or a tracked
 * hand. The steps build on each other, since what was picked up or filled before is still there in
 * later pictures, so their order matters.
 */
#include "app/interface/kit/QueltLoc.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/ProtocolBoard.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "app/worlds/practical/SDK_Chimie_PipetteAction.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "app/worlds/practical/SDK_Chimie_Thermocycleur.h"
#include "app/worlds/practical/SDK_Chimie_Wobble.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/render/Camera.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Wearer.h"

// The practical, as its learner sees it: the menu, the bench with its board, a pipette at work, and a tutorial.
PICTURE("practical") {
  Visitor mila;
  Picture::OnDevice(false);
  if (!mila.EnterReadyMade("Practical")) return;
  // Instance is tested first, because the wait may begin before the room has made it.
  mila.Until(
      [] { return SDK_Chimie_Main::Instance && SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->IsOpen(); });
  // Lets the room run before it shoots; the menu and the bench get 3 seconds instead of 1.5 to
  // appear.
  const auto save = [&](const std::string& name, double seconds = 1.5) {
    mila.Run(seconds);
    Picture::Shoot("practical-" + name + ".png");
  };
  save("menu", 3);
  SDK_Chimie_Main& main = *SDK_Chimie_Main::Instance;
  main.node().Get<SDK_Chimie_Menu>()->Liste_Protocol();
  save("protocols");
  main.node().Get<SDK_Chimie_Menu>()->FermerMenuOption();
  main.StartProtocol("Purification");
  // Asks for the current protocol at each call instead of keeping it, and expects the name to
  // exist there.
  const auto thing = [](std::string_view name) -> Node& { return *SDK_Chimie_Protocol::Current->node().Find(name); };
  save("bench", 3);
  // The soap is drawn, and given to the bacteria beside the flame.
  const auto holds = [](std::string_view english, std::string_view french) -> Node& {
    // Labels follow the language, so either name will do. The label sits on the vessel, and its
    // parent is what gets clicked. Without a match, the protocol's own node is returned.
    for (const SDK_Chimie_Wobble* one : SDK_Chimie_Protocol::Current->node().AllBelow<SDK_Chimie_Wobble>()) {
      if (one->Get_name() == english || one->Get_name() == french) return *one->node().parent();
    }
    return SDK_Chimie_Protocol::Current->node();
  };
  BenchHand& hand = *BenchHand::Here;
  // The pause lets one movement end before the next click builds on it.
  const auto click = [&](Node& on) {
    hand.Click(on);
    mila.Run(2.5);
  };
  thing("source").Get<SDK_Chimie_BecBusen>()->ActivateBecBusen();
  click(holds("Bacteria", "Bactéries"));
  click(thing("source"));
  click(thing("Pipette"));
  click(thing("embout0"));
  click(holds("Building blocks", "Briques"));
  save("warning");
  // Set directly on the pipette, after the warning has been shot and before the soap is drawn.
  thing("Pipette").Get<SDK_Chimie_PipetteAction>()->SetCapacity(50);
  click(holds("Soap", "Savon"));
  save("pipette");
  click(holds("Bacteria", "Bactéries"));
  hand.PutBack();
  // The list is kept so that the same canvases come back on after the cover is shot, whatever
  // Canvas::All gives while they are off.
  std::vector<Canvas*> overlays;
  for (Canvas* one : Canvas::All()) {
    if (one->kind() == Canvas::Kind::Overlay) overlays.push_back(one);
  }
  for (Canvas* one : overlays) one->SetEnabled(false);
  save("cover");
  for (Canvas* one : overlays) one->SetEnabled(true);
  click(holds("Soap", "Savon"));
  click(thing("Thermocycleur"));
  save("filled");
  thing("Thermocycleur").Get<SDK_Chimie_Thermocycleur>()->ActivateThermo();
  save("runs");
  thing("Thermocycleur").Get<QueltInteractable>()->Interacted();
  save("cycler");
  main.StartTutorial("TutoTubeEssai");
  save("tutorial", 2);
}

// The same on a phone, in French.
PICTURE("practical phone") {
  Visitor mila;
  // Device and language are chosen before the room is entered, so that it is built for them.
  Picture::OnDevice(true);
  Quelt::UI::QueltLoc::SetLanguage("fr");
  if (!mila.EnterReadyMade("Practical")) return;
  mila.Until(
      [] { return SDK_Chimie_Main::Instance && SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->IsOpen(); });
  SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->FermerMenuOption();
  SDK_Chimie_Main::Instance->StartTutorial("TutoTubeEssai");
  mila.Run(1);
  BenchHand::Here->Click(*SDK_Chimie_Protocol::Current->node().Find("eppendorf20"));
  mila.Run(1.5);
  // The tube needs its 1.5 seconds to reach the hand, as UseHeld acts on what is held.
  BenchHand::Here->UseHeld();
  mila.Run(0.5);
  BenchHand::Here->UseHeld();
  mila.Run(1.3);
  Picture::Shoot("practical-phone.png");
}

// With a headset: the menu, and the pipette in one's hand over the ink.
PICTURE("practical headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterReadyMade("Practical")) return;
  mila.Until(
      [] { return SDK_Chimie_Main::Instance && SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->IsOpen(); });
  // Reads the headset's own picture instead of the screen. The eyes are given a size, three frames
  // are drawn so that there is something to read, and the size goes back to zero afterwards.
  const auto save = [&](const char* name) {
    mila.Run(1.5);
    mila.headset.ShowEyes(1100, 900);
    for (int i = 0; i < 3; ++i) mila.stage.Frame();
    Device::Read(*mila.headset.picture(0)).SavePng(Picture::Path(std::string("practical-headset-") + name + ".png"));
    mila.headset.ShowEyes(0, 0);
  };
  mila.headset.now.head.rotation = Quaternion::Euler({12, 0, 0});
  save("menu");
  SDK_Chimie_Main::Instance->node().Get<SDK_Chimie_Menu>()->FermerMenuOption();
  SDK_Chimie_Main::Instance->StartProtocol("Dilution");
  mila.Run(1);
  const Node& pipette = *SDK_Chimie_Protocol::Current->node().Find("Pipette");
  // Aims 0.12 above the pipette's origin, to grasp it by its body.
  const Vector3 middle = pipette.position() + Up * 0.12f;
  mila.Reach(Hand::Right, middle, middle + Forward);
  mila.Run(0.3);
  // The hand arrives before it closes, and has 0.3 seconds to take hold before it moves away; a
  // grip in mid-air would leave the pipette behind.
  mila.headset.hand(Hand::Right).grip = 1;
  mila.Run(0.3);
  // Points 0.85 ahead and slightly down, from 1.35 to 1.3.
  mila.Reach(Hand::Right, {0.2f, 1.35f, 1.75f}, {0.1f, 1.3f, 2.6f});
  save("pipette");
}
