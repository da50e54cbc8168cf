// Each value that a room keeps lasts as long as its row says. People may only play, and another device decides.
#include <gmock/gmock.h>

#include "app/activity/documents/QueltDocs.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/blocks/world/FreezePlayer.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/lab/core/LabWear.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/network/hub/HubRoom.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/pointing/QueltFocusHighlight.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/ElementText.h"
#include "base/Numbers.h"
#include "rooms/values/KeptValues.h"
#include "tests/support/app/ChosenBlocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/KeptSamples.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/ScriptsTest.h"
#include "tests/support/app/SpaceScripts.h"
#include "tests/support/app/Visitor.h"

using Net = Quelt::Creator::QueltCreatorNet;
using KeptValues::Person, KeptValues::Room, KeptValues::Row;
using Quelt::Creator::QueltDocs, Quelt::Creator::QueltMoves, Quelt::Creator::QueltObjectScreen,
    Quelt::Creator::QueltPlayers;

namespace {

using Keys = std::set<std::string>;

struct KeptValuesTest : ScriptsTest {
  static Keys InRoom() { return KeptSamples::In(Multiplayer::Client().room()->properties); }
  static Keys Mine() { return KeptSamples::In(Multiplayer::Client().me().properties); }
  static Keys Ending(const Keys& keys, KeptValues::Whose whose) {
    Keys ending;
    for (const std::string& key : keys) {
      if (KeptValues::Find(whose, key)->EndsWithSession()) ending.insert(key);
    }
    return ending;
  }
  // Features put some right at once that make no sense to them. The others stay.
  void Write(OtherDevice& decides) {
    RoomClient& me = Multiplayer::Client();
    me.SetProperties(me.me(), KeptSamples::By(Person, KeptValues::Own));
    There(decides, "samples");
    CatchUp();
    EXPECT_GT(Ending(InRoom(), Room).size(), 25u) << testing::PrintToString(InRoom());
    EXPECT_GT(Ending(Mine(), Person).size(), 12u) << testing::PrintToString(Mine());
  }
};

TEST_F(KeptValuesTest, LastAsLongAsTheirRowsSay) {
  PlainWorld::LetOnlyPlay(backend.service, "");
  OtherDevice nora(backend.service, "nora", SceneNumber);
  There(nora, "enter");
  EnterScripts();
  ASSERT_FALSE(Net::Decides());
  Write(nora);

  EXPECT_EQ(KeptSamples::In(Come("late").client->room()->properties), InRoom()) << "whoever comes late has them";

  // One person begins again, while the others go on.
  const Keys before = Ending(InRoom(), Room);
  There(nora, "again tester");
  EXPECT_TRUE(Until([&] { return Ending(Mine(), Person).empty(); })) << testing::PrintToString(Mine());
  EXPECT_EQ(Ending(InRoom(), Room), before);

  Write(nora);
  There(nora, "anew");
  EXPECT_TRUE(Until([&] { return Ending(InRoom(), Room).empty() && Ending(Mine(), Person).empty(); }))
      << testing::PrintToString(InRoom()) << testing::PrintToString(Mine());
}

// The room takes no word from somebody who decides no longer. Here it counts for a while, but not for as long as a slow
// device has news to hear.
TEST_F(KeptValuesTest, GiveWayToTheRoomsWhereNewsNeverEnd) {
  Guest& nora = Come("nora");
  Enter();
  Quelt::Creator::HubRoom::Now().Wrote(nullptr, "ob.9", "ours");
  EXPECT_EQ(Net::RoomInfo("ob.9"), "ours");
  RoomClient& me = Multiplayer::Client();
  for (int i = 0; i < 150; ++i) nora.client->SetProperties(nora.client->me(), {{"cn_page", std::to_string(i)}});
  others.Run(0.3);
  me.Happened.Listen(&nora, [](const RoomEvent&) { usleep(13'000); });
  do stage.Frame(0.25);
  while (!me.upToDate() && !Net::RoomInfo("ob.9").empty());
  EXPECT_FALSE(me.upToDate());
  EXPECT_EQ(Net::RoomInfo("ob.9"), "");
}

// A maker who tries the scene alone begins as learners will.
TEST_F(KeptValuesTest, EndForAMakersTrial) {
  PlainWorld::LetOnlyPlay(backend.service);
  EnterScripts();
  ASSERT_TRUE(Until([] { return Net::Decides(); }));
  RoomClient& me = Multiplayer::Client();
  me.SetRoomProperties(KeptSamples::By(Room, KeptValues::Master | KeptValues::All));
  me.SetProperties(me.me(), KeptSamples::By(Person, KeptValues::Own | KeptValues::Master));
  CatchUp();
  EXPECT_GT(Ending(InRoom(), Room).size(), 25u);
  EXPECT_GT(Ending(Mine(), Person).size(), 12u);
  (*Quelt::Creator::QueltSceneCheck::Begins)();
  EXPECT_TRUE(Until([&] { return Ending(InRoom(), Room).empty() && Ending(Mine(), Person).empty(); }))
      << testing::PrintToString(InRoom()) << testing::PrintToString(Mine());
}

// People take only a few along to the next room.
TEST_F(KeptValuesTest, GoAlongAsTheirRowsSay) {
  Enter();
  RoomClient& me = Multiplayer::Client();
  const RoomTable all = KeptSamples::By(Person, KeptValues::Own | KeptValues::Master);
  me.SetProperties(me.me(), all);
  ASSERT_TRUE(Until([&] { return Mine().size() == all.size(); }));
  Keys along;
  for (const std::string& key : Mine()) {
    if (KeptValues::Find(Person, key)->until == KeptValues::Always) along.insert(key);
  }
  EXPECT_EQ(along.size(), 2u) << testing::PrintToString(along);
  me.Leave();
  ASSERT_TRUE(Until([] { return !Net::Online(); }));
  EXPECT_EQ(Mine(), along);
}

// Somebody's program is killed, and they come back with a new one. Meanwhile a script has something for them.
TEST_F(KeptValuesTest, ComeBackWithTheirPerson) {
  RoomTable all = KeptSamples::By(Person, KeptValues::Own);
  all.Merge(KeptSamples::By(Person, KeptValues::Master));
  Guest& nora = Come("nora");
  Come("ben").client->SetProperties(others.all.back()->client->me(), KeptSamples::By(Person, KeptValues::Own));
  const int32_t actor = others.all.back()->actor();
  ASSERT_TRUE(Until([&] { return nora.client->room()->Find(actor); }));
  nora.client->SetProperties(*nora.client->room()->Find(actor), KeptSamples::By(Person, KeptValues::Master));
  ASSERT_TRUE(Until([&] { return KeptSamples::In(others.all.back()->client->me().properties).size() == all.size(); }));
  others.all.pop_back();
  ASSERT_TRUE(Until([&] { return nora.client->room()->Find(actor)->inactive; }));
  nora.client->post.RaiseTo(actor, 71, RoomList{"item.gift", "apple"}, Protocol::Keep::UntilHeard);
  ASSERT_TRUE(others.Settle());
  Keys lasting;
  for (const std::string& key : KeptSamples::In(all)) {
    if (KeptValues::Find(Person, key)->ComesBack()) lasting.insert(key);
  }
  Guest& ben = Come("ben");
  EXPECT_EQ(KeptSamples::In(ben.client->me().properties), lasting);
  ASSERT_TRUE(others.Settle());
  EXPECT_EQ(std::ranges::count(ben.heard, RoomValue(RoomList{"item.gift", "apple"}), &RoomEvent::content), 1);
}

// The same with whole programs, whose features look at what they find as they begin. Ben's is killed a second after he
// began, or its line is silent, so that the room takes it for here. He goes on at another device.
struct KeptForWhoComesBack : KeptValuesTest, testing::WithParamInterface<bool> {};
TEST_P(KeptForWhoComesBack, AllThatTheTableLetsComeBack) {
  const bool isSilent = GetParam();
  PlainWorld::LetOnlyPlay(backend.service, "");
  EnterScripts();
  OtherDevice tablet(backend.service, "ben", SceneNumber);
  There(tablet, "enter");
  const auto ben = [] {
    const std::vector<RoomPlayer*> all = Net::Everyone();
    const auto found = std::ranges::find(all, "ben", &RoomPlayer::nickname);
    return found == all.end() ? nullptr : *found;
  };
  const auto lasting = [&] {
    Keys keys = KeptSamples::In(ben()->properties);
    std::erase_if(keys, [](const std::string& key) { return !KeptValues::Find(Person, key)->ComesBack(); });
    for (const char* known : {"cl", "given"}) keys.erase(known);  // a new program sees that there is no such thing
    return keys;
  };
  There(tablet, "mine");
  Multiplayer::Client().SetProperties(*ben(), KeptSamples::By(Person, KeptValues::Master));
  Until([] { return false; }, 1);
  const Keys had = lasting();
  const int32_t was = ben()->actor;
  isSilent ? tablet.Freeze(true) : tablet.Kill();
  if (isSilent) Until([] { return false; }, 6);
  OtherDevice phone(backend.service, "ben", SceneNumber);
  There(phone, "enter");
  ASSERT_TRUE(Until([&] { return !Net::Find(was); }));
  EXPECT_EQ(ben()->person, was);
  CatchUp();
  EXPECT_EQ(lasting(), had);
  EXPECT_GT(had.size(), 25u) << testing::PrintToString(had);
}
INSTANTIATE_TEST_SUITE_P(Silent, KeptForWhoComesBack, testing::Bool());

// What a script does for everybody also counts for those who come later, once.
TEST_F(KeptValuesTest, WhoComesLaterHasWhatScriptsGaveToAll) {
  UnifiedPageDocument page;
  page.PageId = page.PageName = "Gifts";
  page.SceneId = SceneNumber;
  page.Version = 2;
  const char* all = "All users connected";
  page.Roots = {AtStart({Block("lab_wear", {{"puton", "Put on"}, {"wear", "goggles"}, {"audience", all}}),
                         Block("docs_give", {{"document", "pdf:12"}, {"audience", all}})})};
  Keep(page);
  PlainWorld::LetOnlyPlay(backend.service, "");
  OtherDevice nora(backend.service, "nora", SceneNumber);
  There(nora, "enter");
  EnterScripts();
  using Quelt::Interactables::LabWear;
  EXPECT_TRUE(Until([] { return LabWear::Wears(LabWear::Goggles) && QueltDocs::Given().size() == 1; }));
  LabWear::Set(LabWear::Goggles, false);
  CatchUp();
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  CatchUp();
  EXPECT_FALSE(LabWear::Wears(LabWear::Goggles)) << "taken off since";
  There(nora, "again tester");
  EXPECT_TRUE(Until([] { return LabWear::Wears(LabWear::Goggles); })) << "whoever begins again has it again";
}

// Scripts have changed things for everybody before we come, and then some for us alone. We leave and come back, as
// after a crash. Whoever makes the space writes something new for everybody while we are away a second time.
TEST(ThingsThatScriptsChange, AreSoForWhoComesLaterOrComesBack) {
  TP level = ElementsTest::Level();
  level.Documents.emplace_back(level.Documents[0]).randomNumber = "16";
  TPDocument& board = level.Documents.emplace_back(level.Documents[0]);
  board.randomNumber = "15";
  board.properties = R"({"screen":{"content":{"lines":[{"text":"Welcome"}]}}})";
  OwnSpace space(level);
  space.service.AddPerson("nora");
  const char *all = "All users connected", *me = "User who triggered event";
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"begun"},
      {AtStart({Block("appearance_highlight", {{"action", "Highlight"}, {"target", "12"}, {"audience", all}}),
                Block("audio_control_audio", {{"action", "Mute"}, {"target", "13"}, {"audience", all}}),
                CountUp("begun")}),
       Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "12"}},
              {Block("action_set_text_value", {{"target", "11"}, {"value", "For you"}, {"audience", me}}),
               Block("appearance_set_visibility", {{"action", "Hide"}, {"target", "13"}, {"audience", me}}),
               Block("audio_control_audio", {{"action", "Unmute"}, {"target", "13"}, {"audience", me}}),
               Block("appearance_highlight", {{"action", "Highlight"}, {"target", "11"}, {"audience", me}}),
               Block("players_freeze", {{"action", "Freeze"}, {"audience", me}})}),
       Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "16"}},
              {Block("appearance_highlight", {{"action", "Stop"}, {"target", "11"}, {"audience", all}}),
               Block("players_freeze", {{"action", "Unfreeze"}, {"audience", all}})})}));
  OtherDevice other(space.service.address(), space.scene, "nora");
  ASSERT_EQ(other.Ask("enter", space), "there");
  other.Ask("play", space);
  ASSERT_TRUE(space.Until([&] { return other.Ask("count begun", space) == "1"; }));

  const auto thing = [](const char* id) -> Node& { return SpaceVisit::Element(id).node(); };
  const auto enter = [&] {
    EXPECT_TRUE(space.Enter());
    QueltEditPresenter::Ensure().Session().SetEditing(false);
    EXPECT_TRUE(space.Until([&] {
      const auto* clicks = thing("12").Get<WorldPointerListener>();
      return clicks && clicks->HasClick();
    }));
  };
  const auto reads = [&](const char* words) {
    return space.Until([&] { return thing("11").Below<ElementText>()->label->text() == words; }, 10);
  };
  const auto highlighted = [&](const char* id) {
    return std::ranges::any_of(Scenes::Active().roots(), [&](const Node* root) {
      const auto* line = root->Get<QueltFocusHighlight>();
      return line && line->Target() == &thing(id);
    });
  };
  const auto gain = [&] { return thing("13").Get<QueltElementTraits>()->LocalGain(); };
  enter();
  EXPECT_TRUE(space.Until([&] { return highlighted("12"); }, 10));
  EXPECT_FALSE(highlighted("11"));
  EXPECT_EQ(gain(), 0);

  thing("12").Get<WorldPointerListener>()->Clicked();
  ASSERT_TRUE(reads("For you"));
  ASSERT_TRUE(space.Until([] { return !SpaceVisit::Element("13").isMeshVisible; }));
  const auto forMeAlone = [&] { return FreezePlayer::Frozen() && gain() == 1 && highlighted("11"); };
  ASSERT_TRUE(space.Until(forMeAlone, 10));
  QueltObjectScreen::Find("15")->ShowText("Yours", QueltObjectScreen::People{Net::Me()});
  const ScriptRun forMe = ScriptRun::About(Net::Me());
  QueltMoves::GoTo(thing("16"), {9, 0, 2}, {.seconds = 0.2f}, Audience::TriggeringPlayer, &forMe).Forget();
  const auto hasMoved = [&] { return std::abs(thing("16").position().x - 9) < 0.1f; };
  ASSERT_TRUE(space.Until(hasMoved));
  ASSERT_TRUE(space.Until([] { return Net::InfoStartingWith(Net::Me(), "told.").size() == 4; }));
  space.Until([] { return false; }, 1.5);  // that it has got there is kept, too
  EXPECT_LT(std::stof(other.Ask("at 16", space)), 5) << "only for me";
  ASSERT_TRUE(space.GoHome());
  enter();
  EXPECT_TRUE(space.Until(hasMoved, 10));
  EXPECT_TRUE(space.Until(forMeAlone, 10)) << testing::PrintToString(Net::InfoStartingWith(Net::Me(), "cn_"));
  EXPECT_TRUE(highlighted("12"));
  EXPECT_TRUE(reads("For you"));
  EXPECT_FALSE(SpaceVisit::Element("13").isMeshVisible);
  EXPECT_EQ(QueltObjectScreen::Find("15")->Content().lines[0].text.Get(), "Yours");

  ASSERT_TRUE(space.GoHome());
  other.Ask("write 11 For all", space);
  other.Ask("click 16", space);
  enter();
  space.Until([] { return !SpaceVisit::Element("13").isMeshVisible; }, 10);
  EXPECT_TRUE(reads("For all"));
  EXPECT_FALSE(SpaceVisit::Element("13").isMeshVisible);
  EXPECT_FALSE(FreezePlayer::Frozen()) << "all may go again";
  EXPECT_TRUE(!highlighted("11") && highlighted("12"));
}

// ---- blocks that do something for people

// Each got them at a moment of their own.
std::string WithoutTimes(std::string_view points) {
  Json read = ReadJson(points).OrDefault();
  read.erase("t");
  return WriteJson(read);
}

// All that lasts of somebody and what they carry, but for what their device has heard, what their role gave them, and
// when their tasks began.
std::map<std::string, std::string> Lasting(const std::string& name) {
  std::map<std::string, std::string> all;
  for (const RoomPlayer* player : Net::EveryoneNow()) {
    if (Net::NameOf(player) != name) continue;
    for (const auto& [key, text] : Net::InfoStartingWith(player, "")) {
      const Row* row = KeptValues::Find(Person, key);
      const bool lasts = row && (row->EndsWithSession() || row->name == "bag");
      if (lasts && !text.empty() && row->name != "told" && row->name != "rg" && row->name != "ob.*")
        all[key] = key == "sc" ? WithoutTimes(text) : text;
    }
  }
  return all;
}

// Scripts that begin together, one for each block.
struct Together {
  Together(const Blocks& blocks, int32_t by) : pages(blocks.size()) {
    for (size_t i = 0; i < blocks.size(); ++i) scripts.emplace_back(blocks[i].Type, pages[i].SetOff({blocks[i]}, by));
  }
  void Finish(Visitor& here) {
    for (const auto& [block, script] : scripts) EXPECT_TRUE(here.Until([&] { return script.Done(); }, 10)) << block;
  }
  std::vector<TestPage> pages;
  std::vector<std::pair<std::string, Task<>>> scripts;
};

// Who comes later has then what the others have, also two of what was given twice. The second time, nothing is taken
// away again: "take" stands behind "give" in the catalogue.
TEST(BlocksForEverybody, AlsoReachWhoComesLater) {
  Visitor mila;
  const char* scene = "The eight planets";
  OtherDevice jonas(Visitor::Service(), "jonas", scene), olaf(Visitor::Service(), "olaf", scene);
  mila.Row(mila.FindScene(scene)).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_EQ(jonas.Ask("enter", mila), "in step");
  mila.Run(1);  // its things and documents come
  // Only who is there earns points, and reads what is opened for all.
  constexpr std::string_view NotLater[]{"score_", "docs_open", "info_open", "inspect_open"};
  Blocks blocks = ChosenBlocks::Commands();
  std::erase_if(blocks, [&](const UnifiedBlock& block) {
    return std::ranges::any_of(NotLater, [&](std::string_view begins) { return block.Type.starts_with(begins); });
  });
  const UnifiedBlock gift = *std::ranges::find(blocks, "items_give", &UnifiedBlock::Type);
  blocks.insert(blocks.end(), 2, gift);
  const auto run = [&] { Together(blocks, Net::Me()->actor).Finish(mila); };
  const auto alike = [&] {
    EXPECT_TRUE(mila.Until([] { return Lasting("olaf") == Lasting("jonas"); }, 20));
    EXPECT_EQ(Lasting("olaf"), Lasting("jonas"));
  };
  run();
  ASSERT_EQ(olaf.Ask("enter", mila), "in step");
  alike();
  olaf.Kill();
  OtherDevice again(Visitor::Service(), "olaf", scene);  // he starts his program once more
  ASSERT_EQ(again.Ask("enter", mila), "in step");
  alike();
  std::ranges::reverse(blocks);
  run();
  alike();
  EXPECT_GT(Lasting("jonas").size(), 7u) << testing::PrintToString(Lasting("jonas"));
  mila.GoHome();
}

using Told = std::map<std::string, std::string>;

// What isn't the same in the second.
Told Other(Told one, const Told& two) {
  std::erase_if(one, [&](const auto& told) { return two.contains(told.first) && two.at(told.first) == told.second; });
  return one;
}

// All that blocks can read, but for where each person stands, and what one has read: that ends with one's stay.
Blocks Readable() {
  constexpr std::string_view Own[]{"reporter_player_",      "reporter_character_distance", "reporter_distance",
                                   "reporter_i_am_in_zone", "reporter_zone_players",       "reporter_doc_share",
                                   "reporter_doc_time"};
  Blocks all = ChosenBlocks::Values();
  std::erase_if(all, [&](const UnifiedBlock& value) {
    return std::ranges::any_of(Own, [&](std::string_view begins) { return value.Type.starts_with(begins); });
  });
  EXPECT_GT(all.size(), 60u);
  return all;
}

Told Rounded(Told told) {
  for (auto& [name, value] : told) {
    if (const auto number = Numbers::ParseDouble(value)) value = std::to_string(std::lround(*number * 100));
  }
  return told;
}

Told ReadBy(OtherDevice& device, Visitor& here) {
  UnifiedPageDocument page;
  page.Roots = Readable();
  return Rounded(Record::Read<Told>(device.Ask("values " + Record::Write(page), here)).OrDefault());
}

// Every block of the catalogue that does something, done for everybody. Whatever blocks can read is then the same for
// all, also after somebody's program has crashed, and for who comes later. The first one in the room decides.
constexpr const char *Deciding = "Deciding", *Asking = "Asking", *WithALine = "WithALine", *WithoutOne = "WithoutOne";
struct AllBlocks : testing::TestWithParam<std::tuple<const char*, const char*>> {
  static std::string Name(const testing::TestParamInfo<ParamType>& one) {
    return std::string(std::get<0>(one.param)) + std::get<1>(one.param);
  }
};
INSTANTIATE_TEST_SUITE_P(BlocksForEverybody, AllBlocks,
                         testing::Combine(testing::Values(Deciding, Asking), testing::Values(WithALine, WithoutOne)),
                         &AllBlocks::Name);

TEST_P(AllBlocks, LeaveEverybodyAlike) {
  const bool decides = std::get<0>(GetParam()) == Deciding, online = std::get<1>(GetParam()) == WithALine;
  Visitor mila;
  const char* scene = "The eight planets";
  OtherDevice jonas(Visitor::Service(), "jonas", scene);
  auto olaf = std::make_unique<OtherDevice>(Visitor::Service(), "olaf", scene);
  const auto enter = [&] {
    mila.Row(mila.FindScene(scene)).startOnlineDirectly();
    ASSERT_TRUE(mila.Arrive());
  };
  if (decides) enter();
  for (OtherDevice* device : {&jonas, olaf.get()}) ASSERT_EQ(device->Ask("enter", mila), "in step");
  if (!decides) enter();
  ASSERT_TRUE(mila.Until([] { return PhotonCobblenewSync::Instance && PhotonCobblenewSync::Instance->IsInStep(); }));
  mila.Run(1);
  ASSERT_EQ(Net::Decides(), decides);

  const auto toldBy = [&](OtherDevice& device) { return ReadBy(device, mila); };
  Told before;
  const auto alike = [&](const char* when) {
    Told here, others;  // where somebody else reads something else
    EXPECT_TRUE(mila.Until(
        [&] {
          here = Rounded(ChosenBlocks::Told(Readable(), [&](const auto& holds) { return mila.Until(holds); }));
          others = Other(toldBy(*olaf), here);
          others.merge(Other(toldBy(jonas), here));
          others.merge(Other(Lasting("olaf"), Lasting("jonas")));
          return others.empty();
        },
        30))
        << when << ": " << testing::PrintToString(others);
    return std::exchange(before, here) != here;
  };
  if (!online) {
    Multiplayer::Client().line()->Break();
    ASSERT_TRUE(mila.Until([] { return !Multiplayer::InRoom(); }));
  }
  Together blocks(ChosenBlocks::Commands(), Net::Me()->actor);
  ASSERT_EQ(Multiplayer::InRoom(), online);
  blocks.Finish(mila);
  ASSERT_TRUE(mila.Until([] { return Multiplayer::InRoom(); }));
  EXPECT_TRUE(alike("at once"));
  olaf->Kill();
  olaf = std::make_unique<OtherDevice>(Visitor::Service(), "olaf", scene);
  ASSERT_EQ(olaf->Ask("enter", mila), "in step");
  alike("after a crash");
  EXPECT_GT(Lasting("jonas").size(), 7u);

  // Who comes later finds all as it is now, but for what people have earned, read and found themselves.
  constexpr std::string_view Earned[]{"reporter_score_", "reporter_doc_", "reporter_kit_clues", "reporter_i_have_role"};
  OtherDevice late(Visitor::Service(), "ines", scene);
  ASSERT_EQ(late.Ask("enter", mila), "in step");
  Told missing;
  EXPECT_TRUE(mila.Until(
      [&] {
        missing = Other(toldBy(jonas), toldBy(late));
        std::erase_if(missing, [&](const auto& told) {
          return std::ranges::any_of(Earned, [&](std::string_view begins) { return told.first.starts_with(begins); });
        });
        return missing.empty();
      },
      30))
      << testing::PrintToString(missing);
  mila.GoHome();
}

// The same blocks, done for one person alone, whose program is killed right after it. At their next device, they read
// the same, and the room has lost nothing that lasts.
TEST(BlocksForOnePerson, AreTheirsAtTheirNextDevice) {
  Visitor mila;
  const char* scene = "The eight planets";
  auto olaf = std::make_unique<OtherDevice>(Visitor::Service(), "olaf", scene);
  mila.Row(mila.FindScene(scene)).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_EQ(olaf->Ask("enter", mila), "in step");
  mila.Run(1);
  PageManager::Instance->StopAll();  // else one of the messages begins a new session
  mila.Run(1);
  const Told none = ReadBy(*olaf, mila);
  const auto him = [] { return *std::ranges::find(Net::EveryoneNow(), "olaf", &RoomPlayer::nickname); };
  Together(ChosenBlocks::Commands("User who triggered event"), him()->actor).Finish(mila);
  const auto ofRoom = [] {
    Told all;
    for (const auto& [key, text] : Net::RoomInfoStartingWith("")) {
      const Row* row = KeptValues::Find(Room, key);
      if (row && row->until != KeptValues::Moment) all[key] = text;
    }
    return all;
  };
  Told reads;
  EXPECT_TRUE(mila.Until([&] {  // the thing that scripts move has got to where it goes
    mila.Run(0.5);
    const Told before = std::exchange(reads, ReadBy(*olaf, mila));
    return std::ranges::none_of(Other(reads, before),
                                [](const auto& one) { return one.first.starts_with("reporter_target_"); });
  }));
  const Told room = ofRoom(), his = Lasting("olaf");
  EXPECT_GT(his.size(), 15u);
  EXPECT_GT(room.size(), 10u);
  EXPECT_GT(Other(reads, none).size(), 10u) << testing::PrintToString(Other(reads, none));
  olaf->Kill();
  olaf = std::make_unique<OtherDevice>(Visitor::Service(), "olaf", scene);
  ASSERT_EQ(olaf->Ask("enter", mila), "in step");
  // Meanwhile, things and characters get to where they go, and films end.
  constexpr std::string_view GoOn[]{"mv.",
                                    "cso.",
                                    "told.effects.forOne/creator.move",
                                    "told.present.cs",
                                    "reporter_character_walking",
                                    "reporter_cutscene_playing"};
  Told missing;
  EXPECT_TRUE(mila.Until(
      [&] {
        missing = Other(reads, ReadBy(*olaf, mila));
        missing.merge(Other(his, Lasting("olaf")));
        missing.merge(Other(room, ofRoom()));
        std::erase_if(missing, [&](const auto& one) {
          return std::ranges::any_of(GoOn, [&](std::string_view begins) { return one.first.starts_with(begins); });
        });
        return missing.empty();
      },
      20))
      << testing::PrintToString(missing);
  mila.GoHome();
}

// From a learner's device the others only take what a script of the scene does. So each block has to name all that it
// causes: else nothing happens to them.
TEST(BlocksForEverybody, MaySendWhatTheyCauseFromALearnersDevice) {
  Visitor ines("ines");
  const char* scene = "The eight planets";
  OtherDevice mila(Visitor::Service(), "mila", scene);
  ASSERT_EQ(mila.Ask("enter", ines), "in step");
  ines.Row(ines.FindScene(scene)).startOnlineDirectly();
  ASSERT_TRUE(ines.Arrive());
  ASSERT_TRUE(ines.Until([] { return PhotonCobblenewSync::Instance && PhotonCobblenewSync::Instance->IsInStep(); }));
  ines.Run(1);
  ASSERT_FALSE(QueltPlayers::IsHostOrMaster(Net::Me()));
  ProjectRepository& pages = ProjectRepository::Instance();
  UnifiedPageDocument only;
  for (const std::string& id : pages.PageIds()) {
    only.PageId = id;
    pages.UpsertPage(only);
  }
  TestPage page;
  for (const UnifiedBlock& block : ChosenBlocks::Commands()) {
    SCOPED_TRACE(block.Type);
    only.Roots = {AtStart({block})};
    pages.UpsertPage(only);
    const Task<> done = page.SetOff({block}, Net::Me()->actor);
    EXPECT_TRUE(ines.Until([&] { return done.Done(); }, 10));
    ines.Run(0.05);
  }
  ines.GoHome();
}

}  // namespace
