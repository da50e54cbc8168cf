// Doors, barriers and turnstiles: for whom they open, and that they shut inside nobody.
#include "app/activity/gates/GateDesk.h"
#include "app/activity/gates/QueltGates.h"
#include "app/activity/gates/TurnstileState.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItem.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/zones/GateState.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/QueltElementProps.h"
#include "engine/physics/Collider.h"
#include "engine/render/Renderer.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// A record without values gives usable defaults: closed, undrawn, 0.8 s to open and 2 m wide. A
// width outside the range is pulled to its limit, not refused, so the stored 0.1 comes out as 0.3.
TEST(GateBlock, ReadsWhatIsStored) {
  const auto read = [](const char* text) { return *Record::Read<GateBlock>(text, Record::Blocks); };
  const GateBlock plain = read("{}");
  EXPECT_FALSE(plain.IsDrawn());
  EXPECT_FALSE(plain.StartsOpen());
  EXPECT_EQ(plain.opens.seconds, 0.8f);
  EXPECT_EQ(read(R"({"size":[]})").Width(), 2);
  EXPECT_EQ(read(R"({"size":[0.1]})").Width(), 0.3f);
  GateBlock sized;
  // Setting limits and rounds as well: 55.555 is cut to the upper limit of 40, and 1.234 is
  // rounded to two decimals, 1.23.
  sized.SetSize(55.555f, 1.234f);
  EXPECT_EQ(sized.size, (std::vector<float>{40, 1.23f}));
}

// "31" is a barrier, 4 m wide, on the way along z.
struct GatesTest : LearnersTest {
  Ref<Node> me;
  // Builds the room that each test starts from. A copy of the level's first text becomes element
  // "31" at the origin, unturned and unscaled, with the given block as its gate record. The player
  // starts 2 m before it and walks along +z, so a negative z means before the gate and a positive
  // one behind it.
  void Open(const char* block) {
    TP level = Level();
    TPTexte words = level.Textes[0];
    words.randomNumber = words.Id = "31";
    words.PositionX = words.PositionZ = words.RotationY = "0";
    words.ScaleX = words.ScaleY = words.ScaleZ = "1";
    words.properties = std::string(R"({"gate":)") + block + "}";
    level.Textes.push_back(words);
    Enter();
    Furnish(level);
    // Gate() takes the first gate present without looking, so the scene and a gate must be there
    // before a test goes on.
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && !QueltGate::Present().empty(); }));
    // The box is 1 m high around y = -0.5, so its top is at y = 0, where people walk.
    stage.Add("Floor").Add<Collider>([](Collider& made) { made.SetBox({0, -0.5f, 0}, {40, 1, 40}); });
    me = SomebodyWhoWalks(stage, {0, 0, -2});
  }
  static QueltGate& Gate() { return *QueltGate::Present()[0]; }
  // Gives the z where the player ends up, counted from wherever they stood before; it doesn't put
  // them back. The last 0.1 s runs with the key released, so that no step is left over for what a
  // test does next.
  float Walk(double seconds) {
    stage.Hold(Key::W);
    stage.Run(seconds);
    stage.Hold(Key::W, false);
    stage.Run(0.1);
    return me->position().z;
  }
};

TEST_F(GatesTest, ABarrierStopsPeopleUntilItOpens) {
  Open(R"({"name":"Rail","kind":"barrier","size":[4,1.2],"admins":"same"})");
  int bumps = 0;
  QueltGate::Bumped->Listen(Action<QueltGate&>([&](QueltGate&) { ++bumps; }));
  EXPECT_LT(Walk(2), 0);
  // Pushing against it for two seconds is one bump, not one for each frame.
  EXPECT_EQ(bumps, 1);
  EXPECT_FALSE(Passage::MayGo({0, 0, -2}, {0, 0, 2})) << "nor over it";
  // The barrier is 4 m wide around x = 0 and so ends at x = 2; at x = 5 the way leads past it.
  EXPECT_TRUE(Passage::MayGo({5, 0, -2}, {5, 0, 2}));
  // Scripts find a gate by its name whatever its capitals and the spaces around it: " rail " finds
  // "Rail".
  EXPECT_TRUE(QueltGates::Get(" rail ").IsValid());
  QueltGates::Get("rail").Open();
  CatchUp();
  // The record names no duration, so opening takes the default 0.8 s, and one second is enough for
  // it to be done.
  stage.Run(1);
  EXPECT_TRUE(Passage::MayGo({0, 0, -2}, {0, 0, 2}));
  EXPECT_GT(Walk(0.3), -1.2f);
  // It closes while they stand in it: they get out, and not in again.
  PlayerMovement::Instance()->changeMyPosition({0, 0, 0});
  stage.Run(0.2);
  QueltGates::Get("rail").Close();
  CatchUp();
  stage.Run(1.5);
  EXPECT_TRUE(Passage::MayGo({0, 0, 0}, {0, 0, 1})) << "in a headset neither";
  EXPECT_GT(Walk(1), 0.8f) << "nobody is stuck";
  // Getting out was an exception for whoever stood inside. Once they are before the closed barrier
  // again, it holds them like anybody else.
  PlayerMovement::Instance()->changeMyPosition({0, 0, -2});
  EXPECT_LT(Walk(2), 0);
}

// The counterpart to the exception for people standing in a closing barrier. The first walk leaves
// the player pressed against it, at z below 0, and touching it must not count as being inside when
// it opens and closes again. Otherwise the last walk would lead through.
TEST_F(GatesTest, WhoWaitsAtABarrierStaysOutOnceItHasClosed) {
  Open(R"({"name":"Rail","kind":"barrier","size":[4,1.2],"admins":"same"})");
  ASSERT_LT(Walk(2), 0);
  for (const bool open : {true, false}) {
    GateState::SetForAll("31", open);
    CatchUp();
    // Longer than the default 0.8 s, so each movement has ended before the next one begins.
    stage.Run(1.5);
  }
  EXPECT_LT(Walk(2), 0);
}

TEST_F(GatesTest, AKeyIsUsedUpOnlyWhereItWasNeeded) {
  Open(R"({"kind":"barrier","size":[4,1.2],"admins":"same","key":"item_key","useKey":true})");
  RuntimeMadeObject::WithId("12")->SetElementBlob(R"({"item":{"type":"item_key"}})");  // it lay there
  const std::string mine = std::to_string(Net::Me()->actor);
  // Room entry "it.12" names the actor who has the item, so it is set to this player before the
  // item goes into the bag. The entry has to outlast the key's use: it is what keeps the used key
  // from lying in the room again.
  const auto give = [&] {
    Net::SetRoomInfo("it.12", mine);
    ASSERT_TRUE(QueltBag::Add(QueltItem::Find("12")->Unit()));
  };
  EXPECT_LT(Walk(2), 0);
  give();
  stage.Run(1);
  // The stops are (3, -1), (3, 1) and (0, -2) in x and z: -1 is not below -1, so it still gets x =
  // 3. The barrier ends at x = 2, so the player changes sides without going through it and ends up
  // before it again.
  for (const float z : {-1.0f, 1.0f, -2.0f}) {
    PlayerMovement::Instance()->changeMyPosition({z < -1 ? 0 : 3.0f, 0, z});
    stage.Run(0.2);
    CatchUp();
  }
  EXPECT_TRUE(QueltBag::Carries("item_key")) << "who walks around it needs none";
  EXPECT_GT(Walk(2.5), 1);
  EXPECT_TRUE(Until([] { return !QueltBag::Carries("item_key"); })) << "used up";
  CatchUp();
  EXPECT_EQ(Net::RoomInfo("it.12"), mine) << "and nobody finds it again";
  EXPECT_TRUE(Passage::MayGo({0, 0, 2}, {0, 0, -2})) << "nor is anybody locked in";
  // Second half: the barrier is closed for this player, who gets the key again, and is then opened
  // without naming a player. Going through must now cost nothing.
  GateState::Close("31", Net::Me());
  CatchUp();
  give();
  GateState::Open("31");
  CatchUp();
  stage.Run(0.5);
  PlayerMovement::Instance()->changeMyPosition({0, 0, -2});
  EXPECT_GT(Walk(2.5), 1);
  CatchUp();
  EXPECT_TRUE(QueltBag::Carries("item_key")) << "it was open anyway";
}

// Lena says that she went through, and has no key. Who plays here has one, and a role that may never pass.
TEST_F(GatesTest, AKeyOpensForNobodyElse) {
  Open(R"({"kind":"barrier","size":[4,1.2],"admins":"same","key":"item_key","useKey":true})");
  Guest& lena = Come("lena");
  // Sent directly as a message, because her own client would have no reason to send it without a
  // key. The claim alone must not enter her among those for whom the gate is open.
  lena.client->post.Raise(70, RoomList{"gate.key", R"({"id":"31"})"}, Protocol::To::Master);
  CatchUp();
  EXPECT_TRUE(GateState::OpenFor("31").empty());
  const auto passes = [] { return Passage::MayGo({0, 0, -2}, {0, 0, 2}); };
  // Having the key is enough for the way to be free, even before anybody walks. As only the way is
  // asked about, the key isn't used up and is still in the bag when the role changes below.
  ASSERT_TRUE(QueltBag::Add({.type = "item_key"}));
  stage.Run(0.2);
  EXPECT_TRUE(passes());
  // The role's "false" for gate "31" outweighs the key.
  RuntimeMadeObject::WithId("11")->SetElementBlob(
      R"({"players":{"roles":[{"id":"guest","can":{"gates":{"31":false}}}]}})");
  QueltPlayers::Assign(Net::Me(), "guest", std::nullopt, false);
  ASSERT_TRUE(Until([] { return QueltPlayers::RoleOf() == "guest"; }));
  stage.Run(0.2);
  EXPECT_FALSE(passes());
}

TEST_F(GatesTest, ADoorThatFadesIsGoneWhateverItIsPaintedWith) {
  // Gate "31" is only there because Open() waits for one. The door under test is made from element
  // "13".
  Open(R"({"kind":"wall"})");
  RuntimeMadeObject& door = *RuntimeMadeObject::WithId("13");
  Node& leaf = door.node().AddChild("Leaf");
  leaf.Add<MeshRenderer>([](MeshRenderer& made) {
    made.SetMesh(Mesh::Box());
    made.SetMaterial(Make<Material>(Shader::Lit()));
  });
  const Renderer& seen = *leaf.Get<Renderer>();
  QueltElementProps look;
  for (const char* surface : {"", "slab"}) {
    look.SetPaint({1, 0, 0});
    look.surfaced = *surface != 0;
    look.surface = surface;
    door.SetElementBlob(look.Write());
    // Fading takes 5 s. One second after each request it is a fifth of the way, so it can be seen
    // in between; the 6 s after that are more than enough to end it.
    QueltRecords::Write(door, QueltGate::Kind,
                        {{"kind", "door"}, {"admins", "same"}, {"opens", {{"by", "fade"}, {"seconds", 5}}}});
    stage.Run(6);
    EXPECT_TRUE(seen.ActiveAndEnabled()) << surface;
    for (const bool open : {true, false}) {
      GateState::Ask("13", open, nullptr);
      CatchUp();
      stage.Run(1);
      // During the fade a separate drawing, "Fading", is shown with an alpha below 1. When the
      // fade has ended, that drawing is gone and the door's own renderer is simply on or off.
      const Node* fading = door.node().Child("GateDrawing")->Child("Fading");
      ASSERT_TRUE(fading) << "on its way";
      EXPECT_LT(fading->Below<Renderer>()->OverridesOf(0)->Get(PropertyId("_BaseColor"))->w, 1);
      stage.Run(6);
      EXPECT_EQ(seen.ActiveAndEnabled(), !open) << surface;
      EXPECT_FALSE(door.node().Child("GateDrawing")->Child("Fading"));
    }
  }
}

TEST_F(GatesTest, AReadyMadeDoorSwingsInItsFrame) {
  Open(R"({"kind":"wall"})");
  RuntimeMadeObject& door = *RuntimeMadeObject::WithId("13");
  // Both names contain "door", but only the inner leaf may turn. If the outer node were taken, the
  // frame would swing along with it.
  Node &frame = door.node().AddChild("door"), &leaf = frame.AddChild("hinged door leaf");
  frame.Add<MeshRenderer>().SetMesh(Mesh::Box());
  QueltRecords::Write(door, QueltGate::Kind,
                      {{"kind", "door"}, {"admins", "same"}, {"starts", "open"}, {"opens", {{"by", "swingIn"}}}});
  stage.Run(2);
  EXPECT_GT(Angle(leaf.localRotation(), {}), 80);
  EXPECT_EQ(frame.localPosition(), Vector3{});
  GateState::Close("13");
  CatchUp();
  stage.Run(2);
  EXPECT_LT(Angle(leaf.localRotation(), {}), 1);
}

// A door's look may arrive after its gate record has taken effect. The gate then has to bring the
// new leaf into the state it is already in, and a later change of the record must not move it from
// there.
TEST_F(GatesTest, AnOpenDoorStandsOpenWhateverComesLate) {
  Open(R"({"kind":"wall"})");
  Node& door = RuntimeMadeObject::WithId("13")->node();
  door.SetLocalPose({10, 0, 0}, {}, One);
  // The leaf is 3 m wide around x = 10 and so reaches to 11.5. At 11.4 the way crosses it just
  // inside its edge.
  const auto lets = [] { return Passage::MayGo({11.4f, 0, -1}, {11.4f, 0, 1}); };
  for (const bool open : {false, true}) {
    QueltRecords::Write(*door.Get<RuntimeMadeObject>(), QueltGate::Kind,
                        {{"kind", "door"}, {"admins", "same"}, {"starts", open ? "open" : "closed"}});
    stage.Run(1.5);
    Node& leaf = door.AddChild("Leaf");  // a slow line
    // Closed, the leaf's middle is at a height of 1. A height above 2 shows that it has been
    // lifted out of the way.
    leaf.SetLocalPose({0, 1, 0}, {}, {3, 2, 0.1f});
    leaf.Add<MeshRenderer>().SetMesh(Mesh::Box());
    door.Get<RuntimeMadeObject>()->ContentBuilt();
    stage.Run(0.1);
    EXPECT_EQ(leaf.localPosition().y > 2, open);
    EXPECT_EQ(lets(), open) << "at its edge, too";
    QueltRecords::Change(*door.Get<QueltGate>(), [](GateBlock& block) { block.closeAfter = 300; });
    stage.Frame();
    stage.Frame();
    EXPECT_EQ(leaf.localPosition().y > 2, open) << "while its makers change something else";
    // The next round adds a leaf of its own and must not find this one.
    DestroyNow(leaf);
  }
}

TEST_F(GatesTest, WhoBecomesAHostMayPassAtOnce) {
  Open(R"({"kind":"barrier","size":[4,1.2]})");
  stage.Run(0.2);
  EXPECT_FALSE(Passage::MayGo({0, 0, -2}, {0, 0, 2}));
  // The record doesn't say "admins": "same", so being a host is enough to pass. The barrier itself
  // stays as it was; what changes is for whom it opens, and it has two frames to notice.
  Net::SetInfo(Net::Me(), "hs", "True");  // as the service says it, until that takes it back
  (*Net::PlayerChanged)(Net::Me(), {{"hs", "True"}});
  stage.Frame();
  stage.Frame();
  EXPECT_TRUE(Passage::MayGo({0, 0, -2}, {0, 0, 2}));
}

TEST_F(GatesTest, WhatWasOpenedForAWhileClosesAlsoForWhoIsAway) {
  Open(R"({"kind":"barrier","closeAfter":60})");
  Guest& lena = Come("lena");
  lena.patience = 1000;
  // Opened for one player only, which is why exactly one entry is expected. It has to run out
  // after its 60 s although that player's line is broken by then.
  GateState::Open("31", Net::Find(lena.actor()));
  CatchUp();
  stage.Run(0.5);
  EXPECT_EQ(GateState::OpenFor("31").size(), 1u);
  lena.client->line()->Break();
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(lena.client->place().actor)); }));
  stage.Run(61);
  EXPECT_TRUE(Until([] { return GateState::OpenFor("31").empty(); }));
}

TEST_F(GatesTest, ATurnstileCountsEverybodyWhoGoesThrough) {
  Open(R"({"kind":"turnstile","starts":"open","size":[1,1],"turnstile":{"oneAtATime":false,"closeAfterCount":2}})");
  std::vector<Guest*> two;
  for (const char* name : {"lena", "ben"}) {
    two.push_back(&Meet(name));
    // Their messages can only be matched to a player once each of them is known here.
    ASSERT_TRUE(Until([&] { return two.back()->In() && Net::Find(two.back()->actor()); }));
  }
  const auto ask = [&](Guest& guest, const char* kind, const char* text) {
    guest.client->post.Raise(70, RoomList{kind, text}, Protocol::To::Master);
    CatchUp();
  };
  ask(*two[0], "gate.ts.ask", R"({"id":"31"})");
  ask(*two[1], "gate.ts.ask", R"({"id":"31"})");
  EXPECT_EQ(TurnstileState::Of("31").in.size(), 2u) << "nobody is forgotten";
  // The second report changes nothing: her first one ended her turn, so the count stays at 1 and
  // the turnstile open. Ben's makes it 2, which is closeAfterCount, and it closes for all.
  ask(*two[0], "gate.ts.done", R"({"id":"31","passed":true})");
  ask(*two[0], "gate.ts.done", R"({"id":"31","passed":true})");
  EXPECT_EQ(Gate().PassCount(), 1);
  EXPECT_TRUE(Gate().IsOpenFor());
  ask(*two[1], "gate.ts.done", R"({"id":"31","passed":true})");
  EXPECT_EQ(Gate().PassCount(), 2);
  EXPECT_FALSE(GateState::IsOpenForAll("31", true)) << "so many were to go through";
  // Opening it again starts a new round of two. The next pass is the third in all but the first of
  // this round, so it must not close the turnstile.
  GateState::Open("31");
  CatchUp();
  ask(*two[0], "gate.ts.ask", R"({"id":"31"})");
  ask(*two[0], "gate.ts.done", R"({"id":"31","passed":true})");
  EXPECT_TRUE(Gate().IsOpenFor()) << "as many as before";
}

// A turnstile that is open still lets nobody straight through. Standing before it is enough to be
// let in, without pressing anything; that holds for one pass, and afterwards the way back is shut.
TEST_F(GatesTest, WhoIsLetIntoATurnstileGetsThrough) {
  Open(R"({"kind":"turnstile","starts":"open","size":[1,1],"admins":"same"})");
  stage.Run(0.5);
  const Vector3 before{0, 0, -0.7f}, behind{0, 0, 1.2f};
  EXPECT_FALSE(Passage::MayGo(before, behind)) << "nobody has been let in";
  PlayerMovement::Instance()->changeMyPosition(before);
  EXPECT_TRUE(Until([&] { return Passage::MayGo(before, behind); })) << "people in a headset ask this at each step";
  EXPECT_GT(Walk(1.5), 1);
  EXPECT_TRUE(Until([] { return Gate().PassCount() == 1; }));
  EXPECT_FALSE(Passage::MayGo(behind, before));
}

TEST_F(GatesTest, LearnersOpenNothingThatNoScriptOpens) {
  Open(R"({"kind":"barrier"})");
  Guest& lena = Come("lena");
  // A learner's message asks to open it for all. The barrier starts closed, so it must still be
  // closed once the message has arrived.
  lena.client->post.Raise(70, RoomList{"gate.set", R"({"id":"31","open":true,"who":0})"}, Protocol::To::Master);
  CatchUp();
  EXPECT_FALSE(GateState::IsOpenForAll("31", false));
}

}  // namespace
