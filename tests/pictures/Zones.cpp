/*
 * Takes pictures of zones, barriers, locked gates and seats. The zone scenes drive the real studio
 * by clicks, and change a zone's records only where the greeting needs its texts; the key scene
 * walks a visitor against a gate, and the seats are built from bare boxes on a stage without the
 * studio. Zones and gates are read from global lists that fill some time after a click, so each
 * scene waits for them before it uses the first entry.
 */
#include "app/activity/gates/GateTab.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatGhost.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/QueltZoneHud.h"
#include "app/activity/zones/QueltZonesPanel.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/render/Camera.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/ThingNames.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;

namespace {

// People of three sizes on one bench.
struct Sitters final : Component {
  // Draws the three anew in every frame, at x 0.9, 0 and -0.9. The hips follow the size but never
  // go below 0.45, which is the top of the bench in "seats": its middle is at 0.42 and it is 0.06
  // thick. Without that limit a small person could sink into the wood.
  void OnLateFrame() override {
    const float sizes[]{0.78f, 1, 1.15f};
    for (int i = 0; i < 3; ++i) {
      const float hips = std::max(0.45f, SeatGhost::HipsOverFloor * sizes[i]);
      SeatGhost::Draw({0.9f - 0.9f * static_cast<float>(i), hips, 0}, {}, sizes[i],
                      {0.13f, 0.3f + 0.25f * static_cast<float>(i), 0.93f, 0.6f});
    }
  }
};

// Goes through the tool rail as a creator would, with a pause after each click so that the next
// button is there. False means that no zone stood in the scene within five seconds; Greet must not
// be called then, since it takes the first zone without looking.
bool AddZone(Visitor& who) {
  who.Run(1);
  who.stage.Click("ToolRail/Creator_tools");
  who.Run(0.5);
  who.stage.Click("Tool_zones");
  who.Run(0.5);
  who.stage.Click("zones.panel.add");
  return who.Until([] { return !QueltZone::Present().empty(); }, 5);
}

// They end their editing, and walk into the zone.
void Greet(Visitor& who) {
  // The message and the voice are set in one change, before editing ends, so that the zone is
  // complete when the visitor is put into its middle. Always keeps the message from depending on
  // what was shown earlier.
  QueltRecords::Change(*QueltZone::Present()[0], [](ZoneBlock& block) {
    block.shown = ZoneBlock::OnFloor;
    block.effects.message.on = block.effects.voice.on = true;
    block.effects.voice.group = 2;
    block.effects.message.title.Set("en", "The workshop");
    block.effects.message.line.Set("en", "Here we build the model.");
    block.effects.message.show = MessageEffect::Always;
  });
  who.PressPencil(0.6);
  PlayerMovement::Instance()->changeMyPosition(QueltZone::Present()[0]->node().position());
  who.Run(0.4);
}

}  // namespace

// A creator places a zone and a barrier; then somebody comes in.
PICTURE("zones") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Picture::Edit(mila);
  AddZone(mila);
  Picture::TurnToThing(mila);
  Picture::Save(mila, "zones-handles");
  Picture::Press(mila, "Effect_message");
  Picture::Save(mila, "zones-greeting-window");
  mila.stage.Click("common.done");
  if (DeviceManager::IsMobile())
    QueltEditPresenter::Ensure().Session().Deselect();  // the zone has taken the list's place
  else
    mila.stage.Hover("Folded");
  // Gives the list time to come back or unfold before its barrier button is pressed.
  mila.Run(0.6);
  Picture::Press(mila, "gates.add.barrier");
  mila.Until([] { return !QueltGate::Present().empty(); }, 5);
  Picture::TurnToThing(mila);
  Picture::Save(mila, "zones-barrier");
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Picture::Save(mila, "zones-barrier-french");
  Quelt::UI::QueltLoc::SetLanguage("en");
  // The result of AddZone was not looked at above, and Greet needs a zone.
  if (QueltZone::Present().empty()) return;
  Greet(mila);
  Picture::Save(mila, "zones-greeting");
  // Thirty units away the visitor is out of the zone, and four seconds let the greeting go before
  // the barrier's words come up.
  PlayerMovement::Instance()->changeMyPosition(QueltZone::Present()[0]->node().position() + Vector3{0, 0, 30});
  mila.Run(4);
  if (Picture::InFrench())
    QueltZoneHud::Blocked("Escalier", "Fermé. Là-haut, quelqu’un fredonne.");
  else
    QueltZoneHud::Blocked("Stairs", "Locked. Somebody is humming up there.");
  Picture::Save(mila, "zones-barred");
}

PICTURE("zones-phone") {
  Visitor mila;
  Picture::OnDevice(true);
  if (!mila.EnterStudio()) return;
  mila.Appear();
  Picture::Edit(mila);
  if (!AddZone(mila)) return;
  Greet(mila);
  Picture::Save(mila, "zones-greeting-phone");
}

// Jonas finds the store locked; with the key from the snack bar it opens.
PICTURE("key") {
  Visitor jonas("jonas");
  Picture::SetSize({1280, 720});
  jonas.Row(jonas.FindScene("The film of the month")).startOnlineDirectly();
  // Looks anew at each call, because items appear while the scene loads. Null as long as no item
  // called "Key" has its definition, which is why the wait below asks for it too.
  const auto key = []() -> QueltItem* {
    for (QueltItem* item : QueltItem::Present())
      if (IsCalled(item->element().myName, "Key") && item->Def()) return item;
    return nullptr;
  };
  if (!jonas.Arrive() || !jonas.Appear() || !jonas.Until([&] { return key() && !QueltGate::Present().empty(); }))
    return;
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition({5, -0.36f, 10});
  // Position, body and camera are all set straight, so that holding W leads the same way at every
  // run.
  player.node().SetRotation({});
  CameraOrbit::Current()->xDeg = 0;
  jonas.Run(0.5);
  jonas.stage.Hold(Key::W);
  jonas.Run(2);
  // The key is let go before the picture; he has walked for two seconds and stands where the gate
  // stopped him.
  jonas.stage.Hold(Key::W, false);
  Picture::Save(jonas, "zones-locked");
  QueltItemRoom::Take(*key(), false);
  jonas.Until([] { return !QueltBag::All().empty(); }, 10);
  Picture::Save(jonas, "zones-unlocked");
}

// A door half open, and small and tall people on one bench, from the side.
PICTURE("seats") {
  Stage stage{StartQuelt};
  Picture::SetSize({1280, 720});
  Node& eye = stage.Add("Eye");
  eye.Add<Camera>().background = {0.8f, 0.85f, 0.9f, 1};
  eye.SetPosition({3.6f, 1.2f, 1.6f});
  eye.SetRotation(Quaternion::Looking(Vector3{-0.5f, 0.7f, 0} - eye.position()));
  const auto box = [](Node& node, Vector3 middle, Vector3 size, Color colour) {
    node.SetLocalPose(middle, {}, size);
    node.Add<MeshRenderer>([&](MeshRenderer& shown) {
      shown.SetMesh(Mesh::Box());
      shown.SetMaterial(Make<Material>(Shader::Unlit()));
      shown.material()->SetColor(colour);
    });
  };
  // The box is given by its middle: at -0.05 with a height of 0.1 its top lies at 0, where people
  // stand. The door's leaf reaches from 0 to 2.1 in the same way.
  box(stage.Add("Floor"), {0, -0.05f, 0}, {9, 0.1f, 9}, {0.75f, 0.72f, 0.66f, 1});
  box(stage.Add("Bench"), {0, 0.42f, 0}, {3, 0.06f, 0.45f}, {0.6f, 0.42f, 0.27f, 1});
  stage.Add("Sitters").Add<Sitters>();
  Node& door = stage.Add("Door");
  door.SetPosition({-2.2f, 0, -0.6f});
  box(door.AddChild("Leaf"), {0, 1.05f, 0}, {1, 2.1f, 0.06f}, {0.25f, 0.44f, 0.35f, 1});
  RuntimeMadeObject& element = door.Add<RuntimeMadeObject>();
  // The same id is used to open the gate below, so both have to change together.
  element.objectApiID = "12";
  QueltRecords::Adopt(element, R"({"gate":{"opens":{"by":"swingIn"}}})");
  stage.Run(0.2);
  GateState::Open("12");
  // Short on purpose: the door is still swinging when the picture is taken.
  stage.Run(0.45);
  Picture::Shoot("seats-sizes.png");
}
