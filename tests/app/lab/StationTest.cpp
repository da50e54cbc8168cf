// Stations: what stands on them, whose they are, and what they do for all of it.
#include "app/interface/kit/QueltLoc.h"
#include "app/lab/card/LabCard.h"
#include "app/lab/card/LabCardPage.h"
#include "app/lab/core/LabClaims.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/kits/LabMenu.h"
#include "app/lab/kits/OwnKits.h"
#include "app/lab/stations/LabReadings.h"
#include "app/lab/stations/LabStation.h"
#include "app/lab/studio/StationCopies.h"
#include "tests/app/lab/LabBench.h"

using namespace Quelt::Interactables;
using Quelt::UI::QueltLoc;

namespace {

// Places stations with devices on them and checks what belongs to a station and what it then does:
// readings, exchanged bottles, claims, kits and copies. A device gets its station from where it
// stands, and tests that move one let the stage run before they ask again. PutStation and
// PutBottle place things ready for use, and Set changes several setup values of one device.
struct StationTest : LabBenchTest {
  static const std::string& Template() { return LabKinds::Get("station")->prefab; }
  LabStation& PutStation(Vector3 at, Quaternion turn = {}) {
    return *Place(Template(), at, turn).node().Get<LabStation>();
  }
  void Set(LabObject& lab, std::initializer_list<std::pair<const char*, Json>> values) {
    for (const auto& [key, value] : values) lab.SetSetup(key, value);
  }
  LabObject& PutBottle(Vector3 at, const char* substance) {
    LabObject& bottle = Put("bottle", at);
    LabBlock block = bottle.Block();
    // Each bottle gets the same label of its own, "A", so the label does not tell what is inside.
    // The block is a copy, and its changes count only once it is saved.
    block.labelMode = LabBlock::Custom;
    block.label = "A";
    block.values["substance"] = substance;
    bottle.Save(block);
    return bottle;
  }
};

TEST_F(StationTest, WhatStandsOnItBelongsToIt) {
  Open();
  LabStation &first = PutStation({0, 0, 2}), &second = PutStation({1, 0, 2});
  EXPECT_EQ(first.Title(), QueltLoc::Get("lab.station.n", {1}));
  EXPECT_EQ(second.Title(), QueltLoc::Get("lab.station.n", {2}));
  LabObject& laser = Put("laser", {0.5f, 0.9f, 2});  // where the two overlap
  EXPECT_EQ(LabStation::Of(laser), &first);
  // Now the laser is 0.39 from the second station and 0.61 from the first, so it changes over. At
  // 0.5 it was equally far from both and went to the first.
  laser.node().SetPosition({0.61f, 0.9f, 2});
  stage.Run(0.6);
  EXPECT_EQ(LabStation::Of(laser), &second);
  laser.node().SetPosition({1, 1.3f, 2});
  stage.Run(0.6);
  EXPECT_FALSE(LabStation::Of(laser)) << "far above it";

  Set(second.Lab(), {{"read", "never"}});
  laser.node().SetPosition({1, 0.9f, 2});
  stage.Run(0.6);
  EXPECT_FALSE(LabReadings::Shows(laser, LabReadings::Angle));
  // Without a station its rule no longer holds: the laser's link becomes empty and the angle is
  // shown again.
  DestroyNow(second.node());
  EXPECT_FALSE(laser.Station);
  EXPECT_TRUE(LabReadings::Shows(laser, LabReadings::Angle));
}

TEST_F(StationTest, UnnamedBottlesAreExchangedOnceAfterEachReset) {
  Open();
  LabStation& station = PutStation({0, 0, 2});
  std::vector<LabObject*> bottles;
  std::vector<std::string> contents;
  for (int i = 0; i < 6; ++i) {
    contents.push_back("s" + std::to_string(i));
    bottles.push_back(&PutBottle({0.1f * static_cast<float>(i) - 0.2f, 0, 2}, contents.back().c_str()));
  }
  auto now = [&] {
    std::vector<std::string> found;
    for (const LabObject* bottle : bottles) found.push_back(bottle->Text("substance"));
    return found;
  };
  // Nobody has claimed the station and exchanging is not switched on, so use alone must leave the
  // bottles as they are.
  station.Used();
  EXPECT_EQ(now(), contents) << "it is nobody's";
  Set(station.Lab(), {{"own", "personal"}, {"shuffle", true}});
  OnlyPlay();
  ASSERT_TRUE(LabClaims::Claim(station.Lab()));
  station.Used();
  ASSERT_TRUE(Until([&] { return station.Lab().State("shuffled") == true; }));
  const std::vector<std::string> exchanged = now();
  // Any order will do, as long as each of the six substances is still there exactly once.
  EXPECT_TRUE(std::ranges::is_permutation(exchanged, contents));
  station.Used();
  stage.Run(0.5);
  EXPECT_EQ(now(), exchanged);
  // The reset brings back the contents the maker gave and clears the mark "shuffled", without
  // which the next use could not exchange them again.
  station.RequestReset();
  ASSERT_TRUE(Until([&] { return now() == contents; }));
  EXPECT_NE(station.Lab().State("shuffled"), true);
}

// A teacher walks along the tables and looks at what her learners do.
TEST_F(StationTest, WhoLeadsTakesNothingByLooking) {
  Open();
  LabStation& station = PutStation({0, 0, 2});
  Set(station.Lab(), {{"own", "personal"}});
  LabObject& laser = Put("laser", {0, 0.9f, 2});
  Guest& ben = Come("ben");
  const Json takes{{"number", 1}, {"name", "take"}, {"things", {laser.Id()}}, {"with", nullptr}};
  // Ben's request goes to the master of the room as a message from his own client, so he holds the
  // laser before the teacher opens its card.
  ben.client->Raise(70, RoomList{"lab.do", WriteJson(takes)}, RoomClient::To::Master);
  ASSERT_TRUE(Until([&] { return LabNet::Holder(laser) == ben.actor(); }));
  LabCard::Open(laser);
  stage.Run(0.5);
  CatchUp();
  EXPECT_EQ(LabClaims::ClaimOf(station.Lab().Id()), "");
  EXPECT_EQ(LabNet::Holder(laser), ben.actor());
  EXPECT_TRUE(LabCardPage::Of(laser).mayUse) << "she can still help";
  LabCard::CloseCard();
  CatchUp();
  // Closing the card must not release the laser either, since it is held by Ben and not by her.
  EXPECT_EQ(LabNet::Holder(laser), ben.actor());
}

// It faces along the world's x axis: what is there stands before it.
TEST_F(StationTest, AKitSeesThingsFromItsStation) {
  Open();
  LabStation& station = PutStation({1, 0, 2}, Quaternion::Around(Up, 90));
  LabObject& beaker = Put("beaker", {1.3f, 0.9f, 2});
  ASSERT_EQ(LabStation::Of(beaker), &station);
  // Spaces at both ends are cut off while the two between the words stay. A name of nothing but
  // spaces gives way to the name of the kind, as the last check shows.
  const KitDef kit = OwnKits::Of(station, "  Two  words ");
  EXPECT_EQ(kit.name.Get("fr"), "Two  words");
  ASSERT_EQ(kit.items.size(), 2u);
  const KitItem &own = kit.items[0], &other = kit.items[1];
  EXPECT_EQ(own.kind, "station");
  EXPECT_EQ(Vector3(own.x, own.y, own.z), Vector3());
  EXPECT_EQ(own.yaw, 0);
  // The beaker is 0.3 along the world's x from a station turned by 90 degrees, which is 0.3
  // straight ahead as the station sees it. Its own turn of 0 becomes 0 - 90 = -90.
  EXPECT_EQ(Vector3(other.x, other.y, other.z), Vector3(0, 0.9f, 0.3f));
  EXPECT_EQ(other.yaw, -90);
  EXPECT_EQ(OwnKits::Of(station, " ").name.Get("en"), QueltLoc::GetIn("en", "lab.k.station"));
}

TEST_F(StationTest, AKitIsInTheCatalogueOnceItIsKept) {
  Open();
  LabStation& station = PutStation({0, 0, 2});
  auto own = [] {
    std::vector<std::string> names;
    for (const LabMenu::Entry& entry : LabMenu::Entries("kits")) {
      EXPECT_TRUE(entry.isKit);
      if (entry.line == QueltLoc::Get("lab.kit.own")) names.push_back(entry.name);
    }
    return names;
  };
  EXPECT_TRUE(own().empty());
  OwnKits::Save(station, "Ours");
  const std::vector<std::string> kept{"Ours"};
  ASSERT_TRUE(Until([&] { return own() == kept; }));
  OwnKits::Library().Reset();  // as the next run begins
  // The first question after the reset finds nothing yet. No load is called here, so asking for
  // the entries has to start the reading that brings the kit back.
  EXPECT_TRUE(own().empty());
  ASSERT_TRUE(Until([&] { return own() == kept; }));

  const auto physics = LabMenu::Entries("physics"), all = LabMenu::Entries("all");
  EXPECT_EQ(physics[0].prefab, "LabKit/lasermaze");
  EXPECT_EQ(physics[1].prefab, LabKinds::Get("laser")->prefab);
  EXPECT_EQ(std::ranges::count(all, LabKinds::Get("dice")->prefab, &LabMenu::Entry::prefab), 1) << "as a general thing";
}

TEST_F(StationTest, CopiesFillTheNextFreePlaces) {
  Open();
  LabStation& station = PutStation({0, 0, 2});
  Put("beaker", {0.2f, 0, 2});
  const StationCopies copies{.count = 2, .columns = 2, .gap = 0.4f};
  auto all = [&](std::string_view kind) {
    std::vector<LabObject*> found;
    LabObject::OfKind(kind, found);
    return found.size();
  };
  copies.Make(station);
  ASSERT_TRUE(Until([&] { return all("station") == 3 && all("beaker") == 3; }));
  stage.Run(0.5);
  // The second round must find the first copies in place and go on behind them, not on top of
  // them.
  copies.Make(station);
  ASSERT_TRUE(Until([&] { return all("station") == 5 && all("beaker") == 5; }));
  std::set<std::pair<int, int>> places;
  for (const LabObject* lab : LabObject::Present()) {
    if (lab->kind != "station") continue;
    const Vector3 at = lab->node().position();
    places.emplace(Numbers::RoundToInt(at.x * 10), Numbers::RoundToInt((at.z - 2) * 10));
  }
  // In tenths, with z counted from the first station. Two columns lie 1.6 apart and rows 1.1 apart
  // towards smaller z, gap of 0.4 included. Five stations fill two rows and begin a third.
  const std::set<std::pair<int, int>> expected{{0, 0}, {16, 0}, {0, -11}, {16, -11}, {0, -22}};
  EXPECT_EQ(places, expected);
}

}  // namespace
