// The escape game as people play it in its room.
#include "app/activity/results/NewSession.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/network/Multiplayer.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/room/places/PlayersPositionChanger.h"
#include "app/worlds/WorldPlan.h"
#include "app/worlds/escape/LevelManager.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/Wearer.h"

namespace {

// Mila is the one whose screen and movement are tested; the learners are guests in the same room.
// Waits that need the guests go through learners.Until, others through mila.Until or Run.
// `learners` is built from `mila`, so it has to stay below her.
struct EscapeTest : testing::Test {
  Visitor mila;
  Learners learners{mila};

  // Tests Instance before following it, and counts as entered only when the Countdown is there
  // too. The other helpers use Instance unchecked and need this to have succeeded.
  bool Enter() {
    return mila.EnterReadyMade("Escape") && mila.Appear() &&
           mila.Until([] { return LevelManager::Instance && LevelManager::Instance->node().Find("Countdown"); });
  }
  // A room is kept for a while after everybody has left, and with it their game.
  bool EnterAnew() {
    if (!Enter()) return false;
    Game().SetCurrentLevel(Levels::notStarted);
    mila.Run(0.5);
    return true;
  }
  static LevelManager& Game() { return *LevelManager::Instance; }
  static Vector3 Feet() { return PlayerMovement::Instance()->node().position(); }
  static bool NearLevel(const char* name, float reach = 3) {
    return Distance(Feet(), WorldPlan::Place("levels", name).position) < reach;
  }
  bool Level(Levels level) {
    return learners.Until([&] { return Game().GetCurrentLevel() == level; }, 20);
  }
  // As a learner's program asks.
  void Ask(Guest& guest, const char* what, int thing = 0, int place = 0) {
    // Builds the message by hand and sends it to the master alone, who decides whether the deed
    // counts. Mila's own deeds go through Game().Say instead.
    guest.client->post.Raise(70, RoomList{"world.escape", Record::Write(EscapeDeed{what, thing, place})},
                             Protocol::To::Master);
  }
  // Takes the piece first, then moves Mila with it. She lands 0.7 short of the target on the level
  // and at height 0.1: from (0, 0, 0) to a target at (0, 1, 5) she is put at (0, 0.1, 4.3), facing
  // it. The target mustn't be straight above or below her, since there would be no direction to
  // face. A failed ASSERT leaves only this method, not the test.
  void Carry(Node& piece, Vector3 to) {
    auto& prop = *piece.Get<QueltSceneProp>();
    ASSERT_TRUE(prop.Offered()) << piece.name;
    prop.TakeInFront();
    const Vector3 way = to - Feet();
    PlayerMovement::Instance()->changeMyPosition(to - Vector3{way.x, 0, way.z}.Unit() * 0.7f - Up * (to.y - 0.1f));
    PlayerMovement::Instance()->node().SetRotation(Quaternion::Looking(Vector3{way.x, 0, way.z}));
  }
  // `to` gives only the direction. She goes on walking past it until Stop is called, which must
  // also clear heldByScript: it is static and would otherwise last into later steps.
  void Walk(Vector3 from, Vector3 to) {
    PlayerMovement::Instance()->changeMyPosition(Vector3{from.x, 0.05f, from.z});
    PlayerMovement::heldByScript = true;
    PlayerMovement::Instance()->ScriptedWalk((to - from).Unit(), 1.6f);
  }
  static void Stop() {
    PlayerMovement::Instance()->StopScriptedWalk();
    PlayerMovement::heldByScript = false;
  }
  void SolveCrows() {
    for (int crow = 0; crow < EscapeState::Crows; ++crow) {
      for (int turn = 0; turn < 12; ++turn) Game().Say("crow", crow);
    }
  }
};

TEST_F(EscapeTest, WhoeverArrivesSeesHowTheGameBegins) {
  ASSERT_TRUE(EnterAnew());
  // Tried from each spawn place with its own heading, as the start must be in focus without a step
  // being taken.
  for (const FurnishedSpace::Place& place : WorldPlan::Places("spawn")) {
    PlayerMovement::Stand(place.position + Up * 0.05f, place.heading);
    mila.Run(3);
    const QueltInteractable* offered = QueltInteractable::Focused();
    EXPECT_TRUE(offered && offered->promptKey == "escape.start") << place.position.x << " " << place.position.z;
  }
}

TEST_F(EscapeTest, AClassEscapesFromThreeLevels) {
  ASSERT_TRUE(EnterAnew());
  ASSERT_TRUE(learners.Come(3));
  Node &sun = WorldPlan::Piece("sun"), &door = WorldPlan::Piece("stone door");
  // Kept from before the first round, so both rounds are measured against the room as it was and
  // not against what the last one left.
  const Vector3 altar = sun.position();
  const Quaternion closed = door.rotation();
  EXPECT_FALSE(sun.Get<QueltSceneProp>()->Offered());

  for (int round = 0; round < 2; ++round) {  // a second class finds everything as the first did
    Ask(*learners.guests.all[0], "start");
    ASSERT_TRUE(Level(Levels::level1));
    ASSERT_TRUE(learners.Until([] { return NearLevel("level 1"); }, 10));
    PlayerMovement::Instance()->changeMyPosition(WorldPlan::Place("zones", "panels rise").position);
    ASSERT_TRUE(learners.Until([] { return WorldPlan::Piece("panel drop").position().y > -0.01f; }, 15));
    SolveCrows();
    ASSERT_TRUE(learners.Until([] { return !WorldPlan::Piece("snake").active(); }, 15));
    Carry(sun, WorldPlan::Place("zones", "sun's place").position);
    ASSERT_TRUE(Level(Levels::level2));
    // The dot product of two rotations is the cosine of half the angle between them: below 0.8 the
    // door has turned by more than about 74 degrees. `abs` is needed because a quaternion and its
    // negative are the same rotation. The check for a closed door, above 0.999, allows about 5
    // degrees.
    ASSERT_TRUE(learners.Until([&] { return std::abs(Dot(door.rotation(), closed)) < 0.8f; }, 10));
    EXPECT_FALSE(sun.Get<QueltSceneProp>()->Offered());

    PlayerMovement::Instance()->changeMyPosition(WorldPlan::Piece("bell").position() + Vector3{0, -0.4f, 0.7f});
    auto& bell = *WorldPlan::Piece("bell").Get<QueltSceneProp>();
    bell.TakeInFront();
    for (int shake = 0; shake < EscapeState::BellRings; ++shake) bell.Used();
    ASSERT_TRUE(learners.Until([] { return Game().Game().BellRang(); }));
    // Lets go of the bell, so that her hands are free for the jar.
    bell.Pressed();
    EXPECT_TRUE(learners.Until([] { return WorldPlan::Pieces("lit bell").back()->active(); }));
    // One lamp as people do it, the others by those who stand around it.
    Carry(*WorldPlan::Pieces("oil jar")[2], WorldPlan::Places("oil")[4].position);
    // Jars count from 1 and lamps from 0, so the third jar in the list is 3 in lamps[4]. The pairs
    // below leave out just this jar and this lamp.
    ASSERT_TRUE(learners.Until([] { return Game().Game().lamps[4] == 3; }, 10));
    for (const auto& [jar, lamp] : {std::pair{1, 0}, {2, 1}, {4, 2}, {5, 3}, {6, 5}})
      Ask(*learners.guests.all[1], "oil", jar, lamp);
    ASSERT_TRUE(Level(Levels::level3));
    EXPECT_TRUE(learners.Until([] { return WorldPlan::Piece("tunnel").active(); }));
    // Over the back of the crocodile into the tunnel.
    const Vector3 foot = WorldPlan::Place("crocodile down", "foot").position,
                  nose = WorldPlan::Place("crocodile down", "nose").position;
    // The condition never holds, so this simply lets 3 seconds pass while the guests are served;
    // the result is of no interest.
    learners.Until([] { return false; }, 3);  // it falls
    Walk(foot - (nose - foot).Unit() * 1.3f, nose);
    EXPECT_TRUE(learners.Until([] { return NearLevel("level 3"); }, 10)) << Feet().x << " " << Feet().y;
    Stop();

    // She waits right at the gate until it opens.
    const Vector3 garden = WorldPlan::Place("zones", "tunnel to the end").position;
    const Vector3 waits = garden + Vector3{0.3f, 0, -1.2f};
    PlayerMovement::Instance()->changeMyPosition(Vector3{waits.x, 0.05f, waits.z});
    learners.Until([] { return false; }, 1);
    // Lever 0 is wrong and must leave no trace: 1, 3 and 5 give 2 + 8 + 32 = 42, which is
    // 0b101010.
    for (const int lever : {0, 1, 3, 5}) Ask(*learners.guests.all[2], "lever", lever);
    ASSERT_TRUE(learners.Until([] { return Game().Game().levers == 0b101010; }));
    learners.Until([] { return false; }, 5);  // the gate opens
    const Node& stick = *WorldPlan::Pieces("lever stick")[1];
    const Quaternion pulled = stick.rotation();
    Ask(*learners.guests.all[1], "lever", 1);  // a moment too late
    // Gives the stick up to a second to move; running out of time is the good outcome, so the
    // result isn't checked here.
    learners.Until([&] { return stick.rotation() != pulled; }, 1);
    EXPECT_EQ(stick.rotation(), pulled);
    EXPECT_FALSE(Game().Game().outside);
    Walk(waits, waits + Forward);
    ASSERT_TRUE(learners.Until([] { return Game().Game().outside > 0; }, 10)) << Feet().z;
    Stop();
    mila.stage.Run(1);
    Game().SetCurrentLevel(Levels::notStarted);  // as after half a minute in the garden
    ASSERT_TRUE(learners.Until([] { return NearLevel("not started"); }, 10));
    EXPECT_TRUE(learners.Until([&] { return Distance(sun.position(), altar) < 0.1f; }, 10));
    EXPECT_GT(std::abs(Dot(door.rotation(), closed)), 0.999f);
    EXPECT_TRUE(WorldPlan::Piece("snake").active());
    EXPECT_FALSE(WorldPlan::Piece("tunnel").active());
  }
}

TEST(EscapeInHeadset, TheBellIsRungBySwingingIt) {
  Wearer mila;
  ASSERT_TRUE(mila.EnterReadyMade("Escape"));
  ASSERT_TRUE(mila.Appear());
  ASSERT_TRUE(mila.Until([] { return LevelManager::Instance && LevelManager::Instance->node().Find("Countdown"); }));
  LevelManager& game = *LevelManager::Instance;
  mila.Run(1);
  game.SetCurrentLevel(Levels::notStarted);  // whoever was here before has left a game
  game.Say("start");
  EXPECT_TRUE(
      mila.Until([&] { return Distance(mila.Rig().Feet(), WorldPlan::Place("levels", "level 1").position) < 4; }, 10));
  for (int turn = 0; turn < 12 * EscapeState::Crows; ++turn) game.Say("crow", turn % EscapeState::Crows);
  game.Say("sun");
  // No frame runs between the last deeds and this check, so they must have taken effect at once.
  ASSERT_EQ(game.GetCurrentLevel(), Levels::level2);

  const Vector3 bell = WorldPlan::Piece("bell").position() + Up * 0.15f;
  mila.Rig().TeleportTo({bell.x, 0, bell.z + 0.7f}, 180);
  mila.Run(1);
  mila.Reach(Hand::Right, bell, bell - Forward);
  mila.Run(0.3);
  mila.headset.hand(Hand::Right).grip = 1;
  mila.Run(0.3);
  ASSERT_TRUE(WorldPlan::Piece("bell").Get<QueltSceneProp>()->HeldHere());
  EXPECT_EQ(game.Game().shakes, 0);
  for (int frame = 0; frame < 400 && !game.Game().BellRang(); ++frame) {
    // The hand swings 0.4 from side to side, one round in 2 * Pi / 0.25, about 25 frames, so 400
    // frames hold nearly 16 rounds.
    const float aside = 0.2f * std::sin(static_cast<float>(frame) * 0.25f);
    mila.Reach(Hand::Right, bell + Vector3{aside, 0.4f, 0.2f}, bell + Vector3{aside, 0.4f, -1});
    mila.stage.Frame();
  }
  EXPECT_TRUE(game.Game().BellRang()) << game.Game().shakes;
}

TEST_F(EscapeTest, TheNextSessionBeginsAtItsStart) {
  ASSERT_TRUE(EnterAnew());
  Game().Say("start");
  SolveCrows();
  Game().Say("sun");
  ASSERT_TRUE(Level(Levels::level2));
  EXPECT_TRUE(mila.Until([&] { return mila.stage.Has("TimeLeft"); }, 5));
  // Ends the running game without a deed of its players. Level, the time on the screen, people and
  // scenery all have to go back, and a new start must then be accepted.
  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(Level(Levels::notStarted));
  EXPECT_TRUE(mila.Until([&] { return !mila.stage.Has("TimeLeft"); }, 5));
  EXPECT_TRUE(learners.Until([] { return NearLevel("not started"); }, 10));
  EXPECT_TRUE(WorldPlan::Piece("snake").active());
  Game().Say("start");
  EXPECT_TRUE(Level(Levels::level1));
}

TEST_F(EscapeTest, TwentyPeopleHaveRoomInEachLevel) {
  ASSERT_TRUE(Enter());
  // Each pair bounds the negated x of the places: x = 4 is -4 in the plan and lies in level 1,
  // from -9 to 0. The first two names share one stretch.
  constexpr std::pair<float, float> Rooms[] = {{-16.6f, -9}, {-16.6f, -9}, {-9, 0}, {0, 9}, {9, 17.4f}};  // in the plan
  const char* names[] = {"not started", "waiting room", "level 1", "level 2", "level 3"};
  for (size_t level = 0; level < 5; ++level) {
    const std::vector<Vector3> places = PlayersPositionChanger::Places(*Game().node().Child(names[level]), 20);
    ASSERT_GE(places.size(), 20u) << names[level];
    for (size_t i = 0; i < 20; ++i) {
      EXPECT_TRUE(-places[i].x > Rooms[level].first && -places[i].x < Rooms[level].second) << names[level] << i;
      for (size_t other = 0; other < i; ++other) EXPECT_GT(Distance(places[i], places[other]), 0.7f) << names[level];
    }
  }
}

TEST_F(EscapeTest, WhoeverComesLateOrDecidesNextHasTheSameGame) {
  ASSERT_TRUE(EnterAnew());
  ASSERT_TRUE(learners.Come(2));
  Game().Say("start");
  SolveCrows();
  Game().Say("sun");
  for (int shake = 0; shake < EscapeState::BellMoves; ++shake) Game().Say("shake");
  ASSERT_TRUE(learners.Until([] { return Game().Game().shakes == EscapeState::BellMoves; }));
  // The same `since` after her return shows that the level's clock went on and wasn't started
  // again.
  const int64_t since = Game().Game().since;

  // She leaves; the others keep the room. Then she comes back, and they leave her alone with it.
  ASSERT_TRUE(mila.GoHome());
  ASSERT_TRUE(Enter());
  EXPECT_EQ(Game().GetCurrentLevel(), Levels::level2);
  EXPECT_EQ(Game().Game().since, since);
  EXPECT_TRUE(learners.Until([] { return NearLevel("level 2"); }, 10));
  EXPECT_FALSE(WorldPlan::Piece("snake").active());
  EXPECT_NEAR(Distance(WorldPlan::Piece("stone wheel").position(), WorldPlan::Place("wheel", "aside").position), 0,
              0.01f);
  EXPECT_FALSE(Multiplayer::Client().IsMaster());
  // Sent while somebody else is master. The deed has to keep until Mila becomes master herself and
  // can decide it.
  Game().Say("shake");  // nobody can decide that before the others are gone
  for (auto& guest : learners.guests) guest->client->Leave();
  ASSERT_TRUE(learners.Until([] { return Multiplayer::Client().IsMaster(); }, 40));
  EXPECT_TRUE(learners.Until([] { return Game().Game().BellRang(); }, 10));
  EXPECT_EQ(Game().GetCurrentLevel(), Levels::level2);
}

TEST_F(EscapeTest, WhatFallsIntoTheWaterLiesInItAndNotAboveIt) {
  ASSERT_TRUE(EnterAnew());
  Game().Say("start");
  SolveCrows();
  Game().Say("sun");
  for (int shake = 0; shake < EscapeState::BellMoves; ++shake) Game().Say("shake");
  ASSERT_TRUE(mila.Until([] { return WorldPlan::Pieces("oil jar").front()->Get<QueltSceneProp>()->Offered(); }));
  Node& jar = *WorldPlan::Pieces("oil jar").front();
  Carry(jar, WorldPlan::Place("crocodile down", "foot").position + Vector3{0.8f, 1, 2});
  mila.Run(1);
  // Lets go of the jar over the water; as long as she carried it, its height would say nothing
  // about where it comes to lie.
  jar.Get<QueltSceneProp>()->Pressed();
  mila.Run(2);
  EXPECT_LT(jar.position().y, 0.2f);
}

TEST_F(EscapeTest, ADecidingDeviceWithAChangedProgramCrashesNobody) {
  ASSERT_TRUE(EnterAnew());
  for (const char* state :
       {R"({"level":99})", R"({"level":-5,"crows":[],"lamps":[]})", R"({"level":3,"lamps":[1,2,3,4,5,6,6,6]})"}) {
    // Written straight into the room, past EscapeRules::Do. Whatever the state says, the list of
    // crows must come out at its full length, even when an empty one was sent.
    Quelt::Creator::QueltCreatorNet::SetRoomInfo("wd.escape", state);
    mila.Run(1);
    EXPECT_EQ(Game().Game().crows.size(), size_t{EscapeState::Crows}) << state;
  }
}

}  // namespace
