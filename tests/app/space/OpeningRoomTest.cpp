/*
 * Checks that opening a room comes to an end and tells the player how far it is. Rows that can't
 * be shown must not hold up loading. Progress comes from the maker's phases and counts, while
 * separate waits hold the cover closed until they are ended or their patience runs out. Making a
 * new scene also takes back the rights of the previous one.
 */
#include "app/backend/session/UserData.h"
#include "app/interface/cover/RoomOpening.h"
#include "app/network/Multiplayer.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/ElementsTest.h"

namespace {

using OpeningRoomTest = ElementsTest;

TEST_F(OpeningRoomTest, WhatCannotBeShownKeepsNobodyWaiting) {
  TP level = Level();
  const TPDocument like = level.Documents[0];
  // Copies a valid row and changes id, type and link, so nothing else can be the cause of a
  // refusal.
  auto add = [&](const char* id, const char* type, const std::string& link) {
    TPDocument row = like;
    row.randomNumber = id;
    row.Type = type;
    row.Fichier = link;
    level.Documents.push_back(row);
  };
  add("", "3D", "https://example.org/chair.glb");
  add("13", "IMG", "the same id again");
  add("21", "HOLOGRAM", "https://example.org/chair.glb");
  add("22", "3D", "");
  add("23", "3D", backend.service.address() + "/assets/missing.glb");
  // Nothing is expected to listen on this port, so the connection fails, unlike the row above,
  // where the server answers.
  add("24", "3D", "http://127.0.0.1:1/nobody.glb");
  add("25", "UnityObject", "");
  Enter();
  double start = Clock::Time();
  Furnish(level);
  ASSERT_TRUE(Until([&] { return maker->IsSceneFullyLoaded; }, 30));
  // Loading must finish well before the 30 seconds the test would wait, so broken links may not
  // use up a long timeout.
  EXPECT_LT(Clock::Time() - start, 8);
  // The row without an id and the types of 21 and 25 make no element. A missing link or file still
  // does, as 22 to 24 show.
  EXPECT_EQ(Ids(), (std::set<std::string>{"11", "12", "13", "22", "23", "24"}));
  EXPECT_EQ(maker->WhatIsMissing(), "nothing");
}

}  // namespace

TEST(OpeningRoom, SaysHowFarItIsAndWhatIsMissing) {
  using Phase = SceneMaker::LoadPhase;
  Stage stage;
  SceneMaker* maker = &stage.Add("SceneMaker").Add<SceneMaker>();
  maker->warmedUpModels = 3;
  maker->totalObjectsToLoad = 10;
  struct Case {
    Phase phase;
    const char* message;
    int done, total;
    float fraction;
    const char* shown;
  };
  // The cases build on each other: a report from an earlier phase is dropped with its message, and
  // a count of -1 changes the message but leaves the fraction at 0.8.
  for (const Case& one : std::initializer_list<Case>{{Phase::Spawn, "spawning", 9, 9, 0.21f, "spawning"},
                                                     {Phase::Animations, "moving", 5, 10, 0.8f, "moving"},
                                                     {Phase::Spawn, "too late", 0, 0, 0.8f, "moving"},
                                                     {Phase::Animations, "still moving", -1, 10, 0.8f, "still moving"},
                                                     {Phase::Finishing, "ready", 1, 1, 1, "ready"}}) {
    maker->SetLoadingStatus(one.phase, one.message, one.done, one.total);
    EXPECT_NEAR(maker->LoadFraction, one.fraction, 1e-5f) << one.message;
    EXPECT_EQ(maker->LoadMessage, one.shown);
  }
  // The player's wait is given no patience and is ended by hand; the other two share a name, so
  // they are listed as one entry with a count.
  RoomOpening::Wait player("your player"), first("character(s)", 20), second("character(s)", 20);
  EXPECT_EQ(maker->WhatIsMissing(),
            "animations and events, the list of objects, objects 3/10, your player, 2 character(s)");
  EXPECT_FALSE(RoomOpening::Ready());
  player.End();
  EXPECT_FALSE(RoomOpening::Ready());
  // At 19 seconds the patience of 20 still holds; two more bring it to 21.
  stage.Run(19);
  EXPECT_FALSE(RoomOpening::Ready());
  stage.Run(2);
  EXPECT_TRUE(RoomOpening::Ready());  // their patience has ended
}

TEST(OpeningRoom, NobodyKeepsTheRightsTheyHadInTheSceneBefore) {
  Stage stage;
  UserData& user = stage.Add("User").Add<UserData>();
  user.isCurrentSceneOwner = true;
  // The user exists first, so that starting the scene maker finds the right to take away.
  stage.Add("SceneMaker").Add<SceneMaker>();
  EXPECT_FALSE(user.isCurrentSceneOwner);
}
