// Glassware in a room: what is poured, by whom, and what everybody has afterwards.
#include "app/activity/conditions/TaskMemory.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/players/Who.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCloseUp.h"
#include "app/lab/chemistry/LabSubstances.h"
#include "app/lab/core/LabEvents.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/core/LabState.h"
#include "app/lab/core/LabWear.h"
#include "app/lab/glass/GlassDeeds.h"
#include "app/lab/glass/LabLiquid.h"
#include "app/lab/glass/LabPour.h"
#include "app/lab/glass/LabStopper.h"
#include "app/lab/glass/LabTiltPour.h"
#include "app/making/catalogue/PrefabPhotonSpawnManager.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Label.h"
#include "tests/app/lab/LabDevicesTest.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Interactables;
using Net = Quelt::Creator::QueltCreatorNet;

namespace {

TEST(LabVessel, TheSurfaceIsWhereTheVolumeSays) {
  const struct {
    const char *kind, *capacity;
    double ml;
    float height;
  } cases[]{{"tube", "10", 0, 0.001f},      {"tube", "10", 0.7183, 0.008f}, {"tube", "10", 1, 0.00983f},
            {"tube", "10", 14.88, 0.1f},    {"tube", "20", 29.42, 0.15f},   {"beaker", "250", 335.58, 0.095f},
            {"beaker", "50", 72.05, 0.06f}, {"bottle", "", 36.74, 0.058f},  {"tube", "50", 60.31, 0.15f}};
  // A tube is narrower at its bottom: the first 0.7183 mL rise 7 mm from the floor at 0.001, and
  // above that each millimetre takes about 0.154 mL. The rim lies beyond the named capacity, so a
  // tube of 10 holds 14.88.
  for (const auto& [kind, capacity, ml, height] : cases) {
    const LabVessel& vessel = LabVessel::For(kind, capacity);
    EXPECT_NEAR(vessel.HeightFor(ml), height, 2e-5f) << kind << capacity;
    // Only rows that name the rim itself are also tested the other way round, from the full height
    // back to the volume.
    if (height == vessel.top) EXPECT_NEAR(vessel.MaxMl(), ml, 0.01) << kind << capacity;
  }
}

struct GlassTest : LabDevicesTest {
  // Hides the Put of LabDevicesTest: here a kind and a place are given. Placing takes a while, so
  // the result is read only once it is done.
  Node& Put(const char* kind, Vector3 place) {
    auto made = PrefabPhotonSpawnManager::Place(LabKinds::Get(kind)->prefab, kind, {place, {}, One});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    CatchUp();
    return made.Result()->node();
  }
  // The glasses differ only in x, so x alone decides which are neighbours. Without an amount a
  // glass keeps what it comes with, which for a bottle isn't nothing.
  LabContainer& Glass(const char* kind, float x, const char* substance = "", double ml = 0) {
    auto& glass = *Put(kind, {x, 1, 2}).Get<LabContainer>();
    if (ml > 0) glass.Fill(substance, ml);
    return glass;
  }
  // Sends a wish as a guest's program would, past every check on the guest's own side, so that the
  // receiver has to judge it. The order of the glasses counts: for pouring, the first gives and
  // the second takes.
  void AskAs(Guest& guest, int number, const char* name, std::vector<LabContainer*> glasses, const Json& with) {
    Json things = Json::array();
    for (const LabContainer* glass : glasses) things.push_back(glass->Lab().Id());
    const Json wish{{"number", number}, {"name", name}, {"things", things}, {"with", with}};
    guest.client->Raise(70, RoomList{"lab.do", WriteJson(wish)}, RoomClient::To::Master);
  }
  bool Answered(const Guest& guest, int number) {
    return Until([&] {
      const std::string answer(Net::RoomInfo("ld." + std::to_string(guest.actor())));
      // The comma belongs to the comparison: without it, the answer to wish 12 would pass for the
      // one to wish 1.
      return answer.starts_with("{\"number\":" + std::to_string(number) + ",");
    });
  }
};

TEST_F(GlassTest, PouringReactsOverflowsAndIsToldOnce) {
  Open();
  LabContainer& acid = Glass("beaker", 0, "vinegar", 100);
  LabContainer& soda = Glass("tube", 0.3f, "na2co3", 20);
  std::vector<std::string> told;
  // A reaction is noted as "here" only if it happened in the tube, with more than 1.9 units, and
  // through this player. Anything else leaves a question mark and fails the comparison below.
  LabContainer::Reacted->Listen([&](LabContainer& in, const std::string& reaction, double units, auto by) {
    told.push_back(reaction + (&in == &soda && units > 1.9 && by == Net::Me() ? " here" : " ?"));
  });
  LabContainer::Overflowed->Listen([&](LabContainer&, auto) { told.push_back("over"); });
  LabContainer::Poured->Listen([&](LabContainer&, LabContainer&, double ml, auto) {
    told.push_back("poured " + std::to_string(static_cast<int>(ml)));
  });
  // The return value is what left the beaker, not what stayed in the tube: 20 and 40 make 60, the
  // tube holds 29.42, and the rest runs over. The reactions are told first, then the overflow, and
  // the pouring last.
  EXPECT_EQ(acid.PourInto(soda, 40), 40);
  EXPECT_EQ(told, (std::vector<std::string>{"hydrogen_carbonate here", "carbonate_acid here", "over", "poured 40"}));
  EXPECT_NEAR(acid.Volume(), 60, 1e-3);
  EXPECT_NEAR(soda.Volume(), 29.42, 0.01) << "up to the rim";
  EXPECT_TRUE(soda.Mix().foam);
  EXPECT_EQ(acid.PourInto(acid, 5), 0);
  // The room's record must give exactly the volume that this device has, since the others read it
  // from there.
  EXPECT_EQ(LabMix::FromJson(LabNet::Read(soda.Lab().Id())["s.mix"]).Volume(), soda.Volume());

  soda.Empty();
  EXPECT_TRUE(soda.Mix().Empty());
  acid.SetTemperature(500);
  EXPECT_EQ(acid.Temperature(), 100) << "no water gets hotter";
}

TEST_F(GlassTest, TwentyDropsAtOnceAreTwenty) {
  Open();
  LabContainer& beaker = Glass("beaker", 0, "water", 10);
  LabContainer& bottle = Glass("bottle", 0.3f);
  Guest& lena = Come("lena");
  Guest& ben = Come("ben");
  // Both guests use the same numbers, and their wishes alternate. If one were dropped or worked
  // out from an old volume, the sum would fall short: 20 drops of 0.05 mL turn 10 into 11.
  for (int i = 1; i <= 10; ++i) {
    AskAs(lena, i, "glass.pour", {&bottle, &beaker}, {{"drops", 1}});
    AskAs(ben, i, "glass.pour", {&bottle, &beaker}, {{"drops", 1}});
  }
  EXPECT_TRUE(Until([&] { return std::abs(beaker.Volume() - 11) < 1e-6; })) << beaker.Volume();
  EXPECT_NEAR(bottle.Volume(), 24, 1e-6) << "it never runs dry";
}

TEST_F(GlassTest, LearnersOnlyDoWhatTheyMay) {
  Open();
  LabContainer& beaker = Glass("beaker", 0);
  LabContainer& acid = Glass("tube", 0.3f, "hcl", 10);
  LabContainer& bottle = Glass("bottle", 0.6f);
  LabContainer& closed = Glass("beaker", 0.9f, "water", 10);
  beaker.Lab().SetSetup("allowed", {"hcl"});
  // The beaker allows nothing but hcl, yet the test can fill in water: the list binds those who
  // ask, not a direct call of Fill.
  beaker.Fill("water", 10);
  closed.Lab().SetSetup("allowed", {"water"});
  closed.Lab().SetSetup("receive", false);
  // Taken from the closed beaker with its list of water, but able to receive again. Water poured
  // into it can thus be refused for one reason only, which is who may use it.
  LabBlock hostsOnly = closed.Lab().Block();
  hostsOnly.values.erase("receive");
  hostsOnly.use = Who::Host;
  LabContainer& hosts = Glass("beaker", 1.2f);
  hosts.Lab().Save(hostsOnly);
  CatchUp();
  // A changed set-up fills a glass anew, so the water goes in only after the settings have been
  // passed on.
  closed.Fill("water", 10);
  closed.Lab().Allow("allowed", true);
  Guest& lena = Come("lena");
  const struct {
    const char* name;
    std::vector<LabContainer*> glasses;
    Json with;
  } refused[]{{"glass.fill", {&beaker}, {{"substance", "hcl"}, {"ml", 50}}},
              {"glass.heat", {&beaker}, {{"to", 90}}},
              {"glass.add", {&beaker}, {{"substance", "hcl"}, {"ml", 1}}},
              {"glass.pour", {&acid, &beaker}, {{"ml", 5}}},  // without goggles
              {"glass.pour", {&beaker, &beaker}, {{"ml", 5}}},
              {"glass.pour", {&beaker}, {{"ml", 5}}},
              {"glass.pour", {&beaker, &acid}, {{"ml", -5}}},
              {"glass.spill", {&acid}, {{"ml", 5}}},
              {"glass.add", {&closed}, {{"substance", "water"}, {"ml", 1}}},    // it takes nothing in
              {"glass.pour", {&bottle, &beaker}, {{"drops", -1}, {"ml", 5}}},   // it only drops
              {"glass.pour", {&beaker, &hosts}, {{"ml", 5}}},                   // it is the host's
              {"glass.pour", {&beaker, &hosts}, {{"ml", 5}, {"hose", true}}}};  // also at the end of a hose
  int number = 0;
  for (const auto& [name, glasses, with] : refused) {
    AskAs(lena, ++number, name, glasses, with);
    // The answer must be awaited first. A wish that nobody has handled yet would leave the volumes
    // unchanged too, and the checks below would pass without proving anything.
    ASSERT_TRUE(Answered(lena, number)) << name;
    EXPECT_NEAR(beaker.Volume(), 10, 1e-6) << name << WriteJson(with);
    EXPECT_NEAR(acid.Volume(), 10, 1e-6) << name;
    EXPECT_EQ(beaker.Temperature(), 20);
    EXPECT_NEAR(closed.Volume(), 10, 1e-6);
  }
  EXPECT_TRUE(std::ranges::any_of(lena.heard, [](const RoomEvent& event) {
    const RoomList* list = event.content.As<RoomList>();
    return event.code == 71 && list && !list->empty() && (*list)[0].Or<std::string>("") == "hub.refused";
  })) << "she is told";
  lena.client->SetProperties(lena.client->me(), {{"lw", "g"}});
  // Her goggles are a property of the player and have to arrive before the wish, or it would be
  // judged by the old state.
  ASSERT_TRUE(Until([&] { return Net::Info(Net::Find(lena.actor()), "lw") == "g"; }));
  // The same wish as in the table above, where it was refused. Now 5 of the 10 mL go over, and the
  // beaker has 15.
  AskAs(lena, ++number, "glass.pour", {&acid, &beaker}, {{"ml", 5}});
  EXPECT_TRUE(Until([&] { return acid.Volume() < 5.001; }));
  EXPECT_NEAR(beaker.Volume(), 15, 1e-6);

  // Whoever makes the space with its owner fills and resets all of it.
  PlainWorld::LetWrite(backend.service, 42, "lena");
  ASSERT_TRUE(Until([&] { return Quelt::Creator::QueltPlayers::MayEdit(Net::Find(lena.actor())); }));
  // Adding was refused to her before as well. With the right to edit it goes through and makes 16
  // mL, and resetting takes the beaker back to its empty start.
  AskAs(lena, ++number, "glass.add", {&beaker}, {{"substance", "hcl"}, {"ml", 1}});
  EXPECT_TRUE(Until([&] { return beaker.Volume() > 15.999; }));
  AskAs(lena, ++number, "lab.reset", {&beaker}, {});
  EXPECT_TRUE(Until([&] { return beaker.Volume() < 0.001; }));
}

TEST_F(GlassTest, GasGoesThroughTheHose) {
  Open();
  LabContainer& soda = Glass("tube", 0, "na2co3", 10);
  LabContainer& acid = Glass("tube", 1, "vinegar", 10);
  // Close enough to the tube for the hose to reach, while the vinegar stands a metre away and
  // can't be mistaken for the receiver.
  LabContainer& lime = Glass("beaker", 0.066f, "limewater", 50);
  std::string clouded;
  LabEvents::GasReaction->Listen([&](LabObject& lab, const std::string& reaction) { clouded = lab.kind + reaction; });
  Node& stopper = Put("stopper", {});
  stopper.SetPosition(soda.Mouth());
  ASSERT_EQ(LabStopper::ReceiverOf(soda), &lime);
  acid.PourInto(soda, 3);
  EXPECT_EQ(clouded, "beakerlimewater_milky");
  EXPECT_FALSE(lime.Mix().solids.empty());

  // However somebody has put it there, its hose turns to the glass beside.
  stopper.SetRotation(Quaternion::Around(Up, 160));
  // Right after the turn the hose points past the beaker. It finds its way back only as time
  // passes, so this has to be asked before Until.
  EXPECT_FALSE(LabStopper::ReceiverOf(soda));
  EXPECT_TRUE(Until([&] { return LabStopper::ReceiverOf(soda) == &lime; }));

  stopper.SetPosition(soda.Mouth() + Up * 0.1f);
  // Cleared, because the word from the first time would otherwise still stand there and hide that
  // nothing new has come.
  clouded.clear();
  acid.PourInto(soda, 3);
  EXPECT_EQ(clouded, "") << "the tube is open";

  // The same with gas that comes off in the heat.
  stopper.SetPosition(soda.Mouth());
  LabSubstances::Carry(
      {{"reactions", {{{"id", "decay"}, {"uses", {{"na2co3", 1}}}, {"gas", "co2"}, {"minTemp", 60}}}}});
  // Both are filled afresh: the vinegar has reacted with the soda, and the limewater is already
  // cloudy and couldn't cloud anew.
  soda.Fill("na2co3", 10);
  lime.Fill("limewater", 50);
  // The limit ends the test even if the reaction never sets in.
  for (int i = 0; i < 500 && soda.Contains("na2co3"); ++i) soda.Heat(200, 0.5f, 0.25f);
  EXPECT_EQ(clouded, "beakerlimewater_milky");
}

TEST_F(GlassTest, TheLogAlsoHasWhatTheHeatSetsOff) {
  Open();
  LabContainer& soda = Glass("tube", 0, "na2co3", 10);
  LabSubstances::Carry(
      {{"reactions", {{{"id", "decay"}, {"uses", {{"na2co3", 1}}}, {"gas", "co2"}, {"minTemp", 60}}}}});
  std::vector<std::string> noted;
  // Events of other kinds come through here too, so only reactions are noted.
  Quelt::Creator::QueltSessions::DescribeEvent->Listen(Action<Json&>([&](Json& event) {
    if (TextOf(event, "type") == "reaction") noted.push_back(TextOf(PartOf(event, "data"), "reaction"));
  }));
  for (int i = 0; i < 500 && soda.Contains("na2co3"); ++i) soda.Heat(200, 0.5f, 0.25f);
  ASSERT_FALSE(noted.empty());
  EXPECT_EQ(noted[0], "decay");
}

// What had just clouded when the lab was kept clouds again: its times don't pass meanwhile.
TEST_F(GlassTest, AKeptGlassGoesOnFromWhereItWas) {
  Open();
  LabContainer& copper = Glass("beaker", 0, "cuso4", 20);
  copper.Add("naoh", 20, LabContainer::As::Script);
  ASSERT_GT(LabChem::Cloud(copper.Mix(), LabNet::Clock()).amount, 0.5);
  bool saved = false, restored = false;
  LabState::SaveSnapshot("cloud", [&](bool done) { saved = done; });
  ASSERT_TRUE(Until([&] { return saved; }));
  // Long enough for the cloud to settle. It has to be gone before the snapshot is restored, or its
  // return would prove nothing.
  stage.Run(20);
  CatchUp();
  ASSERT_TRUE(Until([&] { return LabChem::Cloud(copper.Mix(), LabNet::Clock()).amount == 0; }));
  LabState::RestoreSnapshot("cloud", [&](bool done) { restored = done; });
  ASSERT_TRUE(Until([&] { return restored; }));
  // If the snapshot kept plain clock times, more than 20 seconds would have passed for the cloud,
  // and it would be 0 again. It must go on from the moment of saving.
  EXPECT_GT(LabChem::Cloud(copper.Mix(), LabNet::Clock()).amount, 0.1);
}

TEST_F(GlassTest, HeatIsToldInStepsThatAddUp) {
  Open();
  LabContainer& water = Glass("beaker", 0, "water", 250);
  // What the room has been told of the temperature, as against what this device has reckoned.
  // Small changes are held back, so the two may differ.
  const auto told = [&] { return NumberOf(water.Lab().State("mix"), "t"); };
  for (int i = 0; i < 4000 && water.Temperature() < 99.5f; ++i) {
    water.Heat(200, 0.18f, 0.25f);
    // Checked in every turn: what is held back may not pile up, however slowly the water warms.
    ASSERT_NEAR(told(), water.Temperature(), 0.16f);
  }
  EXPECT_GT(told(), 99);
  // Who drops something into it doesn't cool it down to what was told last.
  LabContainer& bottle = Glass("bottle", 0.3f);
  const float before = water.Temperature();
  bottle.DropInto(water, 1);
  EXPECT_NEAR(water.Temperature(), before, 0.05f);

  bool boils = false;
  // Only the last call counts, so the water must still boil after a hundred turns and not just for
  // a moment.
  for (int i = 0; i < 100; ++i) boils = water.Heat(200, 0.18f, 0.25f);
  EXPECT_TRUE(boils);
  EXPECT_EQ(water.Temperature(), 100);
  EXPECT_GT(water.Mix().fizzUntil, LabNet::Clock());
  EXPECT_LT(water.Volume(), 250);
  // Cooling is the same call with a lower goal. Near 20 the changes become tiny, and the room must
  // still learn of the last ones.
  for (int i = 0; i < 8000; ++i) water.Heat(20, 0.1f, 0.25f);
  EXPECT_NEAR(told(), 20, 0.2f) << "it cools down for everybody";
}

TEST_F(GlassTest, ANewSetUpFillsAUsedGlassAgain) {
  Open();
  LabContainer& beaker = Glass("beaker", 0, "hcl", 10);
  beaker.Lab().SetSetup("start", "water");
  CatchUp();
  // The acid is gone and not thinned: a new start empties the glass before it fills it, hence the
  // pH of 7.
  EXPECT_NEAR(beaker.Volume(), 100, 1e-6);
  EXPECT_EQ(beaker.Ph(), 7);
  beaker.Lab().SetSetup("capacity", "50");
  CatchUp();
  // The start amount is cut to the named capacity of 50, although such a beaker holds about 72 mL
  // up to its rim.
  EXPECT_NEAR(beaker.Volume(), 50, 1e-6) << "as much as fits";
}

// Its maker's own substance follows a moment after the glass.
TEST_F(GlassTest, AGlassIsFilledOnceItsSubstanceIsKnown) {
  Open();
  LabContainer& beaker = Glass("beaker", 0);
  beaker.Lab().SetSetup("start", "own-juice");
  CatchUp();
  // An unknown substance leaves the glass empty, and nothing else is put in its place.
  EXPECT_EQ(beaker.Volume(), 0);
  LabSubstances::Carry({{"subs", {{{"id", "own-juice"}, {"name", {{"en", "Juice"}}}}}}});
  // There is no CatchUp in between: making the substance known fills the waiting glass within the
  // same call.
  EXPECT_NEAR(beaker.Volume(), 100, 1e-6);
}

TEST_F(GlassTest, WhoMayNotUseTheOtherGlassIsTold) {
  Open();
  LabContainer &from = Glass("beaker", 0, "water", 100), &theirs = Glass("beaker", 0.3f);
  LabBlock block = theirs.Lab().Block();
  block.use = std::string(Who::Role) + "nurse";
  theirs.Lab().Save(block);
  CatchUp();
  LabPour::Begin(from.Lab(), false);
  // True means that the click has been dealt with, even though the glass was refused. With false,
  // the click would go on and open a card.
  EXPECT_TRUE(LabPour::Pick(theirs.Lab()));
  EXPECT_TRUE(LabPour::Picking()) << "another one can still be chosen";
  EXPECT_FALSE(LabCard::Showing());
}

TEST_F(GlassTest, WhatIsInABottleWithoutItsNameStaysASecretInTheNextGlass) {
  Open();
  LabContainer &bottle = Glass("bottle", 0), &beaker = Glass("beaker", 0.3f, "water", 50),
               &next = Glass("beaker", 0.6f), &last = Glass("beaker", 0.9f);
  LabBlock block = bottle.Lab().Block();
  block.labelMode = LabBlock::Custom;
  block.label = "A";
  block.values["substance"] = "indicator";
  // Looked up at each call, since the label may be built anew when the block is saved.
  const auto onPaper = [&] { return bottle.node().Child("Label")->Below<Label>()->text(); };
  CatchUp();
  EXPECT_EQ(onPaper(), "") << "nobody has chosen any words";
  bottle.Lab().Save(block);
  CatchUp();
  EXPECT_EQ(onPaper(), "A");
  // A label of somebody's own words hides the contents. From here the secret goes on with the
  // liquid: to the beaker, from there to the next glass, and on to the last.
  EXPECT_EQ(bottle.ContentsWords(), "");
  EXPECT_NE(beaker.ContentsWords(), "");
  bottle.DropInto(beaker, 5);
  CatchUp();
  EXPECT_TRUE(beaker.Contains("indicator"));
  EXPECT_EQ(beaker.ContentsWords(), "");
  beaker.PourInto(next, 10);
  CatchUp();
  EXPECT_EQ(next.ContentsWords(), "");
  // More is asked for than the 10 mL that are there, so the glass gives all it has. The secret
  // must also go along when nothing stays behind.
  next.PourInto(last, 50);
  CatchUp();
  EXPECT_TRUE(last.Contains("indicator"));
  EXPECT_EQ(last.ContentsWords(), "") << "also to the last drop";
  // Emptying ends the secret, and water filled in afterwards is named again.
  next.Empty();
  next.Fill("water", 10);
  CatchUp();
  EXPECT_NE(next.ContentsWords(), "");
}

TEST_F(GlassTest, ABottleIsAndGivesWhatItHolds) {
  Open();
  LabContainer &bottle = Glass("bottle", 0), &acid = Glass("beaker", 0.3f, "hcl", 50),
               &water = Glass("beaker", 0.6f, "water", 10);
  // Without this the bottle would take in nothing, and the goggles are needed for pouring acid.
  bottle.Lab().SetSetup("receive", true);
  LabWear::Set(LabWear::Goggles, true);
  CatchUp();
  const auto name = [&] { return bottle.Lab().Shown(); };
  EXPECT_EQ(name(), LabSubstances::Get("water")->Name());
  acid.PourInto(bottle, 6);
  EXPECT_EQ(name(), bottle.Lab().RealName()) << "a mix";
  bottle.DropInto(water, 20);
  EXPECT_LT(water.Ph(), 3);
  // The bottle came with 24 mL and has taken in 6. The 20 drops given since then don't count.
  EXPECT_NEAR(bottle.Volume(), 30, 1e-6) << "it never runs dry";
  bottle.Fill("naoh", 10);
  EXPECT_EQ(name(), LabSubstances::Get("naoh")->Name());
}

TEST_F(GlassTest, ATiltedGlassPours) {
  Open();
  LabContainer& beaker = Glass("beaker", 0, "water", 250);
  const auto tilt = [&](float degrees) { beaker.node().SetRotation(Quaternion::Around(Forward, degrees)); };
  EXPECT_FLOAT_EQ(LabTiltPour::Threshold(beaker), 25);
  // A full beaker begins to pour at 25 degrees, so one degree less must give nothing at all.
  tilt(24);
  EXPECT_EQ(LabTiltPour::Rate(beaker), 0);
  beaker.Fill("water", 125);
  tilt(70);
  EXPECT_NEAR(LabTiltPour::Rate(beaker), 7.9f, 0.1f);
  EXPECT_LT(LabTiltPour::Lip(beaker).y, beaker.Mouth().y) << "where it hangs lowest";
  LabContainer& below = Glass("beaker", 0.1f);
  below.node().SetPosition(LabTiltPour::Lip(beaker) - Up * 0.3f);
  // The glass below hangs 0.3 under the lip, within the reach of 0.4. The pouring glass is named
  // so that it can't be found itself.
  EXPECT_EQ(LabContainer::Below(LabTiltPour::Lip(beaker), &beaker, 0.4f), &below);

  // The surface swings, and comes to rest.
  stage.Run(5);
  // Exactly 0 and not nearly: a surface at rest must come to a full stop.
  EXPECT_EQ(below.node().Get<LabLiquid>()->tilt().Length(), 0);
  // A push of two centimetres is enough to set the liquid swinging.
  below.node().SetPosition(below.node().position() + Right * 0.02f);
  stage.Run(0.05);
  EXPECT_GT(below.node().Get<LabLiquid>()->tilt().Length(), 0);
}

TEST_F(GlassTest, PouringEndsWithEscape) {
  Open();
  LabContainer& from = Glass("beaker", 0, "water", 100);
  LabContainer& into = Glass("beaker", 0.3f);
  LabPour::Begin(from.Lab(), false);
  EXPECT_TRUE(LabPour::Picking());
  // Choosing the source itself gives up the pouring and leaves the click to others. Pouring must
  // then be begun anew before Escape can be tested.
  EXPECT_FALSE(LabPour::Pick(from.Lab())) << "that opens its card";
  EXPECT_FALSE(LabPour::Picking());
  LabPour::Begin(from.Lab(), false);
  stage.Press(Key::Escape);
  stage.Run(0.1);
  EXPECT_FALSE(LabPour::Picking());
  // After Escape no choice is pending, so even a glass that would have been right is left alone.
  EXPECT_FALSE(LabPour::Pick(into.Lab()));
}

TEST_F(GlassTest, ItFlowsWhileTheButtonIsHeld) {
  Open();
  LabContainer& from = Glass("beaker", 0, "water", 100);
  LabContainer& into = Glass("beaker", 0.3f);
  LabPour::Begin(from.Lab(), false);
  ASSERT_TRUE(LabPour::Pick(into.Lab()));
  stage.Run(1);
  stage.Hover("Pour/Taps/lab.pour.hold");
  stage.HoldMouse(true);
  stage.Run(1);
  // Read while the button is still down. The wide margin below allows for the moments in which the
  // pouring starts.
  const double held = into.Volume();
  stage.HoldMouse(false);
  stage.Run(0.5);
  EXPECT_NEAR(held, 20, 6) << "a beaker of 250 mL pours 21 a second";
  // Whatever has left one glass must be in the other, also for the last bit after letting go.
  EXPECT_NEAR(into.Volume() + from.Volume(), 100, 1e-3);
  for (const LabContainer* one : {&from, &into})
    EXPECT_TRUE(Quelt::Creator::TaskMemory::Has("use", one->Lab().Id())) << "a task may ask for either";
  // Taken half a second after letting go, once the stream has ended. From then on the volume may
  // not move at all.
  const double after = into.Volume();
  stage.Run(1);
  EXPECT_EQ(into.Volume(), after);

  // What is allowed is offered in a list.
  into.Lab().SetSetup("allowed", {"lemon", "nothing known"});
  CatchUp();
  LabPour::AskWhat(into.Lab());
  stage.Run(0.5);
  EXPECT_FALSE(stage.Has("nothing known"));
  into.Lab().Allow("allowed", true);
  stage.Click("lemon");
  stage.Run(0.5);
  // One click on an entry adds 1 mL.
  EXPECT_NEAR(into.AmountOf("lemon"), 1, 1e-3);
  EXPECT_FALSE(stage.Has("QueltLabAdd")) << "the list closes";
}

TEST_F(GlassTest, TheGlassIntoWhichOnePoursMayGo) {
  Open();
  // Repeated with new glasses, so that a panel or card left behind by one round would disturb the
  // next.
  for (int i = 0; i < 4; ++i) {
    LabContainer &from = Glass("beaker", 0, "water", 200), &into = Glass("beaker", 0.4f);
    LabCard::Open(from.Lab());
    LabPour::Show(from, into, false);
    stage.Run(0.5);
    ASSERT_TRUE(stage.Has("Pour/Taps"));
    // The glass disappears while its panel is open. The panel has to notice and close, but the
    // card of the source stays, as that glass is still there.
    DestroyNow(into.node());
    stage.Run(1);
    EXPECT_EQ(LabCard::Showing(), &from.Lab());
    EXPECT_FALSE(stage.Has("Pour/Taps")) << "there is nothing to pour into";
  }
}

// In the laboratory of the first run. The camera is close to the bottle, so the tube is out of sight.
TEST(LabPourView, OneSeesTheGlassIntoWhichItGoes) {
  Visitor mila;
  mila.Row(mila.FindScene("Light and reactions")).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  LabObject *bottle = nullptr, *tube = nullptr;
  for (LabObject* lab : LabObject::Present()) {
    if (lab->kind == "bottle") bottle = lab;
    if (lab->kind == "tube") tube = lab;
  }
  // Both are used below without another check, so the test ends here if the scene lacks one.
  ASSERT_TRUE(bottle && tube);
  const Vector3 place = tube->node().position();
  PlayerMovement::Stand({place.x, 0.05f, place.z + 0.9f}, 180);
  LabWear::Set(LabWear::Goggles, true);
  mila.Run(0.5);
  LabCard::Open(*bottle);
  // Opening the card brings the close-up with it, and the steps below rely on this.
  ASSERT_TRUE(LabCloseUp::Active());
  LabPour::Begin(*bottle, true);
  EXPECT_FALSE(LabCard::Showing()) << "the other glass may be behind it";
  // While the other glass is being chosen the card is gone but the close-up stays. Cancel has to
  // end it as well, since no card is left that could do so.
  EXPECT_TRUE(LabCloseUp::Active());
  LabPour::Cancel();
  EXPECT_FALSE(LabCloseUp::Active());
  LabCard::Open(*bottle);
  LabPour::Begin(*bottle, true);
  ASSERT_TRUE(LabPour::Pick(*tube));
  EXPECT_EQ(LabCard::Showing(), bottle);
  // The card still belongs to the bottle, but the close-up has moved to within 0.2 of the tube,
  // where the drops will fall.
  EXPECT_LT(Distance(Scenes::Find("QueltLabCloseUp")->position(), place), 0.2f);
}

}  // namespace
