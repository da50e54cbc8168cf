/*
 * Checks that things spawned in a room are the same for everybody in it, whatever the order of
 * loading, leaving and lost connections. Spawn goes through BundleSpawner in this program, while
 * MakeAs raises the event that another program would send, played by a guest. FarAway holds back
 * the loading of one key until a test completes it, so a test can act while the spawner is busy.
 * Whether a thing stands is then asked by its number through NetView::Find, and what was said to
 * it is read from its Sign.
 */
#include "app/backend/session/TPSaver.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/scene/Waits.h"
#include "tests/support/app/RoomsTest.h"

namespace {

// Says what was written on it, for the whole room.
struct Sign final : Component, SpawnHandler {
  std::vector<std::string> lines;
  void OnSpawned(NetView& view) override {
    view.view().calls.Add("RPC_Clip_States", this, &Sign::Write);
    // Custom data makes the handler fail, after the call has been registered. That is how a test
    // gets a thing with a broken part.
    if (!view.view().createdWith.empty()) throw std::runtime_error("as it should");
  }
  void Write(const std::string& line) { lines.push_back(line); }
};

// Content that takes until the test says so.
struct FarAway final : Catalogue {
  // Completed by the tests. A test can also put a fresh one in its place, to hold back a later
  // load separately from an earlier one.
  TaskSource<> here;
  bool Has(std::string_view key) const override { return key == "Far/Cart"; }
  std::vector<std::string> Labelled(std::string_view) const override { return {}; }
  // Nothing is missing, so there is nothing to download and the only wait is the one in Load.
  std::vector<Bundle> Missing(std::string_view) const override { return {}; }
  Task<> Download(Bundle, Action<int64_t>, Cancel) override { co_return; }
  Task<Own<Object>> Load(std::string, const std::type_info*) override {
    // Taken from the source that is here at this moment. A load under way stays with that source
    // even if a test exchanges it afterwards.
    Task<> arrival = here.task();
    co_await arrival;
    co_return Own<Object>(const_cast<Node*>(Templates::Find("Things/Cart")));
  }
};

struct SpawnerTest : RoomsTest {
  Own<FarAway> far = Make<FarAway>();
  // Keeps the views of the guests alive for the whole test; back() is the one made last.
  std::vector<Own<RoomView>> known;  // by guests

  SpawnerTest() {
    // A cart has three network views: its own and one for each wheel. The wheels are added as Left
    // and then Right, and their numbers are listed in that order.
    Templates::Add("Things/Cart", [](Node& cart) {
      cart.Add<NetView>();
      cart.Add<Sign>();
      for (const char* wheel : {"Left", "Right"}) cart.AddChild(wheel).Add<NetView>();
    });
    Scenes::Add("Annex", [](Scene& scene) { scene.Add("Wall"); });
    Contents::Add(far);
  }
  static BundleSpawner& Spawner() { return *BundleSpawner::Instance.Get(); }
  NetView& Spawn(const char* key) {
    Task<Ref<Node>> made = Spawner().SpawnObject(key, {}, {});
    EXPECT_TRUE(Until([&] { return made.Done(); }));
    return *made.Result()->Get<NetView>();
  }
  // As another program does.
  int32_t MakeAs(Guest& guest, const char* key, Ints parts = {}, RoomList data = {}) {
    // The number comes from the guest's own client. Know gives the guest a view with it, so that
    // the guest can call the thing, and known.back() is that view until the next one is made.
    int32_t id = guest.client->AllocateViewId();
    Know(guest, id);
    RoomTable table{{"prefabname", key},  {"position", Vector3{}},        {"rotation", Quaternion{}},
                    {"photonviewid", id}, {"userPrefabExtension", false}, {"customdata", data}};
    // Left out when there are no parts, just as this program leaves it out for a thing without
    // any.
    if (!parts.empty()) table["childsIds"] = parts;
    // Kept by the room, so it also reaches people who come in after it was raised. Some tests call
    // this before Enter and rely on that.
    guest.client->Raise(BundleSpawner::ManualInstantiationCodePhoton, table, RoomClient::To::Others,
                        RoomClient::Keep::Yes);
    return id;
  }
  RoomView& Know(Guest& guest, int32_t id) {
    known.push_back(Make<RoomView>(*guest.client));
    known.back()->SetId(id);
    return *known.back();
  }
  static std::vector<std::string> Lines(int32_t id) {
    NetView* view = NetView::Find(id);
    return view ? view->node().Get<Sign>()->lines : std::vector<std::string>{"not here"};
  }
};

TEST_F(SpawnerTest, EachPartOfAThingHasItsNumber) {
  Guest& lena = Come("lena");
  Enter();
  NetView& cart = Spawn("Things/Cart");
  Spawn("Things/Ball");
  ASSERT_TRUE(Until([&] { return lena.heard.size() == 2; }));
  // The cart was spawned first and the ball second, so parts(0) belongs to the cart and parts(1)
  // to the ball.
  auto parts = [&](size_t at) { return lena.heard[at].content.As<RoomTable>()->Get<Ints>("childsIds"); };
  ASSERT_TRUE(parts(0));
  EXPECT_EQ(*parts(0),
            (Ints{cart.node().Child("Left")->Get<NetView>()->id(), cart.node().Child("Right")->Get<NetView>()->id()}));
  EXPECT_FALSE(parts(1));

  // The first cart has a number for each wheel, and 700002 must end up on Right. The second has
  // one number for two wheels: the cart still stands, but 700003 is given to nobody.
  int32_t theirs = MakeAs(lena, "Things/Cart", {700001, 700002}), odd = MakeAs(lena, "Things/Cart", {700003});
  ASSERT_TRUE(Until([&] { return NetView::Find(odd); }));
  EXPECT_EQ(&NetView::Find(700002)->node(), NetView::Find(theirs)->node().Child("Right"));
  EXPECT_FALSE(NetView::Find(700003));
}

TEST_F(SpawnerTest, WhatIsSaidOfAThingWaitsUntilItStands) {
  Enter();
  Guest& lena = Come("lena");
  int32_t cart = MakeAs(lena, "Far/Cart");
  // Called while the cart is still loading here. It has to be kept and delivered once its Sign
  // exists.
  known.back()->Call(CallTo::OthersKept, "RPC_Clip_States", std::string("Ann"));
  int32_t ball = MakeAs(lena, "Things/Ball");
  ASSERT_TRUE(Until([] { return BundleSpawner::Busy(); }));

  // Not even a scene that opens beside lets it go on.
  bool opened = false;
  BundleLoader::Instance->LoadScene("Annex", Action<>([&] { opened = true; }), SceneMode::Added);
  ASSERT_TRUE(Until([&] { return opened; }));
  CatchUp();
  // The ball itself has nothing to wait for. It is missing because it was made after the cart and
  // things appear in the order in which they were made.
  EXPECT_FALSE(NetView::Find(ball));
  far->here.Complete();
  ASSERT_TRUE(Until([&] { return NetView::Find(ball); }));
  EXPECT_EQ(Lines(cart), std::vector<std::string>{"Ann"});

  // A part of it that fails holds up nobody.
  int32_t broken = MakeAs(lena, "Things/Cart", {}, {true}), next = MakeAs(lena, "Things/Cart");
  EXPECT_TRUE(Until([&] { return NetView::Find(broken) && NetView::Find(next); }));
}

// Who leaves while something loads isn't held up by it elsewhere.
TEST_F(SpawnerTest, WhatLoadsForARoomThatWasLeftIsForgotten) {
  Guest& lena = Come("lena");
  MakeAs(lena, "Far/Cart");
  Enter();
  ASSERT_TRUE(Until([] { return BundleSpawner::Busy(); }));
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene"; }));
  Guest& omar = Come("omar", "scene:43");
  int32_t cart = MakeAs(omar, "Far/Cart"), ball = MakeAs(omar, "Things/Ball");
  // Sends this program to the room in which omar is, "scene:43".
  TPSaver::Instance->sceneID = 43;
  // Keeps the source of the first room's load and puts a new one in its place, so that the two
  // loads can be ended one at a time.
  TaskSource<> first = std::exchange(far->here, TaskSource<>());
  Enter();
  ASSERT_TRUE(Until([] { return BundleSpawner::Busy(); }));
  // The load of the room that was left comes to its end. It must not let the queue of the new room
  // go on, which still waits for its own cart.
  first.Complete();
  CatchUp();
  EXPECT_FALSE(NetView::Find(ball));
  far->here.Complete();
  ASSERT_TRUE(Until([&] { return NetView::Find(ball); }));
  EXPECT_TRUE(NetView::Find(cart));
  // The cart and the ball of omar. The cart that lena made in the other room must not turn up.
  EXPECT_EQ(BundleObjectTag::All().size(), 2u);
}

TEST_F(SpawnerTest, ADropLosesNothingAndDoublesNothing) {
  Enter();
  Guest& lena = Come("lena");
  NetView &ours = Spawn("Things/Cart"), &deleted = Spawn("Things/Cart");
  // Copied now, since the node behind deleted is gone by the time the number is needed.
  const int32_t old = ours.id(), gone = deleted.id();
  const int32_t theirs = MakeAs(lena, "Things/Cart"), theirsGone = MakeAs(lena, "Things/Cart");
  ours.Keep("RPC_Clip_States", std::string("first"));
  ASSERT_TRUE(Until([&] { return Lines(old).size() == 1 && NetView::Find(theirsGone); }));

  // The line is dead already while we go on.
  RoomClient& client = Multiplayer::Client();
  // The client hasn't noticed yet. Deleting, spawning and writing below all happen in that gap and
  // have to reach the room after the return.
  client.line()->Break();
  Spawner().DeleteObject(deleted.node());
  NetView& late = Spawn("Things/Cart");
  const int32_t unheard = late.id();
  late.Keep("RPC_Clip_States", std::string("new"));
  // Only when the client is out of the room does lena act, so this program can't hear any of it as
  // it happens.
  ASSERT_TRUE(Until([&] { return !client.room(); }));
  Know(lena, old).Call(CallTo::OthersKept, "RPC_Clip_States", std::string("meanwhile"));
  // Takes back the kept creation as well. Whoever returns is no longer told of this cart, and the
  // one still standing here has to go.
  lena.client->ForgetEvents(BundleSpawner::ManualInstantiationCodePhoton, RoomTable{{"photonviewid", theirsGone}});
  lena.client->Raise(BundleSpawner::ManualDestroyCodePhoton, RoomTable{{"photonviewid", theirsGone}});
  // From here on lena's list holds only what she hears after the return, which the last check
  // counts.
  lena.heard.clear();
  ASSERT_TRUE(Until([&] { return client.room(); }));

  EXPECT_TRUE(Until([&] { return Lines(unheard).size() == 1 && !NetView::Find(theirsGone); }));
  // Each line once and in order: what was already written before the drop must not be written
  // again when the room repeats its kept calls.
  EXPECT_EQ(Lines(old), (std::vector<std::string>{"first", "meanwhile"}));
  EXPECT_EQ(Lines(unheard), std::vector<std::string>{"new"});
  EXPECT_TRUE(NetView::Find(theirs) && !NetView::Find(gone));
  // The carts old, theirs and unheard. Both deleted ones are gone, and none stands twice.
  EXPECT_EQ(BundleObjectTag::All().size(), 3u);

  // Everybody else has the same.
  Guest& omar = Meet("omar");
  std::map<int32_t, int> standing;
  // Adds 1 for each creation and takes 1 off for each other event with a table. A thing that was
  // made and removed would stay in the map as 0, so the comparison with omar's list also fails if
  // he hears of things that are gone.
  auto look = [&](const std::vector<RoomEvent>& heard) {
    standing.clear();
    for (const RoomEvent& event : heard) {
      const RoomTable* table = event.content.As<RoomTable>();
      if (table)
        standing[*table->Get<int32_t>("photonviewid")] +=
            event.code == BundleSpawner::ManualInstantiationCodePhoton ? 1 : -1;
    }
    return standing;
  };
  EXPECT_TRUE(Until([&] { return look(omar.heard) == std::map<int32_t, int>{{old, 1}, {theirs, 1}, {unheard, 1}}; }))
      << testing::PrintToString(standing);
  // She knew the deleted cart, so only its removal is new to her, and the late cart comes once. A
  // second creation of old would show here as an extra entry.
  EXPECT_EQ(look(lena.heard), (std::map<int32_t, int>{{gone, -1}, {unheard, 1}})) << testing::PrintToString(standing);
}

}  // namespace
