/*
 * Checks that a level is placed whole and only once, though the one who places it leaves, loses
 * the line or is joined by others. Each test takes a fresh room from NextKey, and guests join it
 * by that key. Ids tells what stands here, while SeenByNewcomer sends in a new guest and works out
 * from the events it hears what the room itself has kept. Tests with several cases end each one
 * with GoHome, so that the next starts outside any room.
 */
#include "app/backend/session/TPSaver.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "tests/support/app/ElementsTest.h"

namespace {

// Whoever comes and goes while a level is placed: all of it stands there once, here and for whoever comes later.
struct HandOverTest : ElementsTest {
  static constexpr int Many = 400;
  int scenes = 0;

  static TP LargeLevel() {
    TP level;
    for (int i = 0; i < Many; ++i) {
      TPTexte words = Level().Textes[0];
      // Only the id differs, running from 1000 to 1399, so each copy counts as an element of its
      // own.
      words.randomNumber = std::to_string(1000 + i);
      level.Textes.push_back(words);
    }
    return level;
  }
  // A scene that nobody has been in.
  std::string NextKey() {
    // Our own way in goes by sceneID and that of the guests by the key, so both get the same
    // number, 101 the first time. Call this before Enter.
    TPSaver::Instance->sceneID = 100 + ++scenes;
    return "scene:" + std::to_string(100 + scenes);
  }
  void GoHome() {
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene" && Multiplayer::Client().ready(); }));
  }
  // What stands in the room for somebody who comes now.
  std::multiset<std::string> SeenByNewcomer(const std::string& key) {
    Guest& guest = Come("newcomer" + std::to_string(others.all.size()), key);
    CatchUp();
    // Kept by view and not by id, so that an element placed twice shows up as two equal ids in the
    // multiset.
    std::map<int32_t, std::string> standing;
    for (const RoomEvent& event : guest.heard) {
      const RoomTable* table = event.content.As<RoomTable>();
      const int32_t* view = table ? table->Get<int32_t>("photonviewid") : nullptr;
      if (!view) continue;
      const RoomList* data = table->Get<RoomList>("customdata");
      // Entry 6 of the custom data is the element's id. A copy made in the room has none and
      // counts as an empty string.
      if (event.code == BundleSpawner::ManualInstantiationCodePhoton && data)
        standing[*view] = (*data)[6].Or<std::string>("");
      if (event.code == BundleSpawner::ManualDestroyCodePhoton) standing.erase(*view);
    }
    std::multiset<std::string> ids;
    for (auto& [view, id] : standing) ids.insert(id);
    guest.client->Leave();
    return ids;
  }
};

TEST_F(HandOverTest, WhateverTheDecidingOneLeavesUndoneIsDoneOnce) {
  enum Moment { BeforeWeCome, BeforeOurWorldOpens, BeforeItsRecordIsHere, AfterThat };
  struct Case {
    const char* what;
    int placed;  // of three
    Moment gone;
    bool dropped = false;
  };
  for (const Case& one :
       std::initializer_list<Case>{{"left an untouched room", 0, BeforeWeCome},
                                   {"left alone while placing", 1, BeforeWeCome},
                                   {"lost the line alone while placing", 1, BeforeWeCome, true},
                                   {"left while our world opened", 1, BeforeOurWorldOpens},
                                   {"lost the line while our world opened", 2, BeforeOurWorldOpens, true},
                                   {"left before we had the record", 1, BeforeItsRecordIsHere},
                                   {"left before placing anything", 0, AfterThat},
                                   {"left in the middle of placing", 2, AfterThat},
                                   {"lost the line in the middle", 2, AfterThat, true},
                                   {"left with everything placed", 3, AfterThat}}) {
    SCOPED_TRACE(one.what);
    const std::string key = NextKey();
    Guest& host = Come("host" + std::to_string(scenes), key);
    constexpr const char *prefabs[] = {"SceneMaker/TextPrefab", "SceneMaker/LightPrefab", "SceneMaker/ImagePrefab"},
                         *ids[] = {"11", "12", "13"};
    // The host places from the front of the list: with 2 placed, 11 and 12 stand and 13 is left to
    // us. It never sets the placed count, not even after all three.
    for (int i = 0; i < one.placed; ++i) PlaceAs(host, prefabs[i], ids[i], 1);
    auto reach = [&](Moment moment) {
      // Called at every stage, but the host goes only at the one its case names.
      if (moment != one.gone) return;
      host.client->Leave(one.dropped);
      // Before we have come there is no room in which we could be master. At the later moments the
      // test goes on only once the room has passed to us.
      ASSERT_TRUE(Until([&] { return !host.In() && (moment == BeforeWeCome || Multiplayer::Client().IsMaster()); }));
    };
    reach(BeforeWeCome);
    Enter();
    reach(BeforeOurWorldOpens);
    OpenWorld();
    reach(BeforeItsRecordIsHere);
    maker->UseDetails(Level());
    // Lets our side take in the level while the host is still there, so that the leaving comes
    // after that.
    if (one.gone == AfterThat) CatchUp();
    reach(AfterThat);
    EXPECT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
    EXPECT_EQ(Ids(), (std::set<std::string>{"11", "12", "13"}));
    EXPECT_EQ(SeenByNewcomer(key), (std::multiset<std::string>{"11", "12", "13"}));
    GoHome();
  }
}

TEST_F(HandOverTest, OursIsWholeWhoeverComesMeanwhile) {
  const std::string key = NextKey();
  Enter();
  Guest& early = Come("early", key);
  OpenWorld();
  maker->UseDetails(LargeLevel());
  // The first element has to stand before the second guest is called, so that he comes in the
  // middle and gets part of the level from what the room kept.
  ASSERT_TRUE(Until([] { return !RuntimeMadeObject::All->empty(); }));
  Guest& amid = Meet("amid", key);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  EXPECT_EQ(Ids().size(), size_t{Many});
  ASSERT_TRUE(Until([&] { return early.heard.size() >= Many && amid.heard.size() >= Many; }));
  // The wait ended at 400 or more; an element announced twice would make it 401.
  EXPECT_EQ(early.heard.size(), size_t{Many});
  EXPECT_EQ(amid.heard.size(), size_t{Many});
}

TEST_F(HandOverTest, OurLineMayDropWhilePlacing) {
  for (bool another : {false, true}) {
    SCOPED_TRACE(another ? "somebody else decides meanwhile" : "alone");
    const std::string key = NextKey();
    Enter();
    if (another) Meet("another", key);
    OpenWorld();
    maker->UseDetails(LargeLevel());
    ASSERT_TRUE(Until([] { return RuntimeMadeObject::All->size() > Many / 4; }));
    Multiplayer::Client().line()->Break();
    // Both waits are needed: right after the break InRoom may still be true, and waiting only for
    // that would pass before the line was seen to be down.
    ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
    ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
    if (another) {
      // The other one became master while we were away, and we return as an ordinary member. Only
      // when they leave does the unfinished rest fall to us.
      EXPECT_FALSE(Multiplayer::Client().IsMaster());
      others.all.back()->client->Leave();
    }
    EXPECT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && SceneMaker::PlacedCount(); }));
    EXPECT_EQ(Ids().size(), size_t{Many});
    EXPECT_EQ(SeenByNewcomer(key).size(), size_t{Many});
    GoHome();
  }
}

TEST_F(HandOverTest, WhatIsDoneWhileTheLineIsDownReachesTheOthers) {
  const std::string key = NextKey();
  Enter();
  Furnish();
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }));
  RuntimeMadeObject& words = *RuntimeMadeObject::WithId("11");
  Guest& lena = Meet("lena", key);
  struct Ear : Object {
    std::vector<std::string> names;
    void Hear(const std::string& name) { names.push_back(name); }
  };
  auto ear = Make<Ear>();
  auto view = Make<RoomView>(*lena.client);
  // With the id of our element, lena's view receives the calls meant for it, and Ear notes the
  // names.
  view->SetId(words.node().Get<NetView>()->id());
  view->calls.Add("RPC_SetName", ear.Get(), &Ear::Hear);
  // She must know all three elements before the line breaks, so that what comes later stems from
  // the changes made meanwhile.
  ASSERT_TRUE(Until([&] { return lena.heard.size() == 3; }));

  Multiplayer::Client().line()->Break();
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  words.SetPhotonName("Draft");
  words.SetPhotonName("Sign");
  RuntimeMadeObject::WithId("12")->OnClickDelete();
  Task<Ref<Node>> copying = words.CloneObjectAt({7, 1, 7});
  EXPECT_EQ(words.myName, "Sign");
  ASSERT_TRUE(Until([&] { return copying.Done() && copying.Result() && !ear->names.empty(); }));
  // Two names were given while the line was down, but only the last is sent on.
  EXPECT_EQ(ear->names, std::vector<std::string>{"Sign"});
  EXPECT_TRUE(Until([&] { return Ids().size() == 3 && !RuntimeMadeObject::WithId("12"); }));
  // The deleted 12 is missing, and the empty id is the copy.
  EXPECT_EQ(SeenByNewcomer(key), (std::multiset<std::string>{"", "11", "13"}));
}

}  // namespace
