// Who comes into a room that has values already, by the way that people take: from home, through the loading of its
// scene.
#include "app/activity/animations/AnimationSystem.h"
#include "app/activity/gates/QueltGate.h"
#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/spots/QueltDropSpot.h"
#include "app/activity/spots/SpotDesk.h"
#include "app/activity/zones/GateState.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/RoomEntries.h"
#include "app/older/events/EventRunner.h"
#include "app/older/events/OlderRoom.h"
#include "app/older/events/QueltTriggerEventManager.h"
#include "tests/app/activity/FilmText.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Two keys "41" and "42", a place for keys "43", a door "44" that closes by itself, a film "45" and a lift "46".
TP Things() {
  CutsceneBlock film;
  // Long enough to outlast the way home and back, so that there is still a film to compare.
  film.length = 600;
  TP level;
  // The id is the x position too, so the six things stand at 41 to 46 and not in one another.
  const auto add = [&](const char* id, const std::string& properties) {
    TPTexte words;
    words.Text = id;
    words.randomNumber = words.Id = id;
    words.PositionX = id;
    words.properties = properties;
    level.Textes.push_back(words);
  };
  add("41", R"({"item":{"type":"key"}})");
  add("42", R"({"item":{"type":"key"}})");
  add("43", R"({"dropSpot":{"name":"Shelf","holds":3}})");
  add("44", R"({"gate":{"kind":"door","size":[1,2],"closeAfter":15}})");
  add("45", WriteJson({{"cutscene", Record::ToTree(film, Record::Blocks)}}));
  add("46", "{}");
  return level;
}

// Lets the lift go up, and hides it then.
std::string StartOlderEvent() {
  auto& lift = RuntimeMadeObject::WithId("46")->node().Need<AnimationSystem>();
  CustomAnimation up{.animationName = "Up"};
  // A hundred steps keep the lift busy, so that HideObject is still to come when she leaves.
  up.steps.resize(100);
  lift.Use({up});
  Net::SetRoomInfo({{OlderRoom::ReadKey, "1"}});
  QueltEventTrigger event{.eventName = "Lift", .trigger = "ClickObject", .mainObject = "46"};
  event.targetObjects = {{true, "StartAnimation", "46", "", "Up"}, {true, "HideObject", "46"}};
  const std::string id = QueltTriggerEventManager::Create(std::move(event));
  QueltTriggerEventManager::Start(id);
  EventRunner::PlayEvents(id);
  return id;
}

// Nobody else is there: the room has waited for her.
TEST(Joining, WhoeverReturnsToTheEmptyRoomFindsItAsItWas) {
  OwnSpace space(Things());
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return Net::Decides() && QueltItem::Find("41") && QueltDropSpot::Find("43"); }));
  const std::string room = Multiplayer::Client().room()->name;
  // True as soon as anything is in the hand, whichever key it is. So the hand has to be empty
  // before, which Release() sees to between the two keys.
  const auto take = [&](const char* key) {
    Net::Request(ItemDesk::AskTake, ItemDesk::Wish{.id = key, .hand = true});
    return space.Until([] { return QueltBag::Hand() != nullptr; });
  };
  ASSERT_TRUE(take("41"));
  const ItemUnit unit = *QueltBag::Release();
  Net::Request(QueltDropSpot::AskPut,
               SpotDesk::PutWish{.spot = "43", .entry = {.unit = unit, .right = true, .id = "e1"}});
  ASSERT_TRUE(take("42"));
  GateState::Open("44");
  CutscenePlayer::Play("45");
  const auto shelf = [] { return std::string(Net::RoomInfo("ds.43")); };
  // Requests take a while to be granted. Shelf, door and film have to be in the room's values
  // before the film is noted for later.
  ASSERT_TRUE(space.Until([&] {
    return !shelf().empty() && Net::RoomInfo("gt.44") == "1" && !Net::RoomInfo(CutscenePlayer::RoomKey).empty();
  }));
  const std::string film(Net::RoomInfo(CutscenePlayer::RoomKey)), lift = StartOlderEvent();
  ASSERT_FALSE(Net::RoomInfo("it.42").empty());
  // After half a second the event must still run, or there would be nothing left to go on with
  // after her return.
  space.Until([] { return false; }, 0.5);
  ASSERT_TRUE(EventRunner::IsRunning(lift));

  ASSERT_TRUE(space.GoHome());
  ASSERT_TRUE(space.Enter());
  // In another room, the checks below would say nothing about what was kept.
  ASSERT_EQ(Multiplayer::Client().room()->name, room);
  // Exactly one: the key is neither lost nor given a second time.
  EXPECT_TRUE(space.Until([] { return std::ranges::count(QueltBag::All(), "42", &ItemUnit::src) == 1; }, 10))
      << "what she had is hers again";
  // Gives the room a second in which it could wrongly clear the shelf or drop the key, before both
  // are checked.
  space.Until([] { return false; }, 1);
  EXPECT_NE(shelf(), "");
  EXPECT_TRUE(Net::RoomInfoStartingWith(ItemOnFloor::Key).empty());
  // The same t0 means that the film goes on and was not begun anew.
  EXPECT_EQ(Record::Read<CutscenePlayer::RoomFilm>(Net::RoomInfo(CutscenePlayer::RoomKey))->t0,
            Record::Read<CutscenePlayer::RoomFilm>(film)->t0);
  EXPECT_TRUE(space.Until([] { return !SpaceVisit::Element("46").node().active(); }, 10)) << "the event goes on";
  // The door closes after 15, and 40 leaves room for the time she was away.
  EXPECT_TRUE(space.Until([] { return Net::RoomInfo("gt.44") != "1"; }, 40)) << "the door closes by itself";
}

struct JoiningTest : ElementsTest {};

TEST_F(JoiningTest, WhoeverComesLaterSeesWhatLiesThereAndWhatOthersHold) {
  Guest& lena = Come("lena");
  // Written before Enter(), so the key on the floor and the one in Lena's hand are found on
  // arrival and not heard of as changes.
  lena.client->SetRoomProperties({{"wi.x1", R"({"u":{"t":"key","src":"41"},"p":[1,0,2]})"}});
  lena.client->SetProperties(lena.client->me(), {{"hold", "key"}});
  Enter();
  ASSERT_TRUE(Until([] { return Net::Here(); }));
  ASSERT_TRUE(Until([] { return QueltItemRoom::Lying().size() == 1 && QueltItemRoom::Lying()[0]->look; }));
  EXPECT_TRUE(Until([&] { return ItemLooks::HeldBy(lena.actor()) != nullptr; }));
}

// What she has written before, what she changes, what changes while the line is down, and what the next one to decide
// needs.
TEST_F(JoiningTest, FeaturesHearOfTheRoomsValuesWithoutALineAboutJoining) {
  std::string told;
  const auto entries = Make<RoomEntries<std::string>>("wd.");
  using Entry = RoomEntries<std::string>::Entry;
  entries->Changed.Listen(Action<const std::string&, const Entry&, const Entry&>(
      [&](const std::string& id, const Entry& before, const Entry& now) {
        // An empty side stands for no value: "a:>1 " is new, "a:1>2 " has changed.
        told += id + ":" + (before ? *before : "") + ">" + (now ? *now : "") + " ";
      }));
  std::string moments;
  // Notes the active scene as well, since "in" may only be told once GeneralScene has replaced
  // home.
  Net::InRoomChanged->Listen(
      Action<bool>([&](bool in) { moments += (in ? "in@" : "out@") + Scenes::Active().name + " "; }));
  Net::MasterChanged->Listen(Action<>([&] { moments += Net::Decides() ? "decides " : "other "; }));
  // Compares everything told so far, so one change too many fails as well. Then it starts afresh
  // for the next step.
  const auto heard = [&](const char* expected) {
    EXPECT_TRUE(Until([&] { return told == expected; }, 20)) << told << "\ninstead of\n" << expected;
    told.clear();
  };

  Guest& lena = Come("lena");
  // "other" lacks the prefix "wd." and must not be told.
  lena.client->SetRoomProperties({{"wd.a", "1"}, {"other", "2"}});
  Enter();
  heard("a:>1 ");
  EXPECT_EQ(moments, "in@GeneralScene ");
  EXPECT_FALSE(Net::Decides());
  lena.client->SetRoomProperties({{"wd.a", "2"}});
  heard("a:1>2 ");

  moments.clear();
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  // Happens while the line is down: nullptr takes "a" away, and "b" is new. Both have to be
  // noticed on return, without an event for either.
  lena.client->SetRoomProperties({{"wd.a", nullptr}, {"wd.b", "3"}});
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  ASSERT_TRUE(Until([&] { return entries->Find("b") && !entries->Find("a"); }));
  // Only the result counts here. In which order the two changes were told is left open.
  told.clear();
  // The lost line was not told as "out@", and the return is told once.
  EXPECT_EQ(moments, "in@GeneralScene ");

  moments.clear();
  lena.client->Leave();
  ASSERT_TRUE(Until([] { return Net::Decides(); }));
  EXPECT_EQ(moments, "decides ");
  entries->Put("b", "4");
  // Checked without waiting. The 3 shows that the value Lena wrote during the break was known.
  EXPECT_EQ(told, "b:3>4 ") << "one's own counts at once";
}

// Home still stands while the scene loads, and who comes first has to hear that it is theirs.
TEST_F(JoiningTest, WhoeverComesFirstDecidesOnceTheThingsStand) {
  std::string moments;
  bool early = false;
  Net::InRoomChanged->Listen(Action<bool>([&](bool) { moments += "in "; }));
  Net::MasterChanged->Listen(Action<>([&] { moments += Net::Decides() ? "decides " : "other "; }));
  bool onTheirWay = true;
  // As long as this gives true, nobody may decide here, though she is the first in the room.
  Net::NotReady->Add([&] { return onTheirWay; });
  // Looks at the very moment of joining, which a check after Enter() would miss.
  Multiplayer::Client().RoomJoined.Listen(&Multiplayer::Client(), [&] { early = early || Net::Decides(); });
  Enter();
  ASSERT_TRUE(Until([] { return Net::Here(); }));
  stage.Run(1);
  EXPECT_EQ(moments, "in ");
  EXPECT_FALSE(early || Net::Decides());
  std::string asked;
  Net::OnRequest("test.ask", [&](RoomPlayer*, const std::string& what) { asked = what; }, &Net::Anybody);
  Net::Request("test.ask", "later");
  stage.Run(0.5);
  // There is nobody to decide yet, so the request has to wait and must not get lost: it is
  // answered once onTheirWay is false.
  EXPECT_EQ(asked, "");
  onTheirWay = false;
  EXPECT_TRUE(Until([&] { return asked == "later"; }, 10));
  // "decides" comes once, and after "in".
  EXPECT_EQ(moments, "in decides ");
}

}  // namespace
