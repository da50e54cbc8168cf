/*
 * Photographs the laboratory's cards and what surrounds them: a laser, a bottle, dangers, a
 * titration, stations and the catalogue. Put places a thing through the shared spawner and waits
 * until it is there; the blocks then set it up, open its card and call SaveLabCard, which waits
 * before shooting. Things are placed from the bench upwards, with the bench on the floor and the
 * rest at 0.9 on its top. Setups are written before the card is opened.
 */
#include "app/lab/card/LabCard.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/glass/LabPour.h"
#include "app/lab/kits/LabMenu.h"
#include "app/lab/stations/LabStation.h"
#include "app/lab/studio/StationCopies.h"
#include "app/lab/studio/SubstanceEditor.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/library/QueltModelBrowser.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/pictures/Pictures.h"
#include "tests/pictures/Stand.h"
#include "tests/support/app/Wearer.h"

using namespace Quelt::Interactables;
using Net = Quelt::Creator::QueltCreatorNet;

namespace {

// Places a thing of this kind at a point in the world, turned about the vertical axis, and waits
// for it. The kind must be one that LabKinds knows, because its prefab and name are read at once.
// Null comes back if nothing was made or if it has no LabObject, so callers test it before use.
LabObject* Put(Visitor& who, const char* kind, Vector3 at, float turn = 0) {
  auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get(kind)->prefab,
                                              Quelt::UI::QueltLoc::Get(LabKinds::Get(kind)->NameKey()),
                                              {at, Quaternion::Around(Up, turn), One});
  who.Until([&] { return made.Done(); });
  return made.Result() ? made.Result()->node().Get<LabObject>() : nullptr;
}

// The condition is never met, so Until simply passes the given time. The name "drops" becomes
// lab-card-drops.png.
void SaveLabCard(Visitor& who, const std::string& name, double seconds = 1.5) {
  who.Until([] { return false; }, seconds);
  Picture::Shoot("lab-card-" + name + ".png");
}

}  // namespace

// What a learner reads and sets on a laser, on each device.
PICTURE("lab-card") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    if (!mila.EnterStudio() || !mila.Appear()) return;
    Stand(mila, {0, 0, -1}, 0);
    Put(mila, "bench", {0.1f, 0, 0.6f});
    LabObject* laser = Put(mila, "laser", {0.3f, 0.9f, 0.6f}, 90);
    if (!laser) return;
    laser->SetSetup("mode", "pulse");
    LabCard::Open(*laser);
    SaveLabCard(mila, phone ? "phone" : "desktop");
    // A phone gets the one picture; folding out details and the bottle are for the desktop pass.
    if (phone) continue;
    if (Quelt::UI::QueltPhoneSize::IsPhone()) mila.stage.Click("Head/Fold");  // to see more than one row
    Picture::Press(mila, "Fold_lab.details");
    SaveLabCard(mila, "details");
    if (LabObject* bottle = Put(mila, "bottle", {0, 0.9f, 0.6f})) LabCard::Open(*bottle);
    SaveLabCard(mila, "bottle");
  }
}

// A liquid with all dangers that makers can give it.
PICTURE("lab-dangers") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return;
  Stand(mila, {0, 0, -0.5f}, 0);
  Put(mila, "bench", {0, 0, 0.4f});
  // The substance has to be known before the bottle is set to "worst" below. Its hazards are
  // copied from the editor's own list, so a danger added there turns up in this picture as well.
  LabSubstances::Carry(
      {{"subs",
        {{{"id", "worst"},
          {"name", {{"en", "The worst of all"}}},
          {"hazards", std::vector<std::string>(SubstanceEditor::Hazards.begin(), SubstanceEditor::Hazards.end())}}}}});
  LabObject* bottle = Put(mila, "bottle", {0, 0.9f, 0.35f});
  if (!bottle) return;
  bottle->SetSetup("substance", "worst");
  LabCard::Open(*bottle);
  SaveLabCard(mila, "dangers");
}

// Drop by drop into an acid, with some indicator.
PICTURE("lab-drops") {
  for (bool phone : {false, true}) {
    Visitor mila;
    Picture::OnDevice(phone);
    if (!mila.EnterStudio() || !mila.Appear()) return;
    Stand(mila, {0, 0, -0.5f}, 0);
    Put(mila, "bench", {0, 0, 0.4f});
    LabObject *beaker = Put(mila, "beaker", {0, 0.9f, 0.3f}), *base = Put(mila, "bottle", {0.16f, 0.9f, 0.35f});
    if (!beaker || !base) return;
    LabContainer &acid = *beaker->node().Get<LabContainer>(), &dropper = *base->node().Get<LabContainer>();
    // The beaker starts with 10 of acid and a trace of indicator, while the bottle below becomes
    // the base that drips into it.
    acid.Fill("hcl", 10);
    acid.Add("indicator", 0.25, LabContainer::As::Script);
    base->SetSetup("substance", "naoh");
    LabCard::Open(*base);
    mila.Run(0.5);
    // Shows the pouring from bottle to beaker without waiting for real drops, so the moment of the
    // picture is the same in each pass.
    LabPour::Show(dropper, acid, true);
    SaveLabCard(mila, phone ? "drops-phone" : "drops");
    // Adds the base in one go: 10 against the 10 of acid put in above, for the picture with the
    // changed colour.
    acid.Add("naoh", 10, LabContainer::As::Script);
    SaveLabCard(mila, phone ? "drops-phone-green" : "drops-green");
  }
}

PICTURE("lab-card-headset") {
  Wearer mila;
  Picture::SetSize({1280, 720});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  mila.Rig().TeleportTo({0, 0, -0.6f}, 0);
  mila.Run(1);
  Put(mila, "bench", {0.1f, 0, 0.6f});
  LabObject* laser = Put(mila, "laser", {0.2f, 0.9f, 0.5f}, 90);
  if (!laser) return;
  LabCard::Open(*laser);
  mila.Run(1.5);
  mila.headset.ShowEyes(900, 900);
  // The eye pictures have just been switched on, so a few frames are drawn before the first one is
  // read. Setting them to 0 by 0 afterwards switches them off again.
  for (int i = 0; i < 3; ++i) mila.stage.Frame();
  Picture::SaveStrip("lab-card-headset.png", {Device::Read(*mila.headset.picture(0))}, 1);
  mila.headset.ShowEyes(0, 0);
}

// Four stations in a row, one of them taken; the pages of a station; the catalogue's tab.
PICTURE("lab-stations") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  if (!mila.EnterStudio() || !mila.Appear()) return;
  LabObject* first = Put(mila, "station", {-2.4f, 0.01f, 1});
  if (!first) return;
  // The station and the things on it are made ready before copying, so there is a complete one to
  // copy.
  first->SetSetup("own", "personal");
  if (LabObject* bench = Put(mila, "bench", {-2.4f, 0, 1})) {
    bench->SetSetup("width", 1.1f);
    bench->SetSetup("depth", 0.55f);
  }
  Put(mila, "bottle", {-2.6f, 0.9f, 1});
  Put(mila, "beaker", {-2.3f, 0.9f, 1});
  mila.Run(0.5);
  StationCopies{.count = 3}.Make(*first->node().Get<LabStation>());
  // Three copies and the first make four. Counting them is how the block knows that the copies
  // have been made.
  mila.Until([] {
    std::vector<LabObject*> all;
    LabObject::OfKind("station", all);
    return all.size() == 4;
  });
  // Marks the first station as taken by writing the claim into the room's info under the station's
  // id, with Mila's own user id after "a:". This spares her the steps of claiming it by hand.
  Net::SetRoomInfo(LabNet::ClaimPrefix + first->Id(), "a:" + Net::Find(LabNet::MyActor())->userId);
  mila.Run(0.5);
  Stand(mila, {-0.4f, 0, -0.9f}, 0);
  SaveLabCard(mila, "stations", 3);  // until the notice about the copies has gone

  Picture::Edit(mila);
  auto& session = QueltEditPresenter::Ensure().Session();
  // The tabs opened below belong to whatever is selected, so the station is selected first.
  session.Select(first->node().Get<QueltEditTarget>(), Clock::RealTime());
  for (const char* tab : {"lab", "labAccess", "labStation"}) {
    Quelt::Creator::QueltInspectorTabs::Open(tab);
    SaveLabCard(mila, std::string("tab-") + tab);
  }
  Quelt::UI::QueltModelBrowser::Open("QueltCatalogue");
  mila.Run(1);
  mila.stage.Click("SubMenu/Laboratory");
  SaveLabCard(mila, "catalogue", 6);
  // Goes on from the laboratory page opened above, as its categories are found there.
  mila.stage.Click("LabCategories/lab.cat.kits");
  SaveLabCard(mila, "catalogue-kits", 4);
}
