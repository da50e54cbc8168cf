// The nine ready-made activities as they stand: each comes into a small room, is played to its end, counts rightly, and
// begins from the start for the next person.
#include <set>

#include "app/activity/cards/InfoCard.h"
#include "app/activity/controls/QueltControl.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/ideas/ActivityPlan.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/paths/SeenFirst.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/studio/PresentPanel.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ScoreHud.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/results/SessionExport.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/activity/zones/GateState.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/pages/PageManager.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/guidance/QueltSceneCheck.h"
#include "app/making/templates/ActivityFloor.h"
#include "app/making/templates/QueltRecipes.h"
#include "app/making/toolbox/TileSpawner.h"
#include "app/making/toolbox/ToolsGenerator.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/ActivityPlayer.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/Ideas.h"
#include "tests/support/app/Meanwhile.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SavedTable.h"
#include "tests/support/engine/Tempo.h"

using namespace Quelt::Creator;

namespace {

// Puts ready-made activities into a space, plays them as a person would, and checks their scores,
// films, ways and places. A Player owns the space and mostly goes through the same steps: enter,
// Make an activity, Try it, Play it, then end the session or go back to editing. Other people are
// either a Learner, a second client that has to be pumped along, or an OtherDevice, which is told
// what to do and answers in words. The tests after the two big suites each take up one situation,
// such as where things stand, who sees a film, or what a new session resets.
struct HasSpace {
  OwnSpace space;
};

// Bases are built in the order they are listed. HasSpace comes first, so the space exists when
// ActivityPlayer is handed it. The other way round, it would get one that isn't built yet.
struct Player : HasSpace, ActivityPlayer {
  Stage& stage = space.stage;

  explicit Player(const TP& level = OwnSpace::Texts(1)) : HasSpace{OwnSpace(level)}, ActivityPlayer(space) {}
  // Whatever has been noted as wrong during the test makes it fail here, so the tests don't have
  // to ask for it themselves.
  ~Player() { EXPECT_EQ(wrong, ""); }

  bool Until(const std::function<bool()>& holds, double seconds = 30) { return space.Until(holds, seconds); }

  void EnterOpen() {  // with the trainer in the middle
    space.service.Stock();
    UserData::Instance->tutorialPc = 1;  // nobody shows them around
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(Until([] { return PlayerMovement::Instance(); }));
    PlayerMovement::Instance()->changeMyPosition({0, 0, 0});
  }
  // An empty room of eight by six metres, in whose middle the trainer stands.
  void Enter() {
    EnterOpen();
    // The walls stand outside the measured floor: a long one has its middle at (6 + 0.2) / 2 = 3.1
    // metres, so its inner face is at 3.
    constexpr float Long = 8, Wide = 6, High = 3, Thick = 0.2f;
    PutWall({0, High / 2, (Wide + Thick) / 2}, {Long, High, Thick});
    PutWall({0, High / 2, -(Wide + Thick) / 2}, {Long, High, Thick});
    PutWall({(Long + Thick) / 2, High / 2, 0}, {Thick, High, Wide});
    PutWall({-(Long + Thick) / 2, High / 2, 0}, {Thick, High, Wide});
    // A wall that has been placed doesn't block the way at once. This waits until nobody could
    // walk nine metres out from the middle in any of the four directions, as activities look for
    // free floor when they are made.
    ASSERT_TRUE(Until([] {
      return !FreeFloor::OpenBetween({}, {9, 0, 0}) && !FreeFloor::OpenBetween({}, {-9, 0, 0}) &&
             !FreeFloor::OpenBetween({}, {0, 0, 9}) && !FreeFloor::OpenBetween({}, {0, 0, -9});
    }));
    PlayerMovement::Instance()->changeMyPosition({0, 0, 0});
    // This lies inside the walls. Whoever came in outside them could not reach the activity.
    SpawnManager::Instance->spawnPosition.position = {2, 0, 2};  // others come in there
    stage.Run(0.5);
  }
  static TP ReadyMade(const std::string& space) {
    TP made;
    made.environnementUnity = {.identifier = space, .scaleX = "1", .scaleY = "1", .scaleZ = "1"};
    return made;
  }
  static TP Studio() { return ReadyMade("studio"); }
  // Serves any ready-made space, not just the studio. The entrance is fixed by its index, since
  // otherwise it may be a different one each time. The door and the person are set to the same
  // place, so what is made next is laid out as seen from there.
  void EnterStudio(size_t entrance = 0) {
    space.service.Stock();
    UserData::Instance->tutorialPc = 1;
    ASSERT_TRUE(space.Enter());
    ASSERT_TRUE(Until([] { return PlayerMovement::Instance() && SpawnManager::Instance.Get(); }));
    SpawnManager& door = *SpawnManager::Instance;
    ASSERT_GT(door.spawnPositions.size(), entrance);
    door.spawnPosition = door.spawnPositions[entrance];
    PlayerMovement::Stand(door.spawnPosition.position, door.spawnPosition.heading);
    stage.Run(0.5);
  }
  // Makes a block the way the toolbox does, and returns once it has been placed. The list of tiles
  // has to hold one named "Cube", as the result of the search is used without asking.
  void PutWall(Vector3 place, Vector3 size) {
    const auto tile = std::ranges::find(ToolsGenerator::Instance->ObjectsInSpawnlist, "Cube", &ToolBoxBTN::name);
    auto record = TileSpawner::NewRecord(*tile, {place, {}, size});
    record->isTrigger = false;
    auto placing = SceneMaker::Instance->PlaceNew(std::move(record));
    ASSERT_TRUE(Until([&] { return placing.Done(); }));
  }

  void Make(const std::string& id) {
    // Remembers whether this activity opens with a briefing. Try reads it, so Make has to come
    // first, and if several are made, the last one decides.
    leads = ActivityPlan::Read(id).contains("brief");
    ASSERT_TRUE(ChooseIdea(space, id));
    EXPECT_EQ(Words().find("tight"), std::string::npos) << "there is room for all of it";
    QueltRecipes::Close();
    stage.Run(1);
  }

  bool leads = false;
  void Try() {
    // The view is tilted down by 50 degrees first, so that the check below shows that trying an
    // activity really levels it.
    QueltViewer::Camera()->node().SetRotation(Quaternion::Euler({50, 0, 0}));  // who edits looks down at their work
    QueltSceneCheck::Try();
    EXPECT_TRUE(Until([] { return !EditMode::IsOn(); }));
    EXPECT_LT(std::abs(CameraOrbit::Current()->yDeg), 20) << "people who come look ahead";
    sawFilm = false;
    // Notes whether a film is running and returns false in any case. Waiting for it therefore
    // takes the full three seconds and misses no film in them.
    const auto watch = [&] {
      sawFilm |= !CutscenePlayer::Watching().empty();
      return false;
    };
    Until(watch, 3);
    // The exchange clears the flag, so the briefing is expected at the first try after Make. At
    // later ones it must stay closed.
    if (!std::exchange(leads, false)) {  // who does is told how, once
      EXPECT_FALSE(QueltBriefingCard::IsOpen());
      return;
    }
    // Goes on watching while it waits, because a film may run before the briefing opens.
    EXPECT_TRUE(Until([&] { return !watch() && QueltBriefingCard::IsOpen(); }, 30));
    stage.Run(0.5);
    stage.Click("players.briefing.start");
    stage.Run(0.5);
  }
};

// What is played, and what it brings. The activity's own plan says which answers are right.
struct ReadyActivity {
  // The score is looked up by this name, and start and end are what a person has before and after
  // playing. With a null name, the activity must have no score at all.
  const char* id;
  const char* score = "points";  // none: people see no points
  float start = 0, end = 0;
};

const ReadyActivity all[]{{"quizZone", "points", 0, 50},
                          {"visit", nullptr},
                          {"story", nullptr},
                          {"classroom", "points", 0, 50},
                          {"tour", nullptr},
                          {"teams", "team", 0, 100},
                          {"escape", nullptr},
                          {"safety", "points", 0, 100},
                          {"shop", "money", 100, 110}};

// Counts how often the words hold a text. The search goes on one character after each find, so
// finds that overlap count, too.
int Times(const std::string& words, std::string_view what) {
  int times = 0;
  for (size_t at = words.find(what); at != words.npos; at = words.find(what, at + 1)) ++times;
  return times;
}

// What the trainer saves of this session, once all of it has arrived. Tries of one activity are one session.
std::string TableWith(Player& player, SessionExport::Kind kind, std::string_view what, int times) {
  const std::string session = QueltSessions::Current();
  std::string table;
  for (int tries = 0; tries < 20 && Times(table, what) < times; ++tries) {
    player.stage.Run(1);
    const auto written = SessionExport::Table({.id = session, .setup = QueltScore::Setup()}, kind);
    EXPECT_TRUE(player.Until([&] { return written.Done(); }));
    table = written.Result().text();
  }
  return table;
}

void CheckTables(Player& player) {
  // Six line ends are the heading and five answers.
  const std::string answers = TableWith(player, SessionExport::Answers, "\n", 6),
                    events = TableWith(player, SessionExport::Events, "score,change", 5);
  // The first row is the heading, so it is taken off. The expected sum follows from the rows
  // instead of being fixed: five answers give 50 in both tables, and if a second try adds five to
  // the same session, it is 100.
  const size_t given = SavedTable(answers).rows.size() - 1;
  EXPECT_GE(given, 5u);
  for (const std::string& table : {answers, events})
    EXPECT_EQ(SavedTable(table).Sum("Points"), static_cast<double>(given) * 10) << "ten points an answer\n" << table;
}

class ReadyActivities : public testing::TestWithParam<ReadyActivity> {};

TEST_P(ReadyActivities, ArePlayedToTheirEndAsTheyStand) {
  const ReadyActivity& activity = GetParam();
  Player player;
  player.Enter();
  player.Make(activity.id);
  // An ASSERT that fails in Enter or Make leaves only that helper, so the test has to look for it
  // and stop here.
  if (HasFatalFailure()) return;
  for (const char* time : {"the first time", "the second time"}) {
    SCOPED_TRACE(time);
    player.Try();
    EXPECT_LT(Distance(Player::Feet(), QueltSceneCheck::Start()->place), 0.5f) << "before it, not at the entrance";
    const auto score = [&] { return activity.score ? Player::Points(activity.score) : 0; };
    // In the second round this shows that the points went back to their start, as in the shop,
    // where the first round ended at 110 and the next begins at 100.
    EXPECT_TRUE(player.Until([&] { return score() == activity.start; }, 10)) << score();
    if (!activity.score) EXPECT_TRUE(!ScoreHud::Live() && QueltScore::Setup().scores.empty());
    // A list has to have begun and yet have nothing finished, or the first round would be counted
    // for the second.
    for (const QueltObjectives* list : QueltObjectives::Present())
      EXPECT_TRUE(player.Until([&] { return list->Progress().Started() && !list->Progress().finished; }));
    player.Play(activity.id);
    if (activity.id == std::string("quizZone")) CheckTables(player);
    if (activity.id == std::string("teams")) EXPECT_FALSE(player.lost) << "no sign stands in the way";
    EXPECT_TRUE(player.Until([&] { return score() == activity.end; })) << score();
    QueltSceneCheck::BackToEditing();
    player.stage.Run(3);
    // If the first round has failed, the second would add only further errors that follow from it.
    if (HasFailure()) return;
  }
}

// A trainer and a learner who reads French, in a furnished room where another activity stands. The next session begins
// like the first. Both hurry.
struct ReadyForTwo : testing::TestWithParam<ReadyActivity> {};

TEST_P(ReadyForTwo, ArePlayedToTheirEndTwice) {
  const ReadyActivity& activity = GetParam();
  Player trainer(Player::Studio());
  trainer.EnterStudio();
  // Another activity is put in first, so the one under test has to find its place beside it. For
  // the quiz that is the classroom, as it can't stand beside itself.
  trainer.Make(activity.id == std::string("quizZone") ? "classroom" : "quizZone");
  trainer.Make(activity.id);
  trainer.space.service.AddPerson("noa");
  trainer.space.service.letsOnlyPlay = true;
  OtherDevice noa(trainer.space.service.address(), trainer.space.scene, "noa");
  ASSERT_EQ(noa.Ask("enter", trainer), "there");
  noa.Ask("play", trainer);
  noa.Ask("speaks fr", trainer);
  noa.Ask("hurry 4", trainer);
  // The other device was told to hurry by the same factor. This one does so until the test ends,
  // when the object goes.
  const Tempo hurried(4);
  // The trainer's space has to run on while the other device works, as both take part in the same
  // activity. An empty answer means that it had nothing to complain of.
  const auto answer = [&] {
    trainer.Until([&] { return noa.Answered(); }, 120);
    return noa.Answer();
  };
  for (const char* time : {"after “Try it”", "after “End session”"}) {
    SCOPED_TRACE(time);
    // In the first round the trainer still edits and tries the activity. In the second, EndSession
    // has already begun the next session, so there is nothing to switch.
    if (EditMode::IsOn()) QueltSceneCheck::Try();
    // Tell doesn't wait for the answer as Ask does. So the trainer can begin at the same time, and
    // the answer is fetched afterwards.
    noa.Tell("begin " + std::string(activity.id));
    trainer.Begin(activity.id);
    EXPECT_EQ(answer(), "");
    noa.Tell("activity " + std::string(activity.id));
    trainer.Play(activity.id);
    EXPECT_EQ(answer(), "");
    if (activity.score) {
      const std::string points = "points " + std::string(activity.score);
      std::string reached;
      // Points take a moment to reach the other device, so it is asked again until its text is the
      // rounded end, such as "50". The last text is kept for the message.
      const auto hasAll = [&] {
        reached = noa.Ask(points, trainer);
        return reached == std::to_string(std::lround(activity.end));
      };
      EXPECT_TRUE(trainer.Until(hasAll, 10)) << reached;
    }
    if (HasFailure()) return;
    QueltScore::EndSession(true);
  }
}

// A session ends while the customer still speaks. That talk is over, and the next group has a customer of its own.
TEST(ReadyShop, HasACustomerForEachGroup) {
  Player player;
  player.Enter();
  player.Make("shop");
  player.Try();
  player.FillShelf();
  player.EnterField();
  player.Choose("What do you want");
  // Goes back while the customer is in the middle of a talk. What follows has to start with nobody
  // spoken to.
  QueltSceneCheck::BackToEditing();
  player.stage.Run(1);
  player.Try();
  player.Play("shop");
  EXPECT_TRUE(player.Until([] { return QueltObjectives::Present().front()->Progress().finished > 0; }));
  // The shop begins at 100 and one sale brings 10. More than 110 would mean that the talk that was
  // broken off had sold something, too.
  EXPECT_TRUE(player.Until([] { return QueltScore::Get(QueltScore::Setup().scores.back().id) == 110; }))
      << "the talk that was broken off has sold nothing: " << QueltScore::Get(QueltScore::Setup().scores.back().id);
}

// Somebody who comes to a trainer's activity.
struct Learner {
  Player& player;
  Own<Stroller> noa = Make<Stroller>("Noa", 1);

  // Before the learner comes, whoever joins is set to only play. Then it waits until two people
  // are there and the trainer alone is the host, because later steps depend on who leads.
  explicit Learner(Player& trainer) : player(trainer) {
    player.space.service.letsOnlyPlay = true;
    noa->Follow(Multiplayer::Client());
    EXPECT_TRUE(Until([] {
      const auto people = QueltCreatorNet::EveryoneNow();
      return QueltPlayers::IsHost() && people.size() == 2 && std::ranges::count_if(people, &QueltPlayers::IsHost) == 1;
    }));
  }
  // Pumps the learner's connection while the trainer's space runs. Waiting with the player's own
  // Until would leave the learner standing still, so tests with a learner wait through this one.
  bool Until(const std::function<bool()>& holds, double seconds = 30) {
    return Meanwhile(player, [&] { noa->Pump(); }, holds, seconds);
  }
};

// Whoever leads a class stays where they are when the next session begins. Here a barrier would close before them, also
// where it begins behind the back of the way out.
TEST(ReadyEscape, ShutsNoTrainerIn) {
  Player player;
  player.EnterOpen();
  player.Make("escape");
  player.Try();
  Learner learner(player);
  // The second start lies three metres beyond the way out, on the line that leads there from the
  // barrier. The height is left out of the direction, so it stays level.
  const Vector3 exit = Player::Thing("Get out").node().position(),
                barrier = QueltRecords::All("gate").front()->node().position(), way = exit - barrier,
                behind = exit + Vector3{way.x, 0, way.z}.Unit() * 3;
  for (const Vector3 start : {QueltSceneCheck::Start()->place, behind}) {
    QueltSceneCheck::StartFrom({.place = start, .heading = 0});
    // The trainer is put at the way out before the session ends. The next one has to bring them to
    // the start, wherever that is.
    PlayerMovement::Instance()->changeMyPosition(exit);
    QueltScore::EndSession(true);
    EXPECT_TRUE(learner.Until([&] { return Distance(Player::Feet(), start) < 0.5f; })) << start.x << ", " << start.z;
  }
}

// What they stand beside is no find: they have gone nowhere yet.
TEST(ReadySafety, LetsNobodyFindWhatTheyStoodBesideBefore) {
  Player player;
  player.Enter();
  player.Make("safety");
  player.Try();
  Learner learner(player);
  const QueltObjectives& list = *QueltObjectives::Present().front();
  // Gives 0 until the list has begun, so the checks for 3 and 4 can't be met by a list that isn't
  // ready.
  const auto toFind = [&] { return list.Progress().Started() ? list.View().open.size() : 0; };
  const Vector3 hazard = Player::Thing("A wet floor").node().position();
  // There are four hazards, and standing beside one finds it, which leaves three.
  PlayerMovement::Instance()->changeMyPosition(hazard);
  ASSERT_TRUE(learner.Until([&] { return toFind() == 3; }));
  QueltScore::EndSession(true);
  ASSERT_TRUE(learner.Until([&] { return toFind() == 4; }));
  // The new session has four open again although the trainer still stands at the hazard. For three
  // seconds this must not change.
  EXPECT_FALSE(learner.Until([&] { return toFind() != 4; }, 3));
  player.CloseAll();
  PlayerMovement::Instance()->changeMyPosition(QueltSceneCheck::Start()->place);
  // The condition can't come true: this just lets a second pass for both people, so that the
  // trainer counts as having gone away before coming back.
  learner.Until([] { return false; }, 1);
  PlayerMovement::Instance()->changeMyPosition(hazard);
  EXPECT_TRUE(learner.Until([&] { return toFind() == 3; }));
}

TEST(ReadyEscape, KeepsItsRiddleForWhoeverComesLate) {
  Player player;
  player.Enter();
  player.Make("escape");
  player.Try();
  player.Play("escape");
  const QueltControl* chest = QueltControl::Get("Yellow chest");
  player.Walk("Yellow chest", 1.2f);
  // Compares the thing that would be used now with the chest. An open chest must no longer offer
  // itself, even from close by.
  const auto offered = [&] {
    const QueltInteractable* nearest = QueltInteractable::Focused();
    return nearest && &nearest->node() == &chest->node();
  };
  EXPECT_FALSE(player.Until(offered, 1)) << "it is open";
  Learner learner(player);
  // The state belongs to each person: for whoever solved the riddle the chest is open, for the one
  // who came later it is closed. The barrier below follows it in the same way.
  for (const RoomPlayer* one : QueltCreatorNet::EveryoneNow())
    EXPECT_EQ(chest->StateFor(one), one == QueltCreatorNet::Me() ? "Open" : "Closed");
  const std::string& barrier = QueltRecords::All("gate").front()->objectApiID;
  EXPECT_TRUE(GateState::IsOpenFor(barrier, QueltCreatorNet::Me(), false));
  EXPECT_FALSE(GateState::IsOpenForAll(barrier, false)) << "it goes with the chest";
}

// Others may have come meanwhile, to play with its maker.
TEST(ReadyEscape, BeginsOnceItsMakerStopsEditing) {
  Player player;
  player.Enter();
  player.Make("escape");
  // Ends the editing without the scene check. The activity has to begin this way, too, and be
  // playable to its end.
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  player.stage.Run(2);
  player.Play("escape");
}

// Its way out would have led into the water.
TEST(ReadyEscape, StandsBesideAPond) {
  Player player;
  player.EnterOpen();
  // The block is one metre high with its middle at -0.46, so its top is at 0.04, just above the
  // floor. The wait below looks for a surface higher than 0.02 to tell that the water is there.
  constexpr Vector3 Pond{0, -0.46f, 9}, Size{12, 1, 7};
  player.PutWall(Pond, Size);
  RuntimeMadeObject& pond = *RuntimeMadeObject::All->back();
  // PutWall has just added this block, so it is the last one in the list. Anything placed in
  // between would be turned into water instead.
  pond.SetElementProps(R"({"surfaced":true,"surface":"water"})");
  const auto isThere = [&] {  // its shape comes after it
    const std::optional<Vector3> surface = FreeFloor::At({Pond.x, 0, Pond.z});
    return pond.Props().surfaced && surface && surface->y > 0.02f;
  };
  ASSERT_TRUE(player.Until(isThere));
  player.Make("escape");
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    const Vector3 from = thing->node().position() - Pond;
    // Measured from the middle of the pond, a thing is in it if it is less than 6 metres away
    // along x and less than 3.5 along z.
    if (thing != &pond) EXPECT_FALSE(std::abs(from.x) < Size.x / 2 && std::abs(from.z) < Size.z / 2) << thing->myName;
  }
}

// In here it would be cramped. Out there is room enough to get in.
TEST(ReadyEscape, HasRoomBehindItsBarrierThoughItStandsBesideASmallRoom) {
  Player player;
  player.EnterOpen();
  constexpr float Long = 5, Wide = 4, High = 3, Thick = 0.2f;
  // One pass sets a long and a short wall on one side, the other pass those across from them. With
  // the roof this closes a room of five by four metres.
  for (const float side : {-0.5f, 0.5f}) {
    player.PutWall({0, High / 2, side * (Wide + Thick)}, {Long, High, Thick});
    player.PutWall({side * (Long + Thick), High / 2, 0}, {Thick, High, Wide});
  }
  player.PutWall({0, High + Thick / 2, 0}, {Long, Thick, Wide});
  ASSERT_TRUE(player.Until([] { return FreeFloor::UnderRoof({}) && !FreeFloor::OpenBetween({}, {9, 0, 0}); }));
  player.Make("escape");
  const Vector3 barrier = QueltRecords::All("gate").front()->node().position();
  EXPECT_GT(Distance(Player::Thing("Get out").node().position(), barrier), 1.4f);
}

// There is a lawn outside, but whoever furnishes a room wants it there.
TEST(ReadyEscape, StaysInAFurnishedRoom) {
  Player player;
  player.Enter();
  constexpr float Long = 8, Wide = 6;
  // The walls are three metres high, so a plate 0.2 thick with its middle at 3.1 lies right on
  // them. The two tables stand in opposite corners.
  player.PutWall({0, 3.1f, 0}, {Long, 0.2f, Wide});
  for (const Vector3 table : {Vector3{-3.3f, 0.4f, -2.4f}, {3.3f, 0.4f, 2.4f}}) player.PutWall(table, {1, 0.8f, 0.8f});
  ASSERT_TRUE(player.Until([] { return FreeFloor::UnderRoof({}); }));
  player.Make("escape");
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    const Vector3 place = thing->node().position();
    // Things deeper than a hundred metres below are left out, as they don't stand in the room. The
    // others may reach 0.2 metres beyond the inside, which is the thickness of a wall.
    if (place.y > -100)
      EXPECT_TRUE(std::abs(place.x) < Long / 2 + 0.2f && std::abs(place.z) < Wide / 2 + 0.2f) << thing->myName;
  }
}

// Each time, people come in at another of its places, picked by chance.
struct ReadyEscapeInTheStudio : testing::TestWithParam<size_t> {};

TEST_P(ReadyEscapeInTheStudio, StaysInsideAndShutsInNobodyWhoComesIn) {
  Player player(Player::Studio());
  player.EnterStudio(GetParam());
  player.Make("escape");
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All) {
    const Vector3 at = thing->node().position();
    if (at.y > -100) EXPECT_TRUE(std::abs(at.x) < 6 && std::abs(at.z) < 4.6f) << thing->myName << " is outside";
  }
  const Node& sign = Player::Thing("Way out").node();
  const Vector3 field = QueltRecords::All("zone").front()->node().position();
  // The product is above zero if the field lies on the side the sign faces.
  EXPECT_GT(Dot(sign.forward(), field - sign.position()), 0) << "whoever has solved the riddle sees where it leads";
  player.Try();
  player.stage.Run(1);
  const Vector3 start = QueltSceneCheck::Start()->place;
  // Each entrance is checked, not just the one used here: there has to be floor to stand on, and
  // from there one must be able to walk to the start while the activity runs.
  for (const SpawnManager::Place& place : SpawnManager::Instance->spawnPositions) {
    EXPECT_TRUE(FreeFloor::At(place.position))
        << "something stands at " << place.position.x << ", " << place.position.z;
    EXPECT_TRUE(RoomFloor(place.position).Reaches({&start, 1}))
        << "shut in at " << place.position.x << ", " << place.position.z;
  }
}

// These are indexes into the entrances of the studio. EnterStudio stops if there are too few of
// them.
INSTANTIATE_TEST_SUITE_P(From, ReadyEscapeInTheStudio, testing::Values(0, 4));

TEST(ReadyStory, BeginsAnewOnceOneHasReadHowTheLastSessionWent) {
  Player player;
  player.Enter();
  player.Make("story");
  player.Try();
  EXPECT_TRUE(player.sawFilm);
  EXPECT_TRUE(player.Until([] { return CutscenePlayer::Watching().empty(); }));
  QueltScore::EndSession(true);
  ASSERT_TRUE(player.Until(&ScoreResults::IsOpen));
  // Five seconds are given in which the film could begin behind the results. It has to wait until
  // they are closed by the click below.
  player.stage.Run(5);
  EXPECT_TRUE(ScoreResults::IsOpen() && CutscenePlayer::Watching().empty());
  player.stage.Click("QueltResults/Card/Footer/score.results.back");
  EXPECT_TRUE(player.Until([] { return !CutscenePlayer::Watching().empty(); }));
}

// Its maker has tried it, and edits on. Then somebody comes, and both play.
TEST(ReadyStory, BeginsWithItsFilmAlsoWhenSomebodyElseIsThere) {
  Player player;
  player.Enter();
  player.Make("story");
  player.Try();
  QueltSceneCheck::BackToEditing();
  player.stage.Run(4);
  const auto greets = [] { return PageManager::Instance->GetPageByName("A sheet of paper")->IsExecuting; };
  // The page must have stopped first, or the check after the learner has come would prove nothing.
  ASSERT_FALSE(greets());
  Learner learner(player);
  EXPECT_TRUE(learner.Until(greets, 10)) << "whoever comes sees it, too";
  const auto watches = [] { return !CutscenePlayer::Watching().empty(); };
  QueltSceneCheck::Try();
  EXPECT_TRUE(learner.Until(watches, 10));
  EXPECT_TRUE(learner.Until([&] { return !watches(); }));
  QueltSceneCheck::BackToEditing();
  // The film may begin for those who play, but not here: for four seconds after going back to
  // editing, none may show. Once the editing ends, it comes again.
  EXPECT_FALSE(learner.Until(watches, 4)) << "whoever edits wants to go on with it";
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  EXPECT_TRUE(learner.Until(watches, 10));
}

// A learner was there before it was added. Its maker tries it, or just stops editing.
struct ReadyStoryForWhoWasThere : testing::TestWithParam<bool> {};

TEST_P(ReadyStoryForWhoWasThere, ShowsItsFilmOnce) {
  Player trainer;
  trainer.Enter();
  trainer.space.service.AddPerson("noa");
  trainer.space.service.letsOnlyPlay = true;
  OtherDevice noa(trainer.space.service.address(), trainer.space.scene, "noa");
  ASSERT_EQ(noa.Ask("enter", trainer), "there");
  noa.Ask("play", trainer);
  // Greetings that are still due stand in the room's properties under keys that begin with
  // "greets.". Keys may also be something other than text, so that is asked first.
  const auto isGreeted = [] {  // until she has seen the room, whatever is added greets her, too
    const RoomTable values = Multiplayer::Client().room()->properties;
    return std::ranges::none_of(
        values, [](const auto& value) { return value.key.text() && value.key.text()->starts_with("greets."); });
  };
  EXPECT_TRUE(trainer.Until(isGreeted));
  trainer.Make("story");
  // Looks up to twelve times, half a second apart, whether either of the two sees a film, and
  // stops at the first one.
  const auto seesFilm = [&] {
    bool sees = false;
    for (int looks = 0; looks < 12 && !sees; ++looks) {
      trainer.stage.Run(0.5);
      sees = noa.Ask("film", trainer) != "none" || !CutscenePlayer::Watching().empty();
    }
    return sees;
  };
  EXPECT_FALSE(seesFilm()) << "it isn't finished yet";
  noa.Tell("begin story");
  // The parameter chooses how the maker finishes: by trying it, or by just leaving the editing.
  // The film has to run once in both cases.
  GetParam() ? QueltSceneCheck::Try() : QueltEditPresenter::Ensure().Session().SetEditing(false);
  trainer.Begin("story");
  trainer.Until([&] { return noa.Answered(); }, 120);
  EXPECT_EQ(noa.Answer(), "");
  EXPECT_FALSE(seesFilm()) << "a second time";
  // Editing is switched on and off again. That must not bring the film back to the learner, who
  // has seen it.
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  trainer.stage.Run(1);
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  trainer.stage.Run(1);
  EXPECT_EQ(noa.Ask("film", trainer), "none") << "she has seen it";
}

INSTANTIATE_TEST_SUITE_P(Tries, ReadyStoryForWhoWasThere, testing::Bool());

// Its maker adds it beside another one that begins with a film. Somebody else makes the space with them, and edits on.
TEST(ReadyTour, ShowsItsOwnFilmAloneToWhoHasSeenTheOther) {
  const std::string first = "A sheet of paper", second = "The whole past on foot";
  Player trainer;
  trainer.EnterOpen();
  OtherDevice maker(trainer.space.service.address(), trainer.space.scene);
  ASSERT_EQ(maker.Ask("enter", trainer), "there");
  trainer.space.service.AddPerson("noa");
  trainer.space.service.letsOnlyPlay = true;
  OtherDevice noa(trainer.space.service.address(), trainer.space.scene, "noa");
  ASSERT_EQ(noa.Ask("enter", trainer), "there");
  noa.Ask("play", trainer);
  // Writes down the films somebody sees, in their order, until the last one named begins or ninety
  // seconds are over. A film met at several looks is written once.
  const auto filmsUntil = [&](const std::string& last, OtherDevice& who) {
    std::string seen;
    trainer.Until(
        [&] {
          const std::string now = who.Ask("film", trainer);
          if (now != "none" && !seen.ends_with(now)) seen += (seen.empty() ? "" : ", ") + now;
          return now == last;
        },
        90);
    return seen;
  };
  Quelt::Editing::EditSession& editing = QueltEditPresenter::Ensure().Session();
  for (const auto& [activity, film] : {std::pair{"story", first}, {"tour", second}}) {
    editing.SetEditing(true);
    trainer.Make(activity);
    editing.SetEditing(false);
    // In the second round she has already seen the story's film, so the list must hold the tour's
    // film alone.
    EXPECT_EQ(filmsUntil(film, noa), film);
    EXPECT_EQ(maker.Ask("film", trainer), "none") << "whoever edits wants to go on with it";
    // Waits until her film is over, so that it isn't taken for one of the next round.
    trainer.Until([&] { return noa.Ask("film", trainer) == "none"; });
  }
  maker.Ask("play", trainer);
  // The other maker has been editing all along and has seen neither film. Once they play, both
  // come, in the order in which the activities were added.
  EXPECT_EQ(filmsUntil(second, maker), first + ", " + second);
}

// People who come in see what belongs to the one beside the other, not behind it, and nothing stands in its field. They
// see no sign from behind.
struct ReadyLessonBeside : testing::TestWithParam<bool> {};

TEST_P(ReadyLessonBeside, AnEarlierActivityInTheOpenAndInAFurnishedRoom) {
  Player player(GetParam() ? Player::Studio() : OwnSpace::Texts(1));
  GetParam() ? player.EnterStudio() : player.EnterOpen();
  const auto signs = [] {
    std::vector<Vector3> places;
    for (const char* kind : {"screen", "control"}) {
      for (const RuntimeMadeObject* sign : QueltRecords::All(kind)) {
        // The height is dropped, as signs are compared by where they stand on the floor.
        const Vector3 place = sign->node().position();
        places.push_back({place.x, 0, place.z});
      }
    }
    return places;
  };
  player.Make("quizZone");
  const std::vector<Vector3> earlier = signs();
  ASSERT_EQ(earlier.size(), 2u);
  player.Make("classroom");
  const Vector3 entrance = SpawnManager::Instance->spawnPosition.position, door{entrance.x, 0, entrance.z};
  // Finds how far along the way from the door to the other sign this one lies, and how far beside
  // it. With the other six metres ahead and this one at three, 0.3 to the side, the share is 0.5
  // and the distance 0.3, so it hides it. Beyond half a metre it doesn't.
  const auto hides = [&](Vector3 sign, Vector3 other) {
    const Vector3 way = other - door;
    const float share = Dot(sign - door, way) / Dot(way, way);
    return share > 0 && share < 1 && Distance(door + way * share, sign) < 0.5f;
  };
  for (const RuntimeMadeObject* sign : QueltRecords::All("screen"))
    EXPECT_GT(Dot(sign->node().forward(), door - sign->node().position()), 0) << sign->myName;
  const Vector3 field = QueltRecords::All("zone").front()->node().position();
  for (const Vector3 place : signs()) {
    // Signs at a place noted earlier belong to the quiz. What remains is what the classroom has
    // brought.
    if (std::ranges::count(earlier, place)) continue;
    EXPECT_GT(std::hypot(place.x - field.x, place.z - field.z), 1.2f);
    for (const Vector3 sign : earlier)
      EXPECT_FALSE(hides(sign, place) || hides(place, sign)) << place.x << ", " << place.z;
  }
}

INSTANTIATE_TEST_SUITE_P(Inside, ReadyLessonBeside, testing::Bool());

// From there, its field has room only behind its sign.
TEST(ReadyQuiz, ShowsNobodyTheBackOfItsSignWhoComesIn) {
  Player player(Player::Studio());
  player.EnterStudio(3);
  player.Make("quizZone");
  const Node& sign = QueltRecords::All("screen").front()->node();
  // Above zero means that whoever comes in stands on the side the sign faces.
  EXPECT_GT(Dot(sign.forward(), SpawnManager::Instance->spawnPosition.position - sign.position()), 0);
}

// Who crosses its area again has just left it, or is on the way elsewhere.
TEST(ReadyQuiz, OpensAgainForWhoHasLeftItOnlyAfterAWhile) {
  Player player;
  player.Enter();
  player.Make("quizZone");
  player.Try();
  player.Begin("quizZone");
  const auto isOpen = [] { return QueltQuizzes::Playing() != nullptr; };
  player.EnterField();
  ASSERT_TRUE(player.Until(isOpen));
  player.stage.Run(0.5);
  // Escape asks first whether one wants to leave, so the quiz is closed by the button in that
  // question.
  player.stage.Press(Key::Escape);
  player.stage.Run(0.5);
  player.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  ASSERT_TRUE(player.Until([&] { return !isOpen(); }));
  player.EnterField();
  // Going right back into the field must not open it for five seconds. After 25 seconds away from
  // it, the same step does.
  EXPECT_FALSE(player.Until(isOpen, 5));
  PlayerMovement::Instance()->changeMyPosition(QueltSceneCheck::Start()->place);
  player.stage.Run(25);
  player.EnterField();
  EXPECT_TRUE(player.Until(isOpen));
}

// Also in the next visit, and if a further one was taken back.
TEST(ReadyLesson, IsBeforeWhoComesInAndTheOlderOneBesideThem) {
  Player player(Player::Studio());
  player.EnterStudio();
  // Goes home and comes in again, so what is checked is what a new visit finds. The person is
  // looked up after that, as they are made anew on entering.
  const auto comesTo = [&](const std::string& name) {
    ASSERT_TRUE(player.space.GoHome() && player.space.Enter());
    const Node& person = PlayerMovement::Instance()->node();
    for (const SpawnManager::Place& place : SpawnManager::Instance->spawnPositions)
      EXPECT_TRUE(SeenFirst::HeadingFrom(place.position)) << place.position.x << ", " << place.position.z;
    const Vector3 way = Player::Thing(name).node().position() - person.position();
    // Both directions have length one, so 0.95 allows about 18 degrees to either side.
    EXPECT_GT(Dot(Vector3{way.x, 0, way.z}.Unit(), person.forward()), 0.95f) << name;
  };
  player.Make("quizZone");
  comesTo("Not so fast!");
  player.Make("classroom");
  comesTo("Whiteboard on wheels");
  player.Make("visit");
  // The visit was made last but is taken back, so the classroom has to be what people face again.
  // It is saved before the next visit, which loads what was kept.
  QueltEditPresenter::Ensure().History().Undo();
  ASSERT_TRUE(player.space.KeepAll());
  comesTo("Whiteboard on wheels");
}

// Wherever in a ready-made space somebody adds an activity, also behind another one: whoever comes in has found nothing
// yet, stands in no area, and can go to all of it.
struct ReadySpaces : testing::TestWithParam<const char*> {};

TEST_P(ReadySpaces, HaveRoomForEachActivityAwayFromWherePeopleComeIn) {
  Player player(Player::ReadyMade(GetParam()));
  player.EnterStudio();
  player.stage.Run(3);  // until the view has come to rest: what is made stands before it
  const std::vector<SpawnManager::Place>& entrances = SpawnManager::Instance->spawnPositions;
  // The empty name stands for a space with nothing in it yet. In the second round the quiz is
  // there first.
  for (const char* earlier : {"", "quizZone"}) {
    if (*earlier) player.Make(earlier);
    for (const ReadyActivity& activity : all) {
      // Takes the spots from the plan without building the activity, so the same space serves for
      // the whole list and from both entrances.
      const auto made = Make<NewActivity>();
      ActivityPlan::PutThings(*made, ActivityPlan::Read(activity.id));
      const std::vector<ActivityFloor::Spot> spots = made->Spots();
      for (const size_t from : {0, 4}) {
        SCOPED_TRACE(std::string(activity.id) + " behind “" + earlier + "”, from " + std::to_string(from));
        const ActivityFloor floor({entrances[from].position, entrances[from].heading}, spots);
        EXPECT_FALSE(floor.isTight());
        const RoomFloor ground(entrances[from].position, RoomFloor::Nowhere);
        for (const ActivityFloor::Spot& spot : spots) {
          // For things that keep apart, this is half the diagonal of their room: 6 by 8 metres
          // give 5. For others it is the distance at which they are found. Where it is 0, there is
          // nothing one could come too near to.
          const float near = spot.keepsApart ? spot.room.Length() / 2 : spot.found;
          const Vector3 place = floor.PlaceOf(spot);
          if (near == 0) continue;
          EXPECT_TRUE(ground.Reaches({&place, 1})) << "no way to " << place.x << ", " << place.z;
          // Whichever entrance somebody gets, they must be farther away than that, or they would
          // have found the thing or stand in its area on arriving.
          for (const SpawnManager::Place& entrance : entrances)
            EXPECT_GT(std::hypot(place.x - entrance.position.x, place.z - entrance.position.z), near);
        }
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Each, ReadySpaces, testing::Values("studio", "laboratory", "escape", "museum"),
                         [](const auto& one) { return std::string(one.param); });

TEST(ReadyLesson, IsAsItWasMadeForWhoeverEditsItAgain) {
  Player player;
  player.Enter();
  player.Make("classroom");
  player.Try();
  player.Play("classroom");
  QueltEditPresenter::Ensure().Session().SetEditing(true);
  // Playing has changed the words on show. Editing has to bring back those it was made with, and
  // the words for players must be gone.
  EXPECT_TRUE(player.Until([&] { return player.Words().find("A short quiz") != std::string::npos; }));
  EXPECT_EQ(player.Words().find("Tell the person"), std::string::npos);
}

// The words of its narrator are no thing in the space: there, one would find nothing.
TEST(ReadyStory, LeadsFromTheCheckToItsWords) {
  Player player;
  player.Enter();
  player.Make("story");
  QueltSceneCheck::Open();
  player.stage.Run(0.5);
  player.stage.Click("Problem/check.go");
  EXPECT_TRUE(player.Until(&PresentPanel::IsShown));
  // The button must not send the view to the place of the record, so the camera is still above the
  // floor.
  EXPECT_GT(QueltViewer::Camera()->node().position().y, 0);
}

// Whoever came into the middle of it would have found something before looking for it.
TEST(ReadySafety, StandsClearOfWherePeopleComeIn) {
  OwnSpace space{OwnSpace::Texts(1)};
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(space.Until([] { return SpawnManager::Instance.Get() && PlayerMovement::Instance(); }));
  const Vector3 door = SpawnManager::Instance->spawnPosition.position;
  const ActivityFloor::Spot thing{.at = {0, 5}, .room = {1, 1}};
  // The layout starts five metres before the door and the thing lies five metres ahead, so it
  // would land exactly on the door. The floor has to move it by more than 1.5 metres.
  const ActivityFloor floor({.place = door - Forward * 5, .heading = 0}, {&thing, 1});
  EXPECT_GT(Distance(floor.PlaceOf(thing), door), 1.5f);
}

// In a furnished room, the strip comes to lie where there is space for it.
TEST(ReadyTour, ShowsInItsFilmWhatThatSpeaksOf) {
  Player player(Player::ReadyMade("laboratory"));
  player.EnterStudio();
  player.Make("tour");
  const Node& film = QueltRecords::All("cutscene").front()->node();
  for (const char* end : {"Begin at the globe", "Walk on to today"}) {
    const Vector3 way = Player::Thing(end).node().position() - film.position();
    // The film looks against its forward direction. More than 0.5 means that the thing lies less
    // than 60 degrees from where it looks.
    EXPECT_GT(Dot(Vector3{way.x, 0, way.z}.Unit(), -film.forward()), 0.5f) << end;
  }
}

// What is said there is about a sheet on a table, which nobody would notice from across the room.
TEST(ReadyStory, ShowsItsSheetFromNear) {
  Player player(Player::Studio());
  player.EnterStudio();
  player.Make("story");
  const Vector3 film = QueltRecords::All("cutscene").front()->node().position();
  EXPECT_LT(Distance(Player::Thing("A sheet of paper").node().position(), film), 3);
}

// A maker has tried it, leaves the editing, and goes the way with those who came.
TEST(ReadyTour, GoesOnWhenItsMakerStopsEditing) {
  Player player;
  player.Enter();
  player.Make("tour");
  player.Try();
  QueltSceneCheck::BackToEditing();
  // Four seconds are enough for a film to begin if one were coming. Whoever is alone and edits
  // gets none.
  player.stage.Run(4);
  EXPECT_TRUE(CutscenePlayer::Watching().empty()) << "nobody wants to see the film who edits alone";
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  player.stage.Run(1);
  player.CloseAll();
  player.Go("Begin at the globe");
  player.Go("Walk on to today", "The last big dinosaurs");
}

// The ids become part of the test names, so they have to differ and consist of letters and digits,
// as the test library demands.
const auto nameOf = [](const auto& one) { return std::string(one.param.id); };
INSTANTIATE_TEST_SUITE_P(Each, ReadyActivities, testing::ValuesIn(all), nameOf);
INSTANTIATE_TEST_SUITE_P(Each, ReadyForTwo, testing::ValuesIn(all), nameOf);

}  // namespace
