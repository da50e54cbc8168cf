// Zones: who is in which, on every device, whatever comes late or drops.
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/zones/GateState.h"
#include "app/activity/zones/Polygon.h"
#include "app/activity/zones/QueltZoneEffects.h"
#include "app/activity/zones/QueltZonePresence.h"
#include "app/activity/zones/ZoneFloorDrawer.h"
#include "app/activity/zones/ZoneHandles.h"
#include "app/activity/zones/ZoneTab.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FadesNear.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/moving/Passage.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/Editing.h"
#include "tests/support/app/LearnersTest.h"
#include "tests/support/app/Walker.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// Checks zones from the stored record up to what people in a room hear and read. The first tests
// need no room: they read blocks, ask regions about points and ways, and pull, fill or square
// outlines. ZonesTest then opens a level with two zones and lets its listeners write what they
// hear into one string, which After empties as it returns it, so an expectation covers only the
// time since the last one. KeepOutTest adds ground and a wall for somebody who walks. Properties
// and room info have to travel, so tests run the stage or poll before they look.
TEST(ZoneBlock, ReadsWhatIsStored) {
  // The result is dereferenced unchecked, so this is only for texts that can be read as a block.
  const auto read = [](const char* text) { return *Record::Read<ZoneBlock>(text, Record::Blocks); };
  const ZoneBlock plain = read("{}");
  EXPECT_TRUE(plain.on);
  EXPECT_EQ(plain.shape.BoxSize(), (Vector3{4, 3, 4}));
  EXPECT_TRUE(plain.Notices("players"));
  EXPECT_FALSE(read(R"({"notices":["objects"]})").Notices("players")) << "a stored list replaces the usual one";
  // An empty list where an object belongs is no failure: the effects keep their usual values, here
  // a fade of 1.5.
  EXPECT_EQ(read(R"({"effects":[]})").effects.ambient.fade, 1.5f);
  EXPECT_EQ(read(R"({"effects":{"message":{"title":"Hall"}}})").effects.message.title.Get("en"), "Hall");
  // Two numbers can't make a box, so the whole size falls back to the usual one instead of mixing
  // 1 and 2 with a default.
  EXPECT_EQ(read(R"({"shape":{"size":[1,2]}})").shape.BoxSize(), (Vector3{4, 3, 4}));
  ZoneShape shape;
  shape.SetBoxSize({1.125f, 2.375f, 3});
  // Stored as width, depth, height, while the vector holds width, height, depth, so 3 moves to the
  // middle. Numbers are rounded to two decimals with halves going to the even digit: 1.125 becomes
  // 1.12 and 2.375 becomes 2.38.
  EXPECT_EQ(shape.size, (std::vector<float>{1.12f, 3, 2.38f}));
}

// An L of x and z pairs: a strip of 4 by 1 and an arm of 1 by 3, with its inner corner at (1, 1).
// Together they cover 4 + 3 = 7.
constexpr const char* Corner = R"({"kind":"floor","height":2,"corners":[[0,0],[4,0],[4,1],[1,1],[1,4],[0,4]]})";

TEST(ZoneRegion, KnowsWhatIsInsideAndWhoPassedThrough) {
  const struct {
    const char* shape;
    Vector3 from, to;
    bool inside, passes;  // where one arrives, and the way there
  } cases[]{
      {"{}", {9, 0, 0}, {2, -0.04f, 2}, true, true},
      {"{}", {9, -0.06f, 0}, {0, -0.06f, 0}, false, false},
      {R"({"size":[4,0.2,3]})", {0, 0, -0.4f}, {0, 0, 0.4f}, false, true},  // a finishing line
      {R"({"size":[4,0.2,3]})", {3, 0, -0.4f}, {3, 0, 0.4f}, false, false},
      {R"({"size":[4,0.2,3]})", {0, 4, -0.4f}, {0, 4, 0.4f}, false, false},
      {R"({"kind":"cylinder","radius":1})", {-5, 1, 0.5f}, {5, 1, 0.5f}, false, true},
      {R"({"kind":"cylinder","radius":1})", {-5, 1, 1.1f}, {5, 1, 1.1f}, false, false},
      {R"({"kind":"sphere"})", {0, 9, 0}, {0, 3.9f, 0}, true, true},
      {R"({"kind":"sphere"})", {0, 9, 0}, {0, 4.1f, 0}, false, false},
      {R"({"kind":"sphere"})", {0, -0.04f, 0}, {0, -0.04f, 0}, false, false},
      {Corner, {3, 0, 3}, {3, 0, 0.5f}, true, true},
      {Corner, {3, 0, 1.5f}, {1.5f, 0, 3}, false, false},  // past the inner corner
      {Corner, {3, 0, 3}, {-3, 0, -3}, false, true},
      {R"({"kind":"floor","corners":[[0,0],[4,0]]})", {1, 0, -1}, {1, 0, 1}, false, false},
      {R"({"kind":"blob"})", {9, 0, 0}, {0, 0, 0}, true, true},
      {"{}", {9, 0, 0}, {std::nanf(""), 0, 0}, false, false},
  };
  // A usual box ends 2 m from its middle, and that edge is still inside. Feet may sink a little
  // below its floor: -0.04 counts as in, -0.06 doesn't. A sphere stands on the ground and gives no
  // such allowance. A kind nobody knows still has a region, while two corners, or a place that is
  // not a number, give neither a stay nor a passage.
  for (const auto& [shape, from, to, inside, passes] : cases) {
    const ZoneRegion region(*Record::Read<ZoneShape>(shape, Record::Blocks));
    EXPECT_EQ(region.Contains(to), inside) << shape << " " << to.x << " " << to.y << " " << to.z;
    // Arriving inside counts as crossing too, so a way that ends in the zone passes as well as one
    // that runs right through it.
    EXPECT_EQ(region.Crossed(from, to), passes) << shape << " " << from.x << " " << from.y << " " << from.z;
  }
  const ZoneRegion corner(*Record::Read<ZoneShape>(Corner, Record::Blocks));
  EXPECT_FLOAT_EQ(corner.Area(), 7);
  // The point is in the arm of the L, 0.1 m from its side at x = 1. A step out must not end in
  // another part of the same shape; where exactly it ends is left open here.
  EXPECT_FALSE(corner.Contains(corner.NearestOutside({0.9f, 0, 3}, 0.45f)));
}

TEST(Polygon, IsFilledByTrianglesWhicheverWayItRuns) {
  const struct {
    std::vector<Vector2> corners;
    size_t triangles;
    float area;
  } cases[]{{{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, 2, 16},
            {{{0, 0}, {2, 0}, {4, 0}, {4, 4}, {0, 4}}, 3, 16},
            {{{0, 0}, {4, 0}, {4, 1}, {1, 1}, {1, 4}, {0, 4}}, 4, 7},
            {{{0, 0}, {1, 0}}, 0, 0}};
  // Taken by value, because the corners are turned round between the two passes.
  for (auto [corners, count, area] : cases) {
    // The second pass runs the same outline the other way round and must give the same count and
    // area.
    for (int way = 0; way < 2; ++way) {
      const auto triangles = Polygon::Triangles(corners);
      float sum = 0;
      for (const auto& [a, b, c] : triangles) {
        const float part = Polygon::Area(std::array{corners[a], corners[b], corners[c]});
        // A flat triangle would slip through the sum, so each needs an area of its own. The corner
        // at (2, 0), in the middle of a straight side, could easily make one.
        EXPECT_GT(part, 0);
        sum += part;
      }
      // An outline of n corners gives n - 2 triangles, so the L with six gives 4; two corners give
      // none.
      EXPECT_EQ(triangles.size(), count);
      EXPECT_FLOAT_EQ(sum, area);
      std::ranges::reverse(corners);
    }
  }
  // This outline crosses itself, so no filling is right. It only has to come to an end with no
  // more than the 4 - 2 triangles of a plain one.
  EXPECT_LE(Polygon::Triangles(std::array<Vector2, 4>{{{0, 0}, {4, 4}, {4, 0}, {0, 4}}}).size(), 2u);
}

TEST(ZoneHandles, PullOneSideAndLeaveTheOther) {
  using H = ZoneHandles::Handle;
  const struct {
    const char* shape;
    H::Kind kind;
    float pulled, size, shift;
  } cases[]{{"{}", H::Width, 1, 5, 0.5f},
            {"{}", H::Depth, -9, 0.3f, -1.85f},
            {"{}", H::Depth, 900, 200, 98},
            {"{}", H::Height, 1.004f, 4, 0},
            {R"({"kind":"cylinder"})", H::Radius, 200, 100, 0},
            {R"({"kind":"floor"})", H::Height, 1, 4, 0}};
  // The shift is how far the middle must move so that the opposite side stays put: half of what
  // the size really changed. Width 4 pulled by 1 gives 5 and 0.5. Depth 4 pulled by -9 stops at
  // 0.3, which is 3.7 less, so -1.85; pulled by 900 it stops at 200, so 98. Height grows from the
  // ground and a radius around the middle, so neither shifts. 4.004 is rounded to 4.
  for (const auto& [text, kind, pulled, size, shift] : cases) {
    ZoneShape shape = *Record::Read<ZoneShape>(text, Record::Blocks);
    const auto handles = ZoneHandles::HandlesOf(shape);
    const auto handle = std::ranges::find(handles, kind, &H::kind);
    ASSERT_NE(handle, handles.end());
    // Resize changes the shape itself and returns the shift, so the size can only be read after
    // it.
    EXPECT_NEAR(ZoneHandles::Resize(shape, *handle, pulled), shift, 0.001f) << text;
    const Vector3 box = shape.BoxSize();
    const float now = kind == H::Radius  ? shape.radius
                      : kind == H::Width ? box.x
                      : kind == H::Depth ? box.z
                                         : shape.Height();
    EXPECT_NEAR(now, size, 0.001f) << text;
  }
}

TEST(ZoneFloorDrawer, SquaresAllSidesOfARoomAndLeavesATriangleItsCorners) {
  using Corners = std::vector<Vector2>;
  // Each side ends up exactly along one axis, and the number of corners stays the same.
  EXPECT_EQ(ZoneFloorDrawer::Squared({{0, 0}, {4, 0.1f}, {4.1f, 3}, {0, 3}}),
            (Corners{{0, 0}, {4.1f, 0}, {4.1f, 3}, {0, 3}}));
  // The results are not just the drawn numbers: the side drawn from x = 3 to 3.1 comes out at 2.9,
  // so compare whole outlines when the squaring changes.
  EXPECT_EQ(ZoneFloorDrawer::Squared({{0, 0}, {6, 0}, {6.1f, 2}, {3, 2.1f}, {3.1f, 4}, {0.1f, 4}}),
            (Corners{{0, 0}, {6, 0}, {6, 2}, {2.9f, 2}, {2.9f, 3.9f}, {0, 3.9f}}));
  // One long slanted side is enough to leave everything as drawn, even the side from (5, 0) to
  // (5.1, 3) that is nearly upright.
  const Corners triangle{{0, 0}, {5, 0}, {5.1f, 3}};
  EXPECT_EQ(ZoneFloorDrawer::Squared(triangle), triangle);
}

TEST(ZoneTab, AShapeThatBecomesAFloorKeepsItsOutline) {
  ZoneBlock block;
  block.shape.SetBoxSize({6, 2, 4});
  ZoneTab::ChangeKind(block, ZoneShape::Floor);
  // Half of width 6 and of depth 4 to each side of the middle; the height of 2 is carried over as
  // it is.
  EXPECT_EQ(block.shape.Corners(), (std::vector<Vector2>{{-3, -2}, {3, -2}, {3, 2}, {-3, 2}}));
  EXPECT_EQ(block.shape.height, 2);
  ZoneBlock ball;
  ball.shape.kind = ZoneShape::Sphere;
  ZoneTab::ChangeKind(ball, ZoneShape::Floor);
  EXPECT_EQ(ball.shape.Corners().size(), 4u);
  // A ball has no corners or height of its own, so it becomes a floor with four corners, as high
  // as the top of the ball.
  EXPECT_EQ(ball.shape.height, 4);
}

// ---- in a room. Zone "21" is a box of 4 m around the origin, whose middle is 10 m to the right for "22".

struct ZonesTest : LearnersTest {
  // Empty until Appear, so a test that never calls it has nobody of its own in a zone.
  Ref<Node> me;
  std::string told;  // what was heard, in order
  std::vector<Guest*> guests;

  // Copies the level's first text so that all other fields hold usable values, then gives it its
  // own id and place. The block is pasted into the properties as it stands, so it must be valid
  // JSON.
  void Add(TP& level, const char* id, const char* x, const char* block) {
    TPTexte words = level.Textes[0];
    words.randomNumber = words.Id = id;
    words.PositionX = x;
    words.PositionZ = words.RotationY = "0";
    words.properties = std::string(R"({"zone":)") + block + "}";
    level.Textes.push_back(words);
  }
  // Enters the room only if the test hasn't done so already, which lets a test bring in guests
  // before there are zones. Listening starts once both zones are present, so whatever happened
  // earlier is not in what was told.
  void Open(const char* first = "{}", const char* second = "{}") {
    TP level = Level();
    Add(level, "21", "0", first);
    Add(level, "22", "10", second);
    if (!Net::Online()) Enter();
    Furnish(level);
    ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && QueltZone::Present().size() == 2; }));
    using P = QueltZonePresence;
    P::LocalEntered->Listen(Action<QueltZone&>([this](auto& zone) { told += "in" + zone.Id() + " "; }));
    P::LocalLeft->Listen(Action<QueltZone&, bool>(
        [this](auto& zone, bool quiet) { told += (quiet ? "dropped" : "out") + zone.Id() + " "; }));
    P::FirstIn->Listen(Action<QueltZone&>([this](auto& zone) { told += "first" + zone.Id() + " "; }));
    P::LastOut->Listen(Action<QueltZone&>([this](auto& zone) { told += "last" + zone.Id() + " "; }));
    P::EveryoneIn->Listen(Action<QueltZone&>([this](auto& zone) { told += "all" + zone.Id() + " "; }));
    // One's own coming is already told as "in", so only others are written here: a guest as actor
    // number, ">" and zone, a thing as in "o:12>21 ". The sign "<" stands for leaving.
    P::Entered->Listen(Action<QueltZone&, const ZoneWho&>([this](auto& zone, auto& who) {
      if (who.player != Net::Me()) told += who.Key() + ">" + zone.Id() + " ";
    }));
    P::Left->Listen(Action<QueltZone&, const ZoneWho&>([this](auto& zone, auto& who) {
      if (who.player != Net::Me()) told += who.Key() + "<" + zone.Id() + " ";
    }));
  }
  // The place is set before the component is added, so that the first look at this person finds
  // them where the test wants them.
  void Appear(Vector3 place) {
    me = stage.Add("Me");
    me->SetPosition(place);
    me->Add<PlayerNetworkSetup>([](PlayerNetworkSetup& setup) { setup.mine = true; });
  }
  // Hides the inherited Come and calls it. Without zones the guest's property is not touched at
  // all, whereas an empty text says that they stand in none.
  Guest& Come(const char* name, const char* zones = nullptr) {
    Guest& guest = *guests.emplace_back(&RoomsTest::Come(name));
    if (zones) Stand(guest, zones);
    return guest;
  }
  // A guest has no body here. Their device would tell its zones as a list of ids in "zn", such as
  // "21,22", so writing that property puts them there; CatchUp then lets it arrive.
  void Stand(Guest& guest, const char* zones) {
    guest.client->SetProperties(guest.client->me(), {{"zn", zones}});
    CatchUp();
  }
  // What happened since the last time.
  std::string After(double seconds) {
    stage.Run(seconds);
    return std::exchange(told, "");
  }
  static QueltZone& Zone(const char* id) { return *QueltZone::Get(id); }
};

TEST_F(ZonesTest, OneLeavesWithPatienceAndIsSeenWhereverOneRuns) {
  Open(R"({"name":"Hall"})", R"({"shape":{"size":[4,0.2,3]}})");
  // Zones are found by name as well as by id, whatever the capitals and the blanks around it; a
  // blank name finds none.
  EXPECT_EQ(&Zone(" hall "), &Zone("21"));
  EXPECT_EQ(QueltZone::Get(" "), nullptr);
  Appear({0, 0, 0});
  EXPECT_EQ(After(0.3), "in21 first21 all21 ") << "the first of all, and everybody";
  EXPECT_EQ(Net::Info(Net::Me(), "zn"), "21");
  me->SetPosition({5, 0, 0});
  // Only 0.2 s outside, which is too short to count as having left. The next stay outside, of 1 s,
  // is long enough.
  EXPECT_EQ(After(0.2), "");
  me->SetPosition({0, 0, 0});
  EXPECT_EQ(After(1), "") << "a step aside is no leaving";
  me->SetPosition({5, 0, 0});
  EXPECT_EQ(After(1), "out21 last21 ");
  me->SetPosition({10, 0, -0.4f});
  // Gives the zones a look at this side of the line. Without it the next place would be joined to
  // the one before, and another way would be checked.
  After(0.2);
  me->SetPosition({10, 0, 0.4f});
  // The zone is 0.2 m deep, so it ends 0.1 m from its middle, and neither z = -0.4 nor 0.4 is in
  // it. Only the way between the two looks crosses it.
  EXPECT_EQ(After(1), "in22 first22 all22 out22 last22 ") << "a finishing line that one runs over";
  (*Passage::BeforeMove)();
  // From z = 0.4 to -8 the straight way runs through the line again. Announcing the move
  // beforehand is what keeps it from counting.
  me->SetPosition({10, 0, -8});
  EXPECT_EQ(After(1), "") << "who is put elsewhere doesn't pass what lies between";
}

TEST_F(ZonesTest, ScriptsThatNameAnyThingHearOfThemToo) {
  Open();
  TestPage page;
  const Variable& visits = page.Add("visits", VariableType::Int);
  const Variable& touches = page.Add("touches", VariableType::Int);
  page.Run({Script("trigger_player_area", {{"action", "Enters"}, {"target", "21"}}, {CountUp("visits")}),
            Script("trigger_collision_on_player_collision", {{"action", "Starts touching"}, {"target", "21"}},
                   {CountUp("touches")})});
  // This place is inside zone 22, which reaches from x = 8 to 12, so a script that ignored its
  // target would count here.
  Appear({9, 0, 0});
  After(1);
  EXPECT_EQ(visits.Int(), 0);
  me->SetPosition({0, 0, 0});
  After(1);
  EXPECT_EQ(visits.Int(), 1);
  EXPECT_EQ(touches.Int(), 1);
}

TEST_F(ZonesTest, AThingThatComesIntoOneTouchesIt) {
  Open();
  TestPage page;
  const Variable& touches = page.Add("touches", VariableType::Int);
  // Each script adds its own power of ten, so the digits of the sum tell which ones ran and how
  // often.
  const auto add = [](int amount) {
    return Block("variables_change_variable", {{"variable", "touches"}, {"amount", amount}});
  };
  const auto pair = [&](const char* first, const char* second, const char* action, int amount) {
    return Script("trigger_collision_on_pair_collision", {{"target1", first}, {"target2", second}, {"action", action}},
                  {add(amount)});
  };
  Node& ball = RuntimeMadeObject::WithId("12")->node();
  // Put into the zone before the scripts start, so that no entering is due for it.
  ball.SetPosition({0, 1, 0});
  page.Run({pair("12", "21", "Enter", 1), pair("21", "12", "Enter", 10), pair("12", "21", "Exit", 100),
            pair("12", "22", "Enter", 1000),
            Script("trigger_collision_on_object_collision", {{"target", "21"}, {"action", "Enter"}}, {add(10000)})});
  After(1.5);
  EXPECT_EQ(touches.Int(), 0) << "it was there before";
  ball.SetPosition({5, 1, 0});
  After(0.5);
  EXPECT_EQ(touches.Int(), 100);
  ball.SetPosition({1, 1, 0});
  After(0.5);
  // The 100 is from leaving before. Coming in adds 1 and 10, as the order of the pair doesn't
  // matter, and 10000 for the zone that takes anything; the 1000 for zone 22 stays out.
  EXPECT_EQ(touches.Int(), 10111);
  ball.SetPosition({5, 1, 0});
  RuntimeMadeObject::WithId("22")->node().SetPosition({0, 0, 0});
  After(0.5);
  // Leaving adds another 100. Zone 22 now lies right over zone 21, which would add 10000 again if
  // zones touched each other.
  EXPECT_EQ(touches.Int(), 10211) << "what only marks a place touches nothing";
}

TEST_F(ZonesTest, ASwitchedOffZoneLetsGoQuietly) {
  Open();
  Appear({0, 0, 0});
  After(0.3);
  ZoneState::SetOn(&Zone("21"), false);
  EXPECT_EQ(Net::RoomInfo("zo.21"), "0");
  // Switching off lets go later than walking out does: after 1 s nothing is heard yet. Switched on
  // again in that time, nobody has left and nobody comes in anew.
  EXPECT_EQ(After(1), "");
  ZoneState::SetOn(&Zone("21"), true);
  EXPECT_EQ(Net::RoomInfo("zo.21"), "") << "as its makers saved it";
  EXPECT_EQ(After(2), "");
  CatchUp();  // else the room may still tell that it is on
  ZoneState::SetOn(&Zone("21"), false);
  EXPECT_EQ(After(2), "dropped21 last21 ");
  ZoneState::SetEffect(&Zone("21"), "voice", true);
  ZoneState::SetEffect(&Zone("21"), "smell", true);
  // "voice" is stored but doesn't work while its zone is off; "smell" is no effect the zones know,
  // so nothing is written for it.
  EXPECT_FALSE(ZoneState::EffectOn(&Zone("21"), "voice"));
  EXPECT_EQ(Net::RoomInfo("zo.21.smell"), "");
  ZoneState::SetOn(&Zone("21"), true);
  EXPECT_TRUE(ZoneState::EffectOn(&Zone("21"), "voice")) << "it was kept";
}

TEST_F(ZonesTest, NobodyIsInAZoneBeforeTheySeeTheRoom) {
  Open();
  // The flag is shared by everything that runs after it, so it has to be set back within the test.
  Quelt::UI::QueltLoadingCover::IsShowing = true;
  Appear({0, 0, 0});
  EXPECT_EQ(After(2), "");
  Quelt::UI::QueltLoadingCover::IsShowing = false;
  EXPECT_EQ(After(0.3), "in21 first21 all21 ");
}

TEST_F(ZonesTest, AnOutlineThatIsDrawnFollowsWhatOthersChange) {
  Open(R"({"shape":{"kind":"floor","height":2,"corners":[[0,0],[4,0],[4,4]]}})");
  ZoneFloorDrawer::Begin(Zone("21"));
  const std::vector<Vector2> theirs{{0, 0}, {6, 0}, {6, 6}, {0, 6}};
  // Changed by somebody else after drawing began with three corners. Finishing must keep these
  // four and not write back the outline it started with.
  QueltRecords::Change(Zone("21"), [&](ZoneBlock& block) { block.shape.SetCorners(theirs); });
  ZoneFloorDrawer::Finish(true);
  EXPECT_EQ(Zone("21").block().shape.Corners(), theirs);
}

TEST_F(ZonesTest, DeleteTakesTheCornerUnderThePointer) {
  Open(R"({"shape":{"kind":"floor","height":2,"corners":[[0,0],[1,0],[1,1],[0,1]]}})");
  Editing editing(true);
  PutBeforeEyes(Zone("21").node());
  ZoneFloorDrawer::Begin(Zone("21"));
  stage.Run(0.5);
  // The corners are measured from the zone's own place, so its corner (0, 0) is seen exactly where
  // the node is.
  const Vector3 seen = Camera::Main()->ToScreen(Zone("21").node().position());
  stage.MoveMouse({seen.x, seen.y});
  stage.Press(Key::Delete);
  // The corner is gone from the block as soon as the key is pressed, before the drawing is
  // finished.
  EXPECT_EQ(Zone("21").block().shape.Corners().size(), 3u);
  ZoneFloorDrawer::Finish(true);
}

TEST_F(ZonesTest, ItsMarkDoesNotAskAZoneThatHasJustBeenTakenAway) {
  Open();
  const Editing editing(true);
  stage.Run(0.1);
  const auto* mark = Zone("21").node().Below<FadesNear>();
  ASSERT_TRUE(mark);
  const auto away = mark->away;  // the mark stays until the frame ends, and fades by it
  // The box ends at x = 2, so this point is 1 m away from it.
  EXPECT_FLOAT_EQ(away({3, 0, 0}), 1);
  // Without a zone in its properties the object stays, but its zone is gone at once. The copied
  // function must notice that and answer with the full value.
  RuntimeMadeObject::WithId("21")->SetElementBlob("{}");
  ASSERT_FALSE(QueltZone::Get("21"));
  EXPECT_EQ(away({3, 0, 0}), FadesNear::Whole);
}

TEST_F(ZonesTest, WhoComesLateSetsNothingOffAgain) {
  Enter();
  // She tells of both zones before they exist here. Once they do, she counts as having been there
  // all along, and no coming is told.
  Guest& lena = Come("lena", "21,22");
  stage.Run(1);  // the zones come long after the first look at people
  Open();
  EXPECT_EQ(After(1), "");
  EXPECT_EQ(QueltZonePresence::CountIn(&Zone("21")), 1);
  Appear({0, 0, 0});
  EXPECT_EQ(After(0.3), "in21 all21 ") << "somebody was there, but not everybody";
  Stand(lena, "22");
  const std::string actor = std::to_string(lena.actor());
  // No "last21", because one is still in the zone oneself.
  EXPECT_EQ(After(0.3), actor + "<21 ");
  lena.client->Leave();
  ASSERT_TRUE(Until([&] { return People() == 1; }));
  // With her gone, the one person left is in zone 21, so everybody is in it again; zone 22 has
  // lost its last.
  EXPECT_EQ(After(0.3), actor + "<22 all21 last22 ");
}

TEST_F(ZonesTest, WhoseLineDropsKeepsTheirZones) {
  Open();
  Appear({0, 0, 0});
  Guest& lena = Come("lena", "22");
  lena.patience = 1000;
  After(1);
  lena.client->line()->Break();
  // She is away but still found among the players. That keeps her place in zone 22, and keeps zone
  // 21 from counting as having everybody.
  ASSERT_TRUE(Until([&] { return Net::IsAway(Net::Find(lena.client->place().actor)); }));
  EXPECT_EQ(After(1), "") << "everybody isn't in while one is missing";
  EXPECT_EQ(QueltZonePresence::CountIn(&Zone("22")), 1);
}

TEST_F(ZonesTest, TheDecidingDeviceFindsThings) {
  // A list of notices replaces the usual one, so zone 21 sees things but no people. That is why
  // stepping into it further down is not told.
  Open(R"({"notices":["objects"]})", R"({"notices":["objects","players"]})");
  stage.Run(0.5);
  Node& lamp = RuntimeMadeObject::WithId("12")->node();
  lamp.SetPosition({0, 1, 0});
  // Things are told as coming and going, but never as the first or last in a zone.
  EXPECT_EQ(After(0.6), "o:12>21 ");
  EXPECT_EQ(QueltZonePresence::ObjectsIn(&Zone("21")), std::vector<std::string>{"12"});
  lamp.SetPosition({10, 1, 0});
  EXPECT_EQ(After(0.6), "o:12<21 o:12>22 ");
  Appear({0, 0, 0});
  EXPECT_EQ(After(0.6), "") << "it notices things alone";
}

TEST_F(ZonesTest, AClosedZoneOpensForAllOrForOne) {
  Open(R"({"effects":{"keepOut":{"on":true,"admins":"same"}}})");
  Appear({0, 0, 0});
  // One stands in the middle of the zone, but as long as it is closed to them they don't count as
  // being in it.
  EXPECT_EQ(After(1), "");
  Guest& lena = Come("lena");
  const RoomPlayer* her = Net::Find(lena.actor());
  GateState::Open("21", her);
  GateState::Open("21", her);
  // Opened twice for her, but listed once, by user id.
  EXPECT_EQ(GateState::OpenFor("21"), std::vector<std::string>{her->userId});
  EXPECT_TRUE(GateState::IsOpenFor("21", her, false));
  EXPECT_EQ(After(1), "");
  GateState::Open("21");
  // Opened for all, it takes in who is already standing there. There is no "all21", since the
  // guest is in no zone.
  EXPECT_EQ(After(0.3), "in21 first21 ");
  GateState::Close("21");
  EXPECT_FALSE(GateState::IsOpenFor("21", her, true)) << "closed for all is closed for each";
  EXPECT_EQ(After(2), "dropped21 last21 ");
}

// Somebody who walks, on a floor with a wall at x = 3.
TEST_F(ZonesTest, ItsMakerReadsWhetherAClosedZoneStartsOpen) {
  Open(R"({"effects":{"keepOut":{"on":true,"starts":"open"}}})", R"({"effects":{"keepOut":{"on":true}}})");
  Editing editing;
  Ref<RuntimeMadeObject> chosen;
  // The hook outlives the test and holds two of its local variables by reference, so it must be
  // replaced before they are gone, as the last line does.
  QueltInspectorTabs::chosen = [&] { return editing ? chosen.Get() : nullptr; };
  editing = true;
  // Both zones are closed by their makers, and only the first starts open. The panel has to tell
  // the two apart in words.
  for (const auto& [id, says] : {std::pair{"21", "zones.effect.keepOut.opened"}, {"22", "zones.effect.keepOut.hint"}}) {
    chosen = RuntimeMadeObject::WithId(id);
    stage.Run(0.5);
    const auto lines = stage.Find("Effect_keepOut/Words").AllBelow<Label>();
    EXPECT_TRUE(std::ranges::any_of(lines, [&](auto* line) { return line->text() == QueltLoc::Get(says); })) << id;
  }
  editing = false;
  stage.Run(0.5);
  QueltInspectorTabs::chosen = [] { return nullptr; };
}

TEST_F(ZonesTest, WhatWasOpenedForOneIsClosedWhenTheyBeginAnew) {
  Open();
  for (const char* gate : {"21", "22"}) GateState::SetFor(gate, Net::AccountOf(Net::Me()), true);
  GateState::SetFor("21", "somebody else", true);
  // With no player given, the question is about whoever sits at this device.
  ASSERT_TRUE(GateState::IsOpenFor("21", nullptr, false));
  NewSession::For(*Net::Me());
  EXPECT_TRUE(Until([] { return !GateState::IsOpenFor("21", nullptr, false) && GateState::OpenFor("22").empty(); }, 5));
  // Only the account that begins anew is taken off the lists; what was opened for others stays.
  EXPECT_EQ(GateState::OpenFor("21"), std::vector<std::string>{"somebody else"});
}

struct KeepOutTest : ZonesTest {
  // The ground's top is at y = 0. The wall is 0.2 m thick, so its near face is at x = 2.9, which
  // leaves 0.9 m between it and the zone's side at x = 2.
  void Walk(Vector3 place) {
    const auto box = [&](Vector3 center, Vector3 size) {
      stage.Add("Block").Add<Collider>([&](Collider& made) { made.SetBox(center, size); });
    };
    box({0, -0.5f, 0}, {40, 1, 40});
    box({3, 1, 0}, {0.2f, 2, 12});
    me = SomebodyWhoWalks(stage, place);
  }
  static constexpr const char* Closed = R"({"effects":{"keepOut":{"on":true,"admins":"same"}}})";
};

TEST_F(KeepOutTest, OneComesBackToWhereOneWasAllowed) {
  Open(Closed, Closed);
  Walk({0, 0, -2.5f});
  int keptOut = 0;
  QueltZoneEffects::KeptOut->Listen(Action<QueltZone&>([&](QueltZone&) { ++keptOut; }));
  EXPECT_FALSE(Passage::MayGo({0, 0, -2.5f}, {0, 0, 0}));
  EXPECT_FALSE(Passage::MayGo({0, 0, -2.5f}, {0, 0, 2.5f})) << "the closed zone lies on the way";
  EXPECT_TRUE(Passage::MayGo({0, 0, 0}, {0, 0, 2.5f})) << "out of it";
  // Puts the walker inside without asking whether they may go there, so the zone itself has to
  // send them back to the last allowed place, at z = -2.5.
  PlayerMovement::Instance()->PlaceAt({0, 0, -1});
  stage.Run(0.6);
  EXPECT_NEAR(me->position().z, -2.5f, 0.05f);
  // Counted once for the whole way back, not once a frame.
  EXPECT_EQ(keptOut, 1);
  // Closed around somebody, beside a wall: this side of it.
  GateState::Open("21");
  PlayerMovement::Instance()->changeMyPosition({1.8f, 0, 0});
  stage.Run(0.3);
  EXPECT_EQ(keptOut, 1);
  // One now stands 0.2 m inside the side at x = 2, so the short way out leads towards the wall. It
  // has to end between the two.
  GateState::Close("21");
  stage.Run(0.8);
  EXPECT_EQ(keptOut, 2);
  EXPECT_FALSE(Zone("21").Contains(MyFeet().value()));
  EXPECT_LT(me->position().x, 2.8f) << "not through the wall";
}

TEST_F(ZonesTest, PeopleOfAZoneTalkAmongThemselves) {
  const char* voices = R"({"effects":{"voice":{"on":true,"group":2}}})";
  Open(voices, voices);
  EXPECT_EQ(ZoneVoices::GroupOf(Zone("21")), 2);
  EXPECT_EQ(ZoneVoices::GroupOf(Zone("22")), 3) << "a copy has a group of its own";
  // Both blocks hold 2, so 3 still counts as free although the copy speaks in it.
  EXPECT_EQ(ZoneVoices::Free(), 3);
  Guest& lena = Come("lena", "22");
  After(0.3);
  EXPECT_TRUE(Until([&] {
    // Empty until the group has been written for her, so the poll goes on until it is there and
    // right.
    const int32_t* group = lena.client->me().properties.Get<int32_t>("vg");
    return group && *group == 3;
  })) << "the service lets her in";
  ZoneState::SetEffect(&Zone("22"), ZoneState::Voice, false);
  // Without the effect the property is removed, not set to a number that means no group.
  EXPECT_TRUE(Until([&] { return !lena.client->me().properties.Get<int32_t>("vg"); }));
}

TEST_F(ZonesTest, WhatOneReadsThereFollowsTheLanguage) {
  Open(R"({"name":"Hall","effects":{"voice":{"on":true,"group":2},"ambient":{"on":true,"sound":"wind.wav"}}})");
  Appear({});
  const auto reads = [&](const char* card, const std::string& words) {
    return Until(
        [&] {
          // Both cards are looked up beside "ZoneVoice". One that isn't there yet counts as not
          // showing the words, so the poll simply goes on.
          const Node* beside = stage.Has("ZoneVoice") ? stage.Find("ZoneVoice").parent() : nullptr;
          const Node* shown = beside ? beside->Child(card) : nullptr;
          const std::vector<Label*> labels = shown ? shown->AllBelow<Label>() : std::vector<Label*>();
          return std::ranges::any_of(labels, [&](const Label* one) { return one->text() == words; });
        },
        5);
  };
  for (const char* language : {"en", "fr"}) {
    // The second round changes the language while the cards are already showing, so they have to
    // rewrite themselves. The expected words are looked up after the change.
    QueltLoc::SetLanguage(language);
    EXPECT_TRUE(reads("ZoneVoice", QueltLoc::Get("zones.voice.here", {"Hall"}))) << language;
    EXPECT_TRUE(reads("ZoneAmbient", QueltLoc::Get("zones.ambient.playing"))) << language;
  }
}

TEST_F(ZonesTest, ARoleCanBeHeardByItsTeamAlone) {
  Open("{}", "{}");
  // Object "11" carries the setup of the players; its role "spy" is heard by the team only.
  RuntimeMadeObject::WithId("11")->SetElementBlob(
      R"({"players":{"roles":[{"id":"spy","does":{"voice":"team"}}],"teams":[{"id":"red"},{"id":"blue"}],
          "assign":{"roles":"host","teams":"host"}}})");
  Guest& lena = Come("lena", "");
  QueltPlayers::Assign(Net::Find(lena.actor()), "spy", "blue", false);
  EXPECT_TRUE(Until([&] {
    const int32_t* group = lena.client->me().properties.Get<int32_t>("vg");
    // Team groups are counted down from the highest number, away from the low ones that zones use.
    // Blue is the second team, so it gets one less than the last.
    return group && *group == VoiceEffect::Last - 1;
  })) << "the service lets her speak there";
}

TEST_F(ZonesTest, AGreetingIsSaidOnce) {
  Open(R"({"effects":{"message":{"on":true,"title":"Hall"},"voice":{"on":true,"group":2}}})",
       R"({"effects":{"message":{"on":true,"line":"Yard","show":"always"}}})");
  const auto read = [&](const char* words) {
    return stage.Has("News") && std::ranges::any_of(stage.Find("News").AllBelow<Label>(false),
                                                    [&](const Label* label) { return label->text() == words; });
  };
  const auto isNamedBeside = [&] { return stage.Has("ZoneVoice") && stage.Find("ZoneVoice").shown(); };
  Own<CreatorUI::Modal> roles = CreatorUI::MakeModal("Roles", "common.close", 1200);
  roles->InPlay();
  roles->Show(true);
  Appear({0, 0, 0});
  // Far longer than a greeting stays, so it must really be waiting for the window and not just
  // have passed unseen.
  stage.Run(20);
  EXPECT_FALSE(read("Hall"));
  roles = nullptr;
  stage.Run(0.5);
  EXPECT_TRUE(read("Hall")) << "who starts there chooses a role first";
  EXPECT_FALSE(isNamedBeside()) << "one name is enough";
  stage.Run(5);
  // Once the greeting is over, the voice card beside it takes over naming the zone.
  EXPECT_TRUE(isNamedBeside());
  me->SetPosition({10, 0, 0});
  stage.Run(5);
  EXPECT_FALSE(read("Hall"));
  me->SetPosition({0, 0, 0});
  stage.Run(0.5);
  // This zone says nothing about how often to greet, so coming back brings no second greeting.
  EXPECT_FALSE(read("Hall"));
  stage.Run(5);
  me->SetPosition({10, 0, 0});
  stage.Run(0.5);
  // The second visit to this zone, which greets every time because it is set to "always".
  EXPECT_TRUE(read("Yard"));
}

TEST_F(ZonesTest, ASmallGreetingWaitsForWindowsToo) {
  Open(R"({"effects":{"message":{"on":true,"title":"Hall","style":"note"}}})", "{}");
  const auto read = [&] {
    // In the style "note" the greeting appears among the toasts and not in the news, so it is
    // looked for there. No toasts at all means it hasn't been said.
    const auto toasts =
        stage.Has("QueltToasts") ? stage.Find("QueltToasts").AllBelow<Label>(false) : std::vector<Label*>();
    return std::ranges::any_of(toasts, [](const Label* label) { return label->text() == "Hall"; });
  };
  Own<CreatorUI::Modal> roles = CreatorUI::MakeModal("Roles", "common.close", 1200);
  roles->InPlay();
  roles->Show(true);
  Appear({0, 0, 0});
  stage.Run(5);
  EXPECT_FALSE(read());
  // Letting go of the window closes it, and the greeting that waited behind it may appear.
  roles = nullptr;
  stage.Run(0.5);
  EXPECT_TRUE(read());
}

}  // namespace
