// Paths, and what travels along them: everybody in the room sees it in the same place.
#include "app/activity/paths/QueltArrival.h"
#include "app/activity/paths/QueltMoves.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPathDrawer.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/paths/QueltRouter.h"
#include "app/activity/paths/RecordedWay.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/NewSession.h"
#include "app/activity/zones/QueltZone.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/world/triggers/WorldPointerListener.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/making/editing/EditTransformWriter.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/physics/Body.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Blocks.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;
using Quelt::Editing::EditPose, Quelt::Editing::EditTransformWriter;

namespace {

// Compares by distance and not by each coordinate. The limit itself no longer counts as near.
void Near(Vector3 a, Vector3 b, float within = 0.001f) {
  EXPECT_LT(Distance(a, b), within) << a.x << " " << a.y << " " << a.z << " / " << b.x << " " << b.y << " " << b.z;
}

TEST(PathLine, PassesThroughItsStops) {
  // The sides are 4, 3 and 5 long, so the open straight line measures 7 and the closed one 12.
  const std::vector<Vector3> stops{{0, 0, 0}, {4, 0, 0}, {4, 0, 3}};
  const struct {
    const char* shape;
    bool closed;
    // A straight line is drawn with one point more than it has spans. A smooth one takes 16 steps
    // for each span and one point to end on: 2 * 16 + 1 = 33, and 3 * 16 + 1 = 49 when closed.
    // "Straight" with a capital isn't the word "straight" and is drawn smooth.
    size_t spans, drawn;
  } cases[]{{"straight", false, 2, 3}, {"straight", true, 3, 4}, {"smooth", false, 2, 33}, {"Straight", true, 3, 49}};
  for (const auto& [shape, closed, spans, drawn] : cases) {
    const PathLine line = PathLine::Build(stops, shape, closed);
    ASSERT_EQ(line.spans().size(), spans) << shape;
    EXPECT_EQ(line.Drawn().size(), drawn) << shape;
    // Each stop lies where the lengths of the spans before it add up to: at 0, 4 and 7 on the
    // straight line.
    float along = 0;
    for (size_t i = 0; i < spans; ++i) {
      Near(line.PositionAt(along), stops[i]);
      along += line.spans()[i].Length();
    }
    // Beyond its end a line stays at its end. The closed one stops at its first stop again; at 13
    // of 12 metres it doesn't begin another round, which would be at (1, 0, 0).
    Near(line.PositionAt(along + 1), closed ? stops[0] : stops[2]);
    EXPECT_GE(line.Length(), closed ? 11.999f : 6.999f) << "no way is shorter than the straight one";
  }
  EXPECT_FLOAT_EQ(PathLine::Build(stops, "straight", true).Length(), 12);
  // Two stops can't enclose anything, so the wish to close them is ignored. No stops at all give
  // the origin, and a single stop is its own position however far along one asks.
  EXPECT_FALSE(PathLine::Build({{0, 0, 0}, {1, 0, 0}}, "smooth", true).closed());
  EXPECT_EQ(PathLine::Build({}, "smooth", true).PositionAt(3), Vector3());
  EXPECT_EQ(PathLine::Build({{1, 2, 3}}, "smooth", false).PositionAt(3), (Vector3{1, 2, 3}));
}

TEST(PathLine, LooksWhereItGoes) {
  // The first span climbs sideways, the second has no level part to take a heading from, and the
  // third has no length, as its stops are the same. Its position must come out without dividing by
  // that length.
  const PathLine line = PathLine::Build({{0, 0, 0}, {2, 5, 0}, {2, 9, 0}, {2, 9, 0}}, "straight", false);
  EXPECT_EQ(line.spans()[0].At(1).heading, Right);    // level, though it climbs
  EXPECT_EQ(line.spans()[1].At(1).heading, Forward);  // straight up
  EXPECT_EQ(line.spans()[2].At(0).position, (Vector3{2, 9, 0}));
}

// After its place each stop has the seconds it waits, the pace of the way that leaves it, and
// where to face. The way from the second stop is 4 m at pace 2 and so takes 2 s. All in all it is
// 2 + 4 + 2 + 5 = 13 s.
MoveState Walk(const char* repeat) {
  MoveState state;
  state.speed = 1;
  state.shape = "straight";
  state.repeat = repeat;
  state.stops = {{{{0, 0, 0}}, 2}, {{{4, 0, 0}}, 0, 2}, {{{4, 0, 4}}, 5, 1, 90}};
  return state;
}

// Waits 2 s, travels 4 s, turns, travels 2 s at twice the pace, waits 5 s.
TEST(MovePlan, SaysWhereAThingIsAtAnyTime) {
  // At 7 s, 2 s of waiting and 4 s of travel are over, and one second at 2 m/s leads to (4, 0, 2).
  // Back and forth takes 19 s: 13 s there, 2 s and 4 s back. So 19 + 4 is one lap, the wait of 2 s
  // and 2 m of the way. The last case is a million laps on, where a float could no longer tell
  // single seconds apart.
  const struct {
    const char* repeat;
    double seconds;
    Vector3 at;
    bool waits;
    int stop, laps;
  } cases[]{{"once", 1, {0, 0, 0}, true, 0, 0},           {"once", 4, {2, 0, 0}, false, 0, 0},
            {"once", 7, {4, 0, 2}, false, 1, 0},          {"once", 9, {4, 0, 4}, true, 2, 0},
            {"once", 5000, {4, 0, 4}, true, 2, 0},        {"loop", 13 + 4, {2, 0, 2}, false, 2, 0},
            {"pingpong", 14, {4, 0, 2}, false, 2, 0},     {"pingpong", 17, {2, 0, 0}, false, 1, 0},
            {"pingpong", 19 + 4, {2, 0, 0}, false, 0, 1}, {"pingpong", 19e6 + 4, {2, 0, 0}, false, 0, 1000000}};
  for (const auto& [repeat, seconds, at, waits, stop, laps] : cases) {
    SCOPED_TRACE(std::string(repeat) + " " + std::to_string(seconds));
    const MovePlan plan = MovePlan::Build(Walk(repeat));
    const MovePlan::Pose pose = plan.At(seconds);
    // The stop is the last one that was reached, counted from 0, also on the way back: at 14 s it
    // is still 2, and from 15 s on it is 1.
    const MovePlan::Stage reached = plan.Reached(seconds);
    if (std::string_view(repeat) != "loop") Near(pose.position, at, 0.01f);
    EXPECT_EQ(pose.waiting, waits);
    EXPECT_EQ(reached.stop, stop);
    EXPECT_EQ(reached.laps, laps);
  }
  EXPECT_EQ(MovePlan::Build(Walk("once")).Total(), 13);
  // It arrives after 8 s and waits until 13, so at 10 s it already faces the way its last stop
  // asks for.
  EXPECT_EQ(MovePlan::Build(Walk("once")).At(10).face, 90);
}

TEST(MovePlan, GoesToItsFirstStopBefore) {
  MoveState state = Walk("once");
  // The lead is the way to the first stop, here 3 m at speed 1. The first two places are the same,
  // which must add neither time nor trouble. With the 13 s of the walk that makes 16.
  state.lead = {{{0, 0, -3}}, {{0, 0, -3}}, {{0, 0, 0}}};
  MovePlan plan = MovePlan::Build(state);
  Near(plan.At(1).position, {0, 0, -2});
  // On the lead no stop has been reached, hence -1, and progress along the path stays at 0.
  EXPECT_EQ(plan.Reached(1).stop, -1);
  EXPECT_EQ(plan.Progress(2), 0);
  EXPECT_EQ(plan.Total(), 16);
  // For GoTo the lead is the whole journey. Progress now counts along it, 1.5 of 3 s being half,
  // and at 4 s the thing has arrived and waits.
  state.kind = MoveState::GoTo;
  plan = MovePlan::Build(state);
  EXPECT_FLOAT_EQ(plan.Progress(1.5), 0.5f);
  EXPECT_TRUE(plan.At(4).waiting);
  // 3 m at a hundredth of the speed take 300 s. No limit may shorten that.
  state.pace = 0.01f;
  EXPECT_NEAR(MovePlan::Build(state).Total(), 300, 0.01) << "so long it was told to take";
  EXPECT_FALSE(MovePlan::Build(MoveState()).At(1).step);
}

TEST(MoveState, IsReadWhateverPeersSend) {
  MoveState state = Walk("loop");
  state.path = "77";
  state.anims = {std::nullopt, "@sit"};
  const auto read = MoveState::Read(state.Write());
  ASSERT_TRUE(read);
  EXPECT_EQ(read->Write(), state.Write());
  EXPECT_EQ(read->stops[2].face, 90);
  // What is not the case is left out of the text and not written as false.
  EXPECT_FALSE(ReadJson(state.Write())->contains("paused"));
  // One bad value refuses the whole state, whether it is no JSON, has the wrong type or is out of
  // range. 1e38 would still fit into a float, but its square would not, and it is refused as well.
  for (const char* text : {"", "what", R"({"stops":[["a",1,2]]})", R"({"lead":[[1e99,1,2]]})",
                           R"({"lead":[[1e38,1,2]]})", R"({"t0":"x"})"})
    EXPECT_FALSE(MoveState::Read(text)) << text;
  // Short entries are read as far as they go. Two numbers are too few for a place, so that stop is
  // at the origin, and a pace that isn't given is 1.
  const auto brief = MoveState::Read(R"({"stops":[[1,2],[1,2,3]]})");
  ASSERT_TRUE(brief);
  EXPECT_EQ(brief->stops[0].at, Vector3());
  EXPECT_EQ(brief->stops[1].pace, 1);
}

// ---- in a room: "24" is a path, "25" a point where it stops, "12" a lamp that travels

constexpr const char* ThePath =
    R"({"path":{"name":"Round","shape":"straight","repeat":"pingpong","stops":[{"pos":[0,1,0]},{"point":"25"}]}})";

struct Ways : testing::Test {
  static TP Level() {
    TP level = ElementsTest::Level();
    // Each new element is a copy of the level's first text with another id, other properties and
    // another x. The id has to go into both fields.
    const auto add = [&](const char* id, const char* properties, const char* x) {
      TPTexte words = level.Textes[0];
      words.randomNumber = words.Id = id;
      words.properties = properties;
      words.PositionX = x;
      level.Textes.push_back(words);
    };
    add("24", ThePath, "0");
    add("25", R"({"spawnpoint":true})", "20");
    return level;
  }
  // The order of these two matters. Members are made in the order they stand in, and the other
  // device needs the address and the scene of the space. It also goes first at the end, while the
  // service is still there.
  OwnSpace space{Level()};
  OtherDevice other{space.service.address(), space.scene};

  std::string There(const std::string& command) { return other.Ask(command, space); }
  // Looked up at each call, because an element may be deleted and brought back during a test and a
  // kept reference would then point at nothing. The element has to exist when this is called.
  static Node& Lamp() { return RuntimeMadeObject::WithId("12")->node(); }
  static float Here() { return Lamp().position().x; }
  // The answer takes a moment.
  void InStep() {
    // The lamp travels on while the other device is asked, so its answer has to lie between the
    // place before and the place after. From 3.0 to 3.2, anything between 2.85 and 3.35 will do.
    // The smaller and the larger are taken because the lamp may be going either way.
    const float before = Here(), there = std::stof(There("at 12")), after = Here();
    EXPECT_GT(there, std::min(before, after) - 0.15f);
    EXPECT_LT(there, std::max(before, after) + 0.15f);
  }
  void SendOff() {
    QueltMoves::Follow(Lamp(), *QueltPaths::Get("round"), "", 1, Audience::Everyone, nullptr, false).Forget();
    ASSERT_TRUE(space.Until([] { return Here() < 2; }, 15)) << "on its way to the first stop";
  }
};

TEST_F(Ways, EverybodySeesAThingInTheSamePlace) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(QueltPoints::Get("25")) << "places of arrival from before there were points";
  EXPECT_TRUE(QueltPoints::Get("25")->block().spawn);
  EXPECT_NEAR(QueltPaths::Get("24")->Length(), 20, 1.1);
  SendOff();
  // The other device enters when the lamp is already on its way, so it can't have seen the start
  // and has to work out the place from what the room knows.
  ASSERT_EQ(There("enter"), "there");  // later
  ASSERT_TRUE(space.Until([&] { return std::stof(There("at 12")) < 2; }, 10));
  InStep();
  QueltMoves::Pause(Lamp());
  space.Until([] { return false; }, 0.3);
  // Read after the pause has had time to settle. The comparison further down is exact: while the
  // other device is being asked, the lamp may not creep on at all.
  const float rests = Here();
  InStep();
  EXPECT_EQ(Here(), rests);
  QueltMoves::Resume(Lamp());
  // On a way that goes back and forth the lamp may leave in either direction, so only the distance
  // counts.
  ASSERT_TRUE(space.Until([&] { return std::abs(Here() - rests) > 0.3f; }, 5));
  InStep();
  QueltMoves::Stop(Lamp());
  space.Until([] { return false; }, 0.3);
  InStep();
  EXPECT_TRUE(QueltMover::Of(Lamp()).Current()->done);
  // Play has moved the lamp, but the stored scene still has the place the level began with.
  EXPECT_EQ(space.Saved().Lumieres[0].PositionX, Level().Lumieres[0].PositionX);
}

TEST_F(Ways, WhoTakesAThingIntoTheirHandStopsIt) {
  ASSERT_TRUE(space.Enter());
  ASSERT_EQ(There("enter"), "there");
  SendOff();
  auto* pose = Lamp().Get<QueltNetworkTransform>();
  // The hand needs authority over the lamp before it can move it for everybody. As long as it is
  // missing, each look asks for it again, and the comma makes that look count as not yet.
  ASSERT_TRUE(
      space.Until([&] { return pose->HasAuthority() || (Lamp().Get<NetView>()->view().AskForIt(), false); }, 5));
  pose->SetHeld(true);
  pose->MoveTo({-5, 2, 0}, {}, One);
  ASSERT_TRUE(space.Until([&] { return std::abs(std::stof(There("at 12")) + 5) < 0.01f; }, 5)) << There("at 12");
  // Half a second in which the path could pull the lamp away, if holding it didn't stop the
  // journey on both devices.
  space.Until([] { return false; }, 0.5);
  EXPECT_EQ(Here(), -5) << "it stays in the hand";
  EXPECT_EQ(std::stof(There("at 12")), -5);
  pose->SetHeld(false);
  ASSERT_TRUE(space.Until([] { return Here() > -1; }, 5)) << "it goes on from where it was";
  space.Until([] { return false; }, 0.5);
  InStep();
}

TEST_F(Ways, ScriptsSendThingsOffAndHearWhereTheyAre) {
  ASSERT_TRUE(space.Enter());
  TestPage page;
  Variable& stops = page.Add("stops", VariableType::Int);
  Variable& ends = page.Add("ends", VariableType::Int);
  Variable& after = page.Add("after", VariableType::Int);
  const auto count = [](const char* key) {
    return Blocks{Block("variables_change_variable", {{"variable", key}, {"amount", 1}})};
  };
  // Scripts count stops from 1, so n 2 is the stop at point 25, at x 20. "Once" replaces the back
  // and forth that the path asks for, which is why each trigger may fire a single time.
  page.Run({Script("trigger_reaches_stop", {{"target", "12"}, {"path", "24"}, {"n", 2}}, count("stops")),
            Script("trigger_finishes_path", {{"target", "12"}, {"path", "24"}}, count("ends")),
            AtStart({Block("paths_follow", {{"target", "12"}, {"path", "Round"}, {"repeat", "Once"}, {"pace", 50}}),
                     count("after")[0]})});
  // This count comes after the block that follows the path. When it reaches 1 the lamp has to be
  // at the end already, so the block must hold up its script until the arrival.
  ASSERT_TRUE(space.Until([&] { return after.Int() == 1; }, 8))
      << stops.Int() << ends.Int() << " " << Here()
      << (QueltMover::Of(Lamp()).Current() ? QueltMover::Of(Lamp()).Current()->Write() : "none");
  EXPECT_EQ(stops.Int(), 1);
  EXPECT_EQ(ends.Int(), 1);
  EXPECT_NEAR(Here(), 20, 0.01f);
  EXPECT_EQ(ValueReporters::Find("reporter_path_progress")(nullptr, "12"), 100);
}

TEST_F(Ways, AThingThatIsSentOnAsItArrivesWalksThere) {
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  RuntimeMadeObject& picture = *RuntimeMadeObject::WithId("13");
  picture.node().SetPosition({5, 1, 0});
  picture.SetElementBlob(R"({"point":{}})");
  // The script has to be listening before a click can reach it. Until then the listener may be
  // missing altogether, so it is looked for anew each time and may be null.
  const auto words = [] { return RuntimeMadeObject::WithId("11")->node().Get<WorldPointerListener>(); };
  for (const char* audience : {"All users connected", "User who triggered event"}) {
    SCOPED_TRACE(audience);
    // Each journey takes one second, and with "Wait" the next block begins on arrival. So the
    // second journey is sent off at the very moment the first one ends.
    const auto go = [&](const char* point) {
      return Block("paths_go_to",
                   {{"target", "12"}, {"point", point}, {"seconds", 1}, {"audience", audience}, {"wait", "Wait"}});
    };
    TestPage page;
    const Variable& arrived = page.Add("arrived", VariableType::Int);
    page.Run({Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", "11"}},
                     {go("25"), CountUp("arrived"), go("13"), CountUp("arrived")})});
    ASSERT_TRUE(space.Until([&] { return words() && words()->HasClick(); }));
    words()->Clicked();
    ASSERT_TRUE(space.Until([&] { return arrived.Int() > 0; }, 5));
    // Still 1, as the second journey has only begun. It covers 15 m in a second, so within 2 m of
    // x 20 means that hardly more than a tenth of a second has gone by. A lamp that jumped would
    // be at 5 already.
    EXPECT_EQ(arrived.Int(), 1);
    EXPECT_NEAR(Here(), 20, 2);
    ASSERT_TRUE(space.Until([&] { return arrived.Int() == 2; }, 5));
    EXPECT_NEAR(Here(), 5, 0.1f);
  }
}

// The room remembers where the lamp was sent. That is nothing for its makers to save.
TEST_F(Ways, StopsKeepTheirNumbersWhereverAThingBegins) {
  ASSERT_TRUE(space.Enter());
  // At x 17 the lamp is nearer to the second stop, at 20, than to the first, at 0. It joins the
  // path there and goes through it backwards, but the stops are still reported by their places in
  // the path: 2, then 1.
  Lamp().Get<QueltNetworkTransform>()->MoveTo({17, 1, 0}, {}, One);
  std::vector<int> stops;
  QueltMover::StopReached->Listen(
      Action<Node&, const std::string&, int, bool>([&](Node&, auto&, int stop, bool) { stops.push_back(stop + 1); }));
  QueltMoves::Follow(Lamp(), *QueltPaths::Get("round"), "once", 10, Audience::Everyone, nullptr, true).Forget();
  EXPECT_TRUE(space.Until([&] { return stops.size() == 2; }, 10));
  EXPECT_EQ(stops, (std::vector<int>{2, 1}));
}

TEST_F(Ways, WhoComesLaterFindsNoChangeInWhatPlayHasMoved) {
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  QueltMoves::GoTo(Lamp(), *QueltPoints::Get("25"), {.pace = 50}, Audience::Everyone, nullptr).Forget();
  ASSERT_TRUE(space.Until(
      [] { return QueltMover::Of(Lamp()).Current() && QueltMover::Of(Lamp()).Current()->done && Here() > 19; }, 15));
  // Leaving and coming back loads the stored scene again, where the lamp is at its old place. What
  // the room remembers then takes it to the point.
  ASSERT_TRUE(space.GoHome());
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return Here() > 19; }, 10));
  // Time for a change to be noticed, if the place that came from the room were mistaken for an
  // edit. An empty list right away would prove little.
  space.Until([] { return false; }, 1.5);
  EXPECT_TRUE(QueltSceneChanges::Ensure().Entries().empty());
}

TEST_F(Ways, WhatIsDeletedAndBroughtBackGoesOnItsWay) {
  ASSERT_TRUE(space.Enter());
  SendOff();
  RuntimeMadeObject::WithId("12")->OnClickDelete();
  ASSERT_TRUE(space.Until([] { return !RuntimeMadeObject::WithId("12"); }, 5));
  QueltEditPresenter::Ensure().UndoOnce();
  // Undo brings the element back under its old id. Nothing sends it off again, so it can only be
  // moving because its journey was kept.
  ASSERT_TRUE(space.Until([] { return RuntimeMadeObject::WithId("12") != nullptr; }, 10));
  EXPECT_TRUE(space.Until([] { return QueltMover::Of(Lamp()).IsMoving(); }, 3));
}

TEST_F(Ways, ALiftGoesDownAsFarAsItWentUp) {
  ASSERT_TRUE(space.Enter());
  Lamp().Get<QueltNetworkTransform>()->MoveTo({0, 1, 2}, {}, One);
  // Ground gives the floor under the lamp, which floats somewhat above it. That height is kept on
  // the way: over a floor at 0, a lamp at 1 that is sent to 3 ends at 4, and sent to 0 it is at 1
  // again.
  const Vector3 below = Lamp().position(), floor = QueltMoves::Ground(below, &Lamp());
  ASSERT_GT(below.y, floor.y) << "it floats above a floor";
  for (const float up : {3.0f, 0.0f}) {
    QueltMoves::GoTo(Lamp(), floor + Up * up, {.seconds = 0.3f}, Audience::Everyone, nullptr).Forget();
    EXPECT_TRUE(space.Until([&] { return std::abs(Lamp().position().y - below.y - up) < 0.01f; }, 3))
        << Lamp().position().y - below.y;
    // The lamp may be within a centimetre of its goal before the move counts as done. The next one
    // is sent off only after that.
    ASSERT_TRUE(space.Until([] { return QueltMover::Of(Lamp()).Current()->done; }, 3));
  }
}

// Its scripts begin before the room has said what it is.
TEST_F(Ways, ACopyTravelsUnderOneName) {
  ASSERT_TRUE(space.Enter());
  TestPage page;
  page.Run({Script("events_when_start_as_clone", {}, {Block("paths_follow", {{"target", "12"}, {"path", "Round"}})}),
            AtStart({Block("control_create_clone", {{"target", "12"}})})});
  const auto moves = [] { return QueltCreatorNet::RoomInfoStartingWith("mv."); };
  ASSERT_TRUE(space.Until([&] { return !moves().empty(); }, 5));
  // The room keeps each journey under "mv." and the id of its element, so without the first three
  // characters the key is the id of the copy.
  RuntimeMadeObject* copy = RuntimeMadeObject::WithId(moves()[0].first.substr(3));
  ASSERT_TRUE(copy) << moves()[0].first;
  ASSERT_TRUE(space.Until([&] { return copy->MadeByPlay(); }, 5));
  QueltMoves::Pause(copy->node());
  space.Until([] { return false; }, 0.3);
  // Pausing writes the journey again. If the copy had another name by now, that would leave a
  // second entry beside the first.
  EXPECT_EQ(moves().size(), 1u);
}

TEST_F(Ways, APathMayLoseItsStopsBeforeItIsTaken) {
  ASSERT_TRUE(space.Enter());
  auto* pose = Lamp().Get<QueltNetworkTransform>();
  // As long as the lamp is held it doesn't set out, which leaves time to take the stops out of the
  // path. Once it is let go there is nowhere to go, and no move may remain.
  pose->SetHeld(true);
  QueltMoves::Follow(Lamp(), *QueltPaths::Get("24"), "", 1, Audience::Everyone, nullptr, true).Forget();
  QueltRecords::Write(*RuntimeMadeObject::WithId("24"), QueltPath::Kind, Json{{"name", "Empty"}});
  ASSERT_TRUE(space.Until([] { return QueltPaths::Get("24")->block().stops.empty(); }, 5));
  pose->SetHeld(false);
  space.Until([] { return false; }, 0.6);
  EXPECT_FALSE(QueltMover::Of(Lamp()).Current());
}

// By its handles, and as a copy. A stop at a point stays there.
TEST_F(Ways, StopsGoWhereTheirPathIsPut) {
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter& mode = QueltEditPresenter::Ensure();
  mode.Session().SetEditing(true);
  QueltPath& path = *QueltPaths::Get("24");
  const std::vector<Vector3> before = path.StopPositions();
  auto* target = path.node().Get<QueltEditTarget>();
  target->Claim();
  ASSERT_TRUE(space.Until([&] { return target->CanWrite(); }, 5));
  path.FollowFirstStop();
  EditTransformWriter hand;
  // Each pose is reckoned from where the hand took hold, not from the last pose. One metre and
  // then two therefore end 2 m from the start, not 3.
  hand.Begin(target);
  for (const float along : {1.0f, 2.0f}) {
    EditPose pose = hand.Grabbed;
    pose.Position += Forward * along;
    hand.Apply(pose);
    space.stage.Frame();
  }
  hand.End();
  const auto first = [&](const QueltPath& one) { return one.StopPositions()[0]; };
  ASSERT_TRUE(space.Until([&] { return Distance(first(path), before[0] + Forward * 2) < 0.01f; }, 5));
  // The second stop belongs to point 25 and not to the path, so it stays when the path is moved.
  Near(path.StopPositions()[1], before[1]);
  Near(path.node().position(), first(path), 0.1f);
  space.Until([] { return false; }, 1);  // an entry for undo

  const Task<Ref<Node>> copying = path.element().CloneObjectAt(path.node().position() + Right * 3);
  ASSERT_TRUE(space.Until([&] { return copying.Done() && QueltPaths::All().size() == 2; }, 10));
  Near(first(*copying.Result()->Get<QueltPath>()), first(path) + Right * 3, 0.01f);

  space.Until([] { return false; }, 1);
  mode.UndoOnce();  // the copy
  EXPECT_TRUE(space.Until([] { return QueltPaths::All().size() == 1; }, 5));
  // The second undo takes back the whole drag. The stop returns to where it was before, not to the
  // metre in between, so both steps of the hand are one entry.
  mode.UndoOnce();
  EXPECT_TRUE(space.Until([&] { return Distance(first(path), before[0]) < 0.01f; }, 5));
  EXPECT_TRUE(space.Until([&] { return Distance(path.node().position(), before[0]) < 0.1f; }, 5));
}

TEST(DrawnPath, EachStopIsOneStepOfUndo) {
  OwnSpace space{Ways::Level()};
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter& mode = QueltEditPresenter::Ensure();
  mode.Session().SetEditing(true);
  const QueltPath& path = *QueltPaths::Get("24");
  const size_t before = path.block().stops.size();
  QueltPathDrawer::Begin(*QueltPaths::Get("24"), QueltPathDrawer::Mode::Click);
  space.Until([] { return false; }, 1);
  for (const float across : {0.5f, 0.6f, 0.7f}) {
    // The clicks are placed by share of the screen, so they fit any size, and far enough apart to
    // be three stops.
    space.stage.ClickAt(Screen::Size() * Vector2{across, 0.35f});
    space.stage.Run(0.1);
  }
  ASSERT_EQ(path.block().stops.size(), before + 3);
  mode.UndoOnce();
  // The path has 2 stops and 3 are drawn. One undo leaves 4, and not the 2 it had before the
  // drawing began.
  EXPECT_TRUE(space.Until([&] { return path.block().stops.size() == before + 2; }, 5)) << path.block().stops.size();
  QueltPathDrawer::End();
}

// Everybody finds a place of their own without asking the others.
TEST_F(Ways, WhoLooksAtAPointReadsWhatNeedsIt) {
  ASSERT_TRUE(space.Enter());
  const QueltPoint& point = *QueltPoints::Get("25");
  ASSERT_EQ(QueltPaths::UsedBy(point).size(), 1u) << "the path that stops there";
  RuntimeMadeObject& tasks = *RuntimeMadeObject::WithId("11");
  // A task that sends people to the point needs it as much as a path does. It is listed after the
  // path, by the name of the element it belongs to.
  tasks.SetElementBlob(R"({"objectives":{"tasks":[{"id":"go","do":{"kind":"reach","target":"25"}}]}})");
  ASSERT_EQ(QueltPaths::UsedBy(point).size(), 2u);
  EXPECT_EQ(QueltPaths::UsedBy(point)[1], tasks.myName);
}

TEST_F(Ways, AMarkStandsInNobodysWay) {
  ASSERT_TRUE(space.Enter());
  auto& session = QueltEditPresenter::Ensure().Session();
  ASSERT_TRUE(space.Until([&] {  // their rights may still be on their way
    session.SetEditing(true);
    return QueltPoints::Get("25")->node().Child("PointMarker");
  }));
  QueltPoint& point = *QueltPoints::Get("25");
  const Vector3 here = point.Position();
  // The floor part shows when the person and the eye are both far off. Either of them coming close
  // hides the mark, and being selected outweighs both and brings out the body too.
  const struct {
    const char* what;
    float person, eye;  // metres away
    bool selected, ground, body;
  } cases[]{{"it lies on the floor", 5, 8, false, true, false},
            {"right before the eye", 5, 1, false, false, false},
            {"somebody stands there", 0, 8, false, false, false},
            {"it is selected", 0, 8, true, true, true}};
  for (const auto& [what, person, eye, selected, ground, body] : cases) {
    PlayerMovement::Stand(here + Right * person, 0);
    QueltViewer::Camera()->node().SetPosition(here + Up * 0.5f - Forward * eye);
    selected ? session.Select(point.node().Get<QueltEditTarget>(), 0) : session.Deselect();
    // The mark is looked up from the point down at each look. A part that is missing counts as
    // hidden, just like one that is switched off.
    const auto shows = [](const char* part) {
      const QueltPoint* mark = QueltPoints::Get("25");
      const Node* marker = mark ? mark->node().Child("PointMarker") : nullptr;
      const Node* shown = marker ? marker->Child(part) : nullptr;
      return shown && shown->active();
    };
    EXPECT_TRUE(space.Until([&] { return shows("Ground") == ground && shows("Body") == body; }, 5)) << what;
  }
}

// Whoever edits right there, or inside of them, sees the space.
TEST_F(Ways, MarksOfAreasAndPathsFadeBeforeTheEye) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] {
    QueltEditPresenter::Ensure().Session().SetEditing(true);
    return QueltPaths::Get("round")->node().Child("PathDrawing");
  }));
  const Vector3 here{40, 0, 0};
  const struct {
    const char *what, *block, *drawing;
  } cases[]{{"a zone", R"({"zone":{"shape":{"size":[12,12,3]}}})", "ZoneVolume"},
            {"a wall", R"({"gate":{"kind":"wall"}})", "Wall"}};
  for (const auto& [what, block, drawing] : cases) {
    RuntimeMadeObject& element = *RuntimeMadeObject::WithId("11");
    element.SetElementBlob(block);
    space.Move("11", here);
    // Half a metre before the middle of the area, at the height of somebody's eyes, its drawing
    // has to be gone. From twelve metres above it is solid.
    for (const auto& [eye, seen] : {std::pair(here + Vector3{0, 1.6f, -0.5f}, false), {here + Up * 12, true}}) {
      QueltViewer::Camera()->node().SetPosition(eye);
      // Reads how solid the drawing is from the colour that is set over its material. Without such
      // a colour it is fully solid, 1. Where nothing is set or drawn yet the answer is -1, which
      // matches neither case, so the wait goes on.
      const auto solid = [&] {
        const Node* part = element.node().Find(drawing);
        const Overrides* values = part ? part->Below<Renderer>()->OverridesOf(-1) : nullptr;
        const Vector4* share = values ? values->Get("_Color") : nullptr;
        return !values ? -1 : share ? share->w : 1.0f;
      };
      EXPECT_TRUE(space.Until([&] { return solid() == (seen ? 1 : 0); }, 5)) << what << " " << solid();
    }
  }
}

TEST_F(Ways, PeopleArriveOnPointsAndAroundThem) {
  ASSERT_TRUE(space.Enter());
  QueltPoint* point = QueltPoints::Get("25");
  EXPECT_EQ(QueltArrival::Choose(0, 1).point, point);
  // People are spread over places around a point. Number 5 gets place 5, while 12 comes round to
  // place 0 again.
  EXPECT_EQ(QueltArrival::Choose(5, 6).slot, 5);
  EXPECT_EQ(QueltArrival::Choose(12, 13).slot, 0);
  EXPECT_FALSE(QueltArrival::Choose(0, 1, true).point);
  std::vector<Vector3> places;
  for (int slot = 0; slot < QueltArrival::Slots; ++slot) {
    places.push_back(QueltArrival::Around(Vector3{0, 0, 0}, 0, slot));
    // Each new place is compared with all those before it. Adding 1 to i leaves out the new place
    // itself.
    for (size_t i = 0; i + 1 < places.size(); ++i) EXPECT_GT(Distance(places[i], places.back()), 0.9f);
  }
  // Where it is meant for some, others still get in.
  const auto allow = [](const char* roles) {
    RuntimeMadeObject::WithId("12")->SetElementBlob(R"({"players":{"roles":)" + std::string(roles) + "}}");
  };
  allow(R"([{"id":"teacher"}])");
  ASSERT_TRUE(space.Until([] { return QueltPlayers::Setup().Role("teacher") != nullptr; }));
  PointBlock block = point->block();
  block.roles = {"teacher"};
  point->Save(block);
  EXPECT_EQ(QueltArrival::Choose(0, 1).point, point);
  EXPECT_FALSE(QueltArrival::Choose(0, 1, true).point);
  // Only actor 3 counts as a teacher here. Choose(0, 1, true) found no point above, and Choose(2,
  // 3, true) now gets the one for teachers.
  Audience::Membership = [](const Audience& group, int32_t actor) { return group.Id == "teacher" && actor == 3; };
  EXPECT_EQ(QueltArrival::Choose(2, 3, true).point, point);

  // It is for everybody again once there is no such role any more.
  RuntimeMadeObject::WithId("11")->SetElementBlob(R"({"point":{"spawn":true}})");
  ASSERT_EQ(QueltPoints::All().size(), 2u);
  // Counts how many different points the first two people get. With one point kept for teachers
  // both go to the other, which makes 1. Once the role is gone they are spread over both, which
  // makes 2.
  const auto used = [] { return std::set{QueltArrival::Choose(0, 1).point, QueltArrival::Choose(1, 2).point}.size(); };
  EXPECT_EQ(used(), 1u);
  allow("[]");
  EXPECT_TRUE(space.Until([&] { return used() == 2; }));
}

// The first three have their places already, and a quiz begins beside them.
TEST(Arrivals, WhoComesLaterStandsBesideTheOthersAndInNoArea) {
  OwnSpace space{OwnSpace::Texts(1)};
  ASSERT_TRUE(space.Enter());
  OwnSpace::Element("10000000").SetElementBlob(R"({"zone":{"shape":{"size":[4,8,3]}}})");
  space.Move("10000000", {-2.5f, 0, 0});
  ASSERT_TRUE(space.KeepAll());
  // This device remains in the room while the owner leaves and comes back. The two of them were
  // the first and the second, so the returns count as 3, 4 and 5.
  OtherDevice stays(space.service.address(), space.scene);
  ASSERT_EQ(stays.Ask("enter", space), "there");
  for (int person = 3; person <= 5; ++person) {
    ASSERT_TRUE(space.GoHome() && space.Enter());
    ASSERT_TRUE(
        space.Until([] { return !*Quelt::UI::QueltLoadingCover::IsShowing && QueltZone::Present().size() == 1; }));
    const Vector3 feet = PlayerMovement::Instance()->node().position();
    // Only the distance on the floor counts, not the height. It is the same 0.9 m by which places
    // around a point are kept apart.
    EXPECT_GT(std::hypot(feet.x, feet.z), 0.9f) << person << ": " << feet.x << " " << feet.z;
    EXPECT_FALSE(QueltZone::Present()[0]->Contains(feet)) << person;
  }
}

// ---- "12" is a lamp, which Lena sends off. Whoever is here first decides

struct Together : ElementsTest {
  Ref<Guest> lena;
  // Who comes first decides about the lamp. If that is Lena, she places it herself before anybody
  // else enters. Otherwise it comes with the furniture and she joins as a guest.
  Node& Furnished(bool lenaFirst = false) {
    if (lenaFirst) {
      lena = Come("lena");
      PlaceAs(*lena, "SceneMaker/LightPrefab", "12", 3);
    }
    Enter();
    Furnish();
    EXPECT_TRUE(Until([&] { return maker->IsSceneFullyLoaded && RuntimeMadeObject::WithId("12"); }));
    if (!lenaFirst) lena = Come("lena");
    return RuntimeMadeObject::WithId("12")->node();
  }
  // Writes the journey straight into the room, as her device would, so this device learns of it
  // only through the room.
  void Say(const MoveState& state) { lena->client->SetRoomProperties({{"mv.12", state.Write()}}); }
  // The way is always 10 m long and ends at the given place, so the speed follows from the time:
  // 0.3 s makes about 33 m/s, and 600 s a sixtieth of a metre per second, slow enough to be under
  // way for a whole test.
  static MoveState To(Vector3 place, float seconds) {
    MoveState state;
    state.kind = MoveState::GoTo;
    state.t0 = QueltMover::Now();
    state.speed = 10 / seconds;
    state.lead = {{place - Vector3{10, 0, 0}}, {place}};
    return state;
  }
};

TEST_F(Together, AMoveIsOverThoughWhoDecidesHasLeft) {
  Node& lamp = Furnished(true);
  Say(To({5, 1, 0}, 0.3f));
  ASSERT_TRUE(Until([&] { return lamp.position().x == 5; }, 5));
  CatchUp();
  // The lamp is at its goal, but only the one who decides may call the move done, and Lena's
  // client doesn't do so by itself. When she leaves, that falls to this device, which also has to
  // write it to the room.
  EXPECT_FALSE(QueltMover::Of(lamp).Current()->done) << "she has yet to say so";
  lena->client->Leave();
  ASSERT_TRUE(Until([&] { return QueltMover::Of(lamp).Current()->done; }, 5));
  EXPECT_TRUE(
      Until([] { return QueltCreatorNet::RoomInfo("mv.12").find("\"done\":true") != std::string_view::npos; }, 5));
}

TEST_F(Together, WhatScriptsDeleteLeavesNothingBehind) {
  Node& lamp = Furnished();
  // Ten minutes, so the lamp is certainly still travelling when it is deleted. Its entry has to
  // leave the room with it.
  Say(To({5, 1, 0}, 600));
  ASSERT_TRUE(Until([&] { return QueltMover::Of(lamp).IsMoving(); }, 5));
  SceneTargets::DeleteAsync(lamp, {}).Forget();
  EXPECT_TRUE(Until([] { return QueltCreatorNet::RoomInfo("mv.12").empty(); }, 5));
}

TEST_F(Together, AThingDoesNotFallWhileItTravels) {
  Node& lamp = Furnished();
  auto& pose = *lamp.Get<QueltNetworkTransform>();
  const Body& body = *lamp.Get<Body>();
  Say(To({5, 1, 0}, 600));
  ASSERT_TRUE(Until([&] { return QueltMover::Of(lamp).IsMoving(); }, 5));
  // While the lamp travels, the body has to stay kinematic whatever state is remembered for it,
  // and letting go of it changes nothing either. Only when the journey is cleared may it fall
  // again.
  pose.RememberBodyState(true, false);  // as when it changes hands
  EXPECT_TRUE(body.kinematic());
  pose.SetHeld(true);
  pose.SetHeld(false);
  EXPECT_TRUE(body.kinematic());
  QueltMoves::Clear(lamp);
  EXPECT_TRUE(Until([&] { return !body.kinematic(); }, 5));
}

// Whether each person has a thing of their own, or a script has moved it for them alone.
TEST_F(Together, WhoBeginsAnewFindsTheirOwnThingsInTheirPlaces) {
  Node& lamp = Furnished();
  const Vector3 home = lamp.position();
  ScriptRun run;
  run.TriggerActor = QueltCreatorNet::Me()->actor;
  // One move that is over and one still under way. 30 m in 600 s are 0.05 m each second, so the
  // slow one has visibly left its place after about a second.
  for (const float seconds : {0.2f, 600.0f}) {
    for (const bool own : {false, true}) {
      SCOPED_TRACE(std::to_string(seconds) + (own ? " own" : ""));
      lamp.Get<QueltNetworkTransform>()->Personal = own;
      QueltMoves::GoTo(lamp, home + Vector3{30, 0, 0}, {.seconds = seconds}, Audience::TriggeringPlayer, &run).Forget();
      ASSERT_TRUE(Until([&] { return Distance(lamp.position(), home) > 0.05f; }, 5));
      if (seconds < 1) ASSERT_TRUE(Until([&] { return Distance(lamp.position(), home) > 29; }, 5));
      NewSession::For(*QueltCreatorNet::Me());
      EXPECT_TRUE(Until([&] { return !QueltMover::Of(lamp).IsMoving(); }, 5));
      // A late message or a few more frames could still carry the lamp off again, so it is
      // compared only after both.
      CatchUp();
      stage.Run(0.5);
      Near(lamp.position(), home, 0.01f);
    }
  }
}

TEST_F(Together, AThingLooksAsItWasToldWhenItHasCome) {
  Node& lamp = Furnished();
  QueltMoves::GoTo(lamp, {3, 0, 3}, {.seconds = 0.2f, .face = 20}, Audience::Everyone, nullptr).Forget();
  EXPECT_TRUE(Until([&] { return std::abs(lamp.rotation().ToEuler().y - 20) < 0.5f; }, 3))
      << lamp.rotation().ToEuler().y;
}

TEST_F(Together, WhatAScriptPausesStaysSoWhenItIsLetGo) {
  Node& lamp = Furnished();
  auto& pose = *lamp.Get<QueltNetworkTransform>();
  Say(To({5, 1, 0}, 600));
  ASSERT_TRUE(Until([&] { return pose.HasAuthority() && QueltMover::Of(lamp).IsMoving(); }, 5));
  pose.SetHeld(true);
  ASSERT_TRUE(Until([&] { return QueltMover::Of(lamp).IsPaused(); }, 5));
  // There are two reasons to rest now: the hand and the script. Letting go ends only the first,
  // and the half second below would show a lamp that went on.
  QueltMoves::Pause(lamp);
  pose.SetHeld(false);
  Until([] { return false; }, 0.5);
  EXPECT_TRUE(QueltMover::Of(lamp).IsPaused());
}

TEST(RecordedWay, KeepsItsCorners) {
  // 18 places become 3. The one at 10.2 lies only 0.2 m past the corner, less than the 1 m
  // allowed, so it is dropped and the corner at 10 stays.
  std::vector<Vector3> walked;
  for (int i = 0; i <= 10; ++i) walked.push_back({static_cast<float>(i), 0, 0});
  walked.push_back({10.2f, 0, 0});
  for (int i = 1; i <= 6; ++i) walked.push_back({10, 0, static_cast<float>(i)});
  EXPECT_EQ(RecordedWay::Tidied(walked, 1), (std::vector<Vector3>{{0, 0, 0}, {10, 0, 0}, {10, 0, 6}}));
}

TEST(RecordedPath, IsWhereItsMakerWalked) {
  Visitor mila;
  Screen::Set({1280, 720});
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  mila.Run(1);
  const Vector3 feet = PlayerMovement::Instance()->node().position();
  mila.PressPencil(1.5);
  mila.PressInTool("Tool_points", "Add/paths.panel.addPath");
  ASSERT_TRUE(mila.Until([] { return QueltPathDrawer::Active(); }, 8));
  mila.Run(1);
  mila.stage.Click("paths.draw.record");
  // The recording runs for a moment before the key goes down, so the first stop is where they
  // stood and not where they were already walking.
  mila.Run(0.6);
  mila.stage.Hold(Key::W);
  mila.Run(2.5);
  mila.stage.Hold(Key::W, false);
  mila.stage.Click("paths.record.finish");
  mila.Run(0.8);
  const std::vector<Vector3> stops = QueltPaths::All()[0]->StopPositions();
  ASSERT_GE(stops.size(), 2u);
  EXPECT_LT(Distance(stops[0], feet), 0.5f) << "it begins where they stood";
  for (const Vector3& stop : stops) EXPECT_NEAR(stop.y, feet.y, 0.3f) << "on the floor";
}

}  // namespace
