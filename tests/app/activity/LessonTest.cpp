/*
 * Plays a lesson of numbered parts as a visitor would: walking, pointing, talking and carrying,
 * alone or with a second device. Named values such as "clock", "people" and "answered" hold the
 * lesson's state; tests read them to see where it stands and set them to skip waiting or to stand
 * in for a larger group. The usual path is Enter, GoTo a part, let its film end, act, then wait
 * until the next part is reached. Since what happens takes frames and messages, nearly all results
 * are waited for. The end of a session puts the lesson back to part 0.
 */
#include <gtest/gtest.h>

#include "app/activity/cards/QueltInfo.h"
#include "app/activity/characters/QueltNavMesh.h"
#include "app/activity/dialogues/DialogueHud.h"
#include "app/activity/documents/DocReader.h"
#include "app/activity/items/ItemLooks.h"
#include "app/activity/kit/KitCamera.h"
#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/results/PastSessions.h"
#include "app/activity/results/ResultFigures.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/results/SessionExport.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltSessions.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltInteractable.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/surroundings/DayNightManager.h"
#include "base/Text.h"
#include "engine/animation/Animator.h"
#include "engine/device/Device.h"
#include "engine/render/Environment.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/PlanetsLesson.h"
#include "tests/support/app/SavedTable.h"
#include "tests/support/engine/Tempo.h"

using namespace Quelt::Creator;

namespace {

struct EightPlanetsTest : testing::Test {
  explicit EightPlanetsTest(const std::string& name = "mila") : mila(name) {}
  Visitor mila;
  // Built with `mila`, so it has to be declared after her: members come to life in the order of
  // their declaration.
  PlanetsLesson lesson{mila};
  // The next test may come to the same room, and finds the lesson at its beginning.
  void TearDown() override {
    // Part 0 needs no reset. From any later part the session is ended, and the next test must not
    // begin before the lesson has really gone back.
    if (PlanetsLesson::Part() > 0) {
      QueltScore::EndSession(false);
      mila.Until([] { return PlanetsLesson::Part() == 0; }, 20);
    }
    if (mila.In("GeneralScene")) mila.GoHome();
  }

  // In the axes of the studio's plan, in which the lesson is written.
  void Stand(float x, float y, float z) {
    // The plan's x runs the other way: Stand(3.3f, 0, 1.5f) puts her at x = -3.3 in the engine.
    // Positions read from nodes are already in the engine's axes and must not be mirrored again.
    PlayerMovement::Instance()->changeMyPosition({-x, y, z});
    mila.Run(0.5);
  }
  // The lesson waits meanwhile, however slow the film is.
  bool FilmEnds(int clock = 0) {
    // Writes the clock at each look, so the second stands still as long as a film runs. It is also
    // true at once when no film has begun; whoever expects one that starts later has to wait for
    // it first.
    const auto isOver = [clock] {
      PlanetsLesson::Value("clock")->Set(clock);
      return CutscenePlayer::Watching().empty();
    };
    return mila.Until(isOver, 900);
  }
  // As whoever knows it does, who leads the group.
  bool SkipFilm(int clock = 0) {
    // The key is held for the whole wait and let go even if the film doesn't end in time, or it
    // would still be down for the next steps.
    mila.stage.Hold(Key::Space);
    const bool ends = FilmEnds(clock);
    mila.stage.Hold(Key::Space, false);
    return ends;
  }
  // The task of now, as the card has it.
  static std::string Task() {
    // Empty when no list is pinned or no task is left, so the tests can compare it without asking
    // first.
    const QueltObjectives* list = QueltObjectives::Pinned();
    const TaskDef* task = list ? list->View().Current() : nullptr;
    return task ? task->id : "";
  }
  static bool Has(const char* badge) { return std::ranges::count(QueltScore::Badges(), badge) > 0; }
};

// Nobody gets stuck in it, not even who does nothing at all. But it waits for whoever rings the bell.
TEST_F(EightPlanetsTest, GoesOnByItselfOnceSomebodyRings) {
  ASSERT_TRUE(lesson.Enter());
  const auto light = [] { return Environment::Now().ambient.c[0].y; };
  // Kept to be compared at the end: the light must return to exactly this value when the lesson
  // begins again.
  const float day = light();
  // A second far beyond any part would end it if the clock counted here. Before the bell it must
  // neither run nor lead on, and it is set back so that part 1 doesn't begin with it.
  PlanetsLesson::Value("clock")->Set(10000);
  mila.Run(3);
  EXPECT_EQ(PlanetsLesson::Part(), 0);
  EXPECT_EQ(PlanetsLesson::Value("clock")->Int(), 10000) << "no clock runs";
  PlanetsLesson::Value("clock")->Set(0);
  // Goes through the parts in turn; the blocks below are what she does in some of them, and later
  // ones rely on what earlier ones left behind.
  for (int part = 1; part < PlanetsLesson::Parts; ++part) {
    ASSERT_TRUE(lesson.GoTo(part)) << "stands at " << PlanetsLesson::Part();
    const Node& me = PlayerMovement::Instance()->node();
    if (part == 1) {  // she rang at the far wall, and is asked how many planets hang up there
      // In the engine's axes, so without Stand's mirroring: the plan has this place at x = -3.3.
      const Vector3 seesThem{3.3f, 0, 1.5f};
      const auto isThere = [&] { return Distance(me.position(), seesThem) < 0.5f; };
      ASSERT_TRUE(mila.Until(isThere, 15)) << me.position().x << ", " << me.position().z;
    }
    if (part == 7) {  // with the camera right behind her
      ASSERT_TRUE(FilmEnds()) << "the film of the beginning has its own camera";
      Stand(-5.7f, 0, 1.5f);
      CameraOrbit::Current()->xDeg = -90;
      CameraOrbit::Current()->SetDesiredDistance(1.2f);
      // The body has to be faded here, or the check in part 8 that the film shows her would hold
      // without any film.
      ASSERT_TRUE(mila.Until([&] { return OwnBodyFade::Fades(me); }, 10));
    }
    if (part == 8) {
      ASSERT_TRUE(mila.Until([] { return !CutscenePlayer::Watching().empty(); }, 10));
      mila.Run(0.5);
      EXPECT_FALSE(OwnBodyFade::Fades(me)) << "the film shows her all the same";
    }
    if (part == 12) {  // night falls, and all go to see the garden
      ASSERT_TRUE(lesson.WaitUntil(18));
      // FilmEnds() would be content before the film has started, so its beginning is awaited. Then
      // the clock is held at 22, past the second at which it began.
      ASSERT_TRUE(mila.Until([] { return !CutscenePlayer::Watching().empty(); }, 10));
      ASSERT_TRUE(FilmEnds(22));
    }
    if (part == 9) {
      // Who is alone decides in ten seconds. They look at the other side, and come back to their own.
      ASSERT_TRUE(FilmEnds()) << "a zone tells nothing of those who still watch it";
      Stand(0, 0, 0.5f);                 // between both sides
      ASSERT_TRUE(lesson.WaitUntil(3));  // before, one only happens to stand there
      Stand(-3.4f, 0, 2.5f);
      // Only now does the lesson count her as somebody who has been asked. After that she crosses
      // to the other side and back, and her own side must be what remains.
      ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("asked")->Int() == 2; }, 20));
      for (const float x : {3.4f, -3.4f}) Stand(x, 0, 2.5f);
    }
    // What follows belongs to part 10 alone.
    if (part != 10) continue;
    EXPECT_FALSE(Has("b.mind"));
    ASSERT_TRUE(lesson.WaitUntil(14));
    // Even late in the part, no conversation may open by itself.
    PlanetsLesson::Value("clock")->Set(60);
    mila.Run(2.5);
    EXPECT_FALSE(DialogueHud::IsOpen()) << "the visitors wait until she talks to them";
    PlanetsLesson::TalkTo("Emil");
    ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Reply_q1.four"); }, 30));
    mila.Run(0.5);
    mila.stage.Click("Reply_q1.four");
    EXPECT_TRUE(mila.Until([] { return PlanetsLesson::Value("answered")->Int() == 1; }, 30));
    // She has answered one question of this kind, and rightly, so the skill is at its full value.
    EXPECT_EQ(QueltScore::Skill("e.observe"), 100);
    EXPECT_EQ(PlanetsLesson::Part(), 10) << "two others have a question, too";
  }
  EXPECT_TRUE(ResultFigures::Tasks().starts_with("3 of "))
      << ResultFigures::Tasks() << ", but she only rang the bell, chose a side and answered a visitor";
  EXPECT_TRUE(DayNightManager::IsNight());
  EXPECT_LT(light(), day / 2);
  // In part 7 the camera was brought so near that her body faded. It is moved away again, because
  // the fading is used below to tell whether she stands in the room.
  CameraOrbit::Current()->SetDesiredDistance(4);
  KitCamera::Open();  // the photo is taken, and the camera still there
  PlanetsLesson::Value("clock")->Set(1000);
  EXPECT_TRUE(mila.Until(&ScoreResults::IsOpen, 20));
  EXPECT_FALSE(KitFinder::AnyOpen()) << "it would hide the results";
  EXPECT_EQ(std::ranges::count(ResultFigures::Lists().back().left, "Find the sun"), 1) << "one sees what one missed";
  mila.Run(1.5);
  // Her body in the room is faded as long as she is shown on the card of the results, so this one
  // question tells where one sees her.
  const auto isInRoom = [] { return !OwnBodyFade::Fades(PlayerMovement::Instance()->node()); };
  EXPECT_FALSE(isInRoom()) << "she stands on the card already";
  mila.stage.Press(Key::Escape);
  ASSERT_TRUE(mila.Until([] { return !ScoreResults::IsOpen(); }, 5));
  mila.Run(2);
  EXPECT_TRUE(isInRoom());
  EXPECT_TRUE(DayNightManager::IsNight()) << "back in the garden that she chose";
  EXPECT_EQ(PlanetsLesson::Part(), 14);
  EXPECT_TRUE(lesson.BeginAgain());
  EXPECT_TRUE(mila.Until([&] { return light() == day; }, 5));
  // The results may open once more while the lesson begins again. They are closed at each look, or
  // they would stay in front of the choice of roles.
  const auto isAsked = [&] {
    if (ScoreResults::IsOpen()) mila.stage.Press(Key::Escape);
    return QueltRolePicker::IsOpen();
  };
  EXPECT_TRUE(mila.Until(isAsked, 20)) << "she may take another role this time";
}

// In a room of her own, which nobody else can enter. At home, nothing that she saw there is drawn any longer.
TEST_F(EightPlanetsTest, WhoEntersAloneGetsTheirResultsAndThenAQuietHome) {
  mila.Row(mila.FindScene(PlanetsLesson::Title)).startOfflineDirectly();
  ASSERT_TRUE(mila.Arrive() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Part() >= 0; }) && lesson.TakeRole("r.owl"));
  // Part 13 begins with a film, and the people in it answer only once that is over.
  ASSERT_TRUE(lesson.GoTo(13));
  // She needn't wait for them.
  ASSERT_TRUE(SkipFilm());
  ASSERT_TRUE(lesson.Ask("Reply_n.results"));
  EXPECT_TRUE(mila.Until(&ScoreResults::IsOpen, 20));
  mila.Run(0.5);
  mila.stage.Click("QueltResults/Card/Footer/score.results.back");
  ASSERT_TRUE(mila.GoHome());
  uint64_t changes = 0;
  int still = 0;  // frames
  // Compares the device's count of changes with that of the look before and remembers the new one.
  // Equal adds a frame, any difference starts from 0, so more than 60 means 61 quiet frames in a
  // row.
  const auto rests = [&] {
    still = std::exchange(changes, Device::Changes()) == Device::Changes() ? still + 1 : 0;
    return still > 60;
  };
  EXPECT_TRUE(mila.Until(rests, 15));
}

// One comes to it from the house, points at it, presses E, and has it in the hand.
TEST_F(EightPlanetsTest, EachLostPlanetIsTakenWhereItLies) {
  ASSERT_TRUE(lesson.Enter());
  // A drop spot with a Person is somebody to whom one gives things. The stands of the planets are
  // those without one.
  const auto isStand = [](const QueltDropSpot* spot) { return !spot->Person() && spot->Shown(); };
  EXPECT_TRUE(std::ranges::none_of(QueltDropSpot::Present(), isStand)) << "nobody knows yet that planets are gone";
  ASSERT_TRUE(lesson.GoTo(3));
  ASSERT_TRUE(SkipFilm());
  if (DocReader::IsOpen()) mila.stage.Press(Key::Escape);
  // The planets are pointed at with the mouse below, which needs a free cursor.
  QueltPointerMode::SetFreeCursor(true);
  int taken = 0;
  // Goes through a copy, so that a change in the list of present spots can't upset the loop while
  // planets are put down.
  for (QueltDropSpot* stand : std::vector(QueltDropSpot::Present())) {
    const auto& items = QueltItem::Present();
    // Looks for the one item that this stand accepts. Def() is asked before Unit(), and a stand
    // without a match is skipped, which is why the count at the end matters.
    const auto ball = std::ranges::find_if(
        items, [&](const QueltItem* one) { return !stand->Person() && one->Def() && stand->Accepts(one->Unit()); });
    if (ball == items.end()) continue;
    const auto isThere = [&] {  // Neptune shines once the others are home
      PlanetsLesson::Value("clock")->Set(0);
      return stand->Shown() && (*ball)->ShownForMe();
    };
    ASSERT_TRUE(mila.Until(isThere, 10));
    const std::string name = (*ball)->element().myName;
    const Vector3 place = (*ball)->node().position();
    PlanetsLesson::Value("clock")->Set(0);
    // `place` is in the engine's axes, so its x is mirrored here and Stand mirrors it back. She
    // ends up 1.2 before the planet on the lawn, and with the camera at 0 degrees she looks
    // straight at it.
    Stand(-place.x, -0.36f, place.z - 1.2f);
    CameraOrbit::Current()->xDeg = 0;
    mila.Run(1);
    const Vector3 pixel = QueltViewer::Camera()->ToScreen(place);
    mila.stage.MoveMouse({pixel.x, pixel.y});
    mila.Run(0.5);
    mila.stage.Press(Key::E);
    ASSERT_TRUE(mila.Until([] { return QueltBag::Hand() != nullptr; }, 5))
        << name << ": E means "
        << (QueltInteractable::Focused() ? QueltInteractable::Focused()->promptKey : std::string("nothing"));
    ASSERT_TRUE(stand->Accepts(*QueltBag::Hand())) << name;
    mila.Run(0.1);
    // The planet must be in the hand that one sees, not just in the bag: within 15 cm of the bone
    // of the right hand.
    const Node* hand = AvatarOf()->node().Need<Animator>().Bone(HumanBone::RightHand);
    EXPECT_LT(Distance(hand->position(), ItemLooks::HeldBy(QueltItemRoom::MyActor())->position()), 0.15f) << name;
    stand->PutHand();
    ASSERT_TRUE(mila.Until([&] { return stand->Complete(); }, 10)) << name;
    ++taken;
  }
  // Exactly three, so that a stand that was skipped above doesn't go unnoticed.
  EXPECT_EQ(taken, 3);
}

// Each time in a corner between furniture and an open door. They see the garden, and walk straight to it.
TEST_F(EightPlanetsTest, NobodyIsCaughtOnTheWayToTheGarden) {
  ASSERT_TRUE(lesson.Enter());
  // The lawn lies 0.36 below the floor of the house, so every way from it to the goals leads up a
  // step.
  constexpr float Lawn = -0.36f;
  const Vector3 terrace{-2.4f, 0, 5.6f};
  struct {
    Vector3 corner, goal;
  } const ways[]{
      {{-0.5f, 0, 3.75f}, terrace},          {{-4.35f, 0, 4}, terrace},
      {{-5.2f, 0, 4.1f}, terrace},           {{1.2f, Lawn, 9.8f}, {1, 0, 7}},
      {{-7.6f, Lawn, 6.2f}, {-4, 0, 6.3f}},  // from the grass beside it, back up on either side
      {{7.3f, Lawn, 7.1f}, {5.6f, 0, 7.2f}}, {{-6.8f, Lawn, 4.4f}, {-5.9f, 0, 5.9f}},  // close to the wall of the house
      {{6.8f, Lawn, 4.4f}, {5.6f, 0, 5.6f}}, {{-6.5f, Lawn, 9.6f}, {-6, 0, 6.5f}},     // and at the corners
      {{6.3f, Lawn, 9.6f}, {5.6f, 0, 6.9f}}};
  for (const auto& [corner, goal] : ways) {
    Stand(corner.x, corner.y, corner.z);
    mila.stage.Hold(Key::W);
    // Turns the camera to the goal at each look, since W walks where it points: a way along +z
    // gives 0 degrees, one along +x gives 90. She goes in a straight line, so whatever stands in
    // between would stop her.
    const auto isThere = [&] {
      const Vector3 way = Vector3{-goal.x, goal.y, goal.z} - PlayerMovement::Instance()->node().position();
      CameraOrbit::Current()->xDeg = std::atan2(way.x, way.z) * ToDegrees;
      // The height is left out, as the goal may be on another level while she is still on the
      // step.
      return std::hypot(way.x, way.z) < 0.4f;
    };
    EXPECT_TRUE(mila.Until(isThere, 15)) << "from " << corner.x << ", " << corner.z;
    mila.stage.Hold(Key::W, false);
  }
  // Walks on for five seconds from z = 37. Beyond 38 shows that nothing stopped her, and a height
  // above -0.5 that she is still on the lawn at -0.36.
  Stand(3, -0.36f, 37);  // past Neptune
  CameraOrbit::Current()->xDeg = 0;
  mila.stage.Hold(Key::W);
  mila.Run(5);
  mila.stage.Hold(Key::W, false);
  EXPECT_GT(PlayerMovement::Instance()->node().position().z, 38) << "she runs on";
  EXPECT_GT(PlayerMovement::Instance()->node().position().y, -0.5f) << "and doesn't fall off the end of the lawn";
}

struct EightPlanetsLearner : EightPlanetsTest {
  EightPlanetsLearner() : EightPlanetsTest("lena") {}  // who may lead nobody
};

// Changes the stage's time for as long as it lives. It ends by setting false, not what was there
// before, so two of them must not overlap.
struct AsLongAsForPeople {
  AsLongAsForPeople() { Stage::real = true; }
  ~AsLongAsForPeople() { Stage::real = false; }
};

// Jonas leads the class and is the first in the room, so his device decides. It dies while they look for the planets.
TEST_F(EightPlanetsLearner, PlaysItThroughThoughTheLeaderIsGone) {
  // He has to be in the room before Mila's side enters, since the first one in decides for all.
  OtherDevice jonas(Visitor::Service(), "jonas", PlanetsLesson::Title);
  const auto his = [&](const std::string& command) { return jonas.Ask(command, mila); };
  ASSERT_EQ(his("enter"), "in step");
  ASSERT_TRUE(lesson.Enter("r.pilot"));
  EXPECT_EQ(Task(), "t.bell");
  // She presses the same bell as he does afterwards. The two seconds would be enough for the
  // lesson to react, and part 0 shows that it didn't.
  PlanetsLesson::Control("Bell").Pressed();
  mila.Run(2);
  EXPECT_EQ(PlanetsLesson::Part(), 0) << "whoever leads a group rings for it";
  ASSERT_EQ(his("use Bell"), "used");
  ASSERT_TRUE(lesson.Reaches(1));
  EXPECT_TRUE(mila.Until([] { return !CutscenePlayer::Watching().empty(); }, 5));

  // Ada asks everybody, wherever they stand.
  Stand(-4, 0, 3);
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Reply_a.r5"); }, 30));
  mila.Run(0.5);
  mila.stage.Click("Reply_a.r5");
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("counted")->Int() == 1; }, 30));
  EXPECT_EQ(QueltScore::Skill("e.observe"), 100);
  ASSERT_TRUE(mila.Until(&DocReader::IsOpen, 10)) << "the thief has left a note";
  mila.Run(0.5);
  mila.stage.Press(Key::Escape);
  ASSERT_TRUE(lesson.GoTo(2));
  ASSERT_TRUE(mila.Until([] { return Task() == "t.sun"; }, 10));
  // A copy of the list, from which the card is picked by its title.
  const std::vector<QueltInfo*> cards = QueltInfo::Present();
  const auto sun = std::ranges::find(cards, "The sun", &QueltInfo::Title);
  ASSERT_NE(sun, cards.end());
  (*sun)->Open();  // whoever reads what it is has found it, as has who looks closer
  mila.Run(0.5);
  mila.stage.Press(Key::Escape);
  ASSERT_TRUE(lesson.Reaches(3, 40));
  ASSERT_TRUE(lesson.CarryHome("Dark red ball"));
  EXPECT_TRUE(mila.Until([] { return Task() == "t.jupiter"; }, 10));

  // Killed, not sent home: his device says no goodbye, and the room has to notice by itself.
  jonas.Kill();
  auto slowly = std::make_optional<AsLongAsForPeople>();  // else parts end before the room has heard what she did
  // The lesson's scripts need a device that decides. Hers must take over before anything further
  // can happen.
  ASSERT_TRUE(mila.Until(&QueltCreatorNet::Decides));
  PlanetsLesson::PlayAlone();
  // The new device must go on from the state that the old one left: the same part, and a clock
  // that moves on from this second.
  const int second = PlanetsLesson::Value("clock")->Int();
  EXPECT_EQ(PlanetsLesson::Part(), 3);
  ASSERT_TRUE(lesson.WaitUntil(second + 3)) << "the clock runs on";
  ASSERT_TRUE(lesson.CarryHome("Large brown ball"));
  Stand(-3, -0.36f, 33.1f);
  EXPECT_TRUE(mila.Until([] { return Has("b.far"); }, 10));
  ASSERT_TRUE(lesson.CarryHome("Blue ball"));
  ASSERT_TRUE(lesson.Reaches(4));
  EXPECT_TRUE(mila.Until([] { return Task() == "t.hugo"; }, 10));

  ASSERT_TRUE(lesson.GoTo(5));
  Stand(-4.5f, 0, -0.85f);
  // Sets the clock close to the end of the part, while she stands on the field that she means.
  PlanetsLesson::Value("clock")->Set(296);
  ASSERT_TRUE(mila.Until([] { return Has("b.lie"); }, 20));
  Stand(-4.5f, 0, 1.05f);  // it counts where one stood when it was asked, not where one runs afterwards
  ASSERT_TRUE(lesson.Reaches(6));
  EXPECT_EQ(QueltScore::Skill("e.reason"), 100);
  // A wrong code first. It must neither open the lock nor lower her skill, which is checked
  // further down.
  PlanetsLesson::Control("Lock").EnterCode("123");
  PlanetsLesson::Value("clock")->Set(10);
  const auto rings = [&] {
    // Where the scripts begin after she has chosen her role, they ask whether she wants another: that comes first.
    if (QueltRolePicker::IsOpen()) QueltRolePicker::Close();
    return mila.stage.Has("QueltCall");
  };
  EXPECT_TRUE(mila.Until(rings, 40)) << "her phone rings, and she lets it";
  // Right this time. The lock alone isn't the end of the part: the glass eye has to be pressed,
  // too.
  PlanetsLesson::Control("Lock").EnterCode("458");
  ASSERT_TRUE(mila.Until([] { return Task() == "t.wave"; }, 10)) << "the lock has what it wants";
  PlanetsLesson::Control("Glass eye").Pressed();
  ASSERT_TRUE(lesson.Reaches(7));
  EXPECT_EQ(QueltScore::Skill("e.reason"), 100) << "a wrong code costs nothing";
  // Asks for a way from below to the loft and looks for a corner at the head of the stairs. The
  // clock is held at 0 meanwhile, so the part can't pass before the gate has opened.
  const auto leadsUpTheStairs = [] {
    PlanetsLesson::Value("clock")->Set(0);
    return std::ranges::any_of(QueltNavMesh::Route({2.9f, 0, 0.4f}, {-4.2f, 2.55f, -3.2f}), [](Vector3 corner) {
      return corner.x < -2 && corner.z < -3.5f && corner.y > 2;  // where they end, behind the rail
    });
  };
  EXPECT_TRUE(mila.Until(leadsUpTheStairs, 60)) << "the gate before them is open";
  Stand(4.2f, 2.6f, -3.2f);
  ASSERT_TRUE(lesson.Reaches(8));

  ASSERT_TRUE(lesson.GoTo(9));
  ASSERT_TRUE(mila.Until([] {
    PlanetsLesson::Value("clock")->Set(0);  // frames of a test are fast: the lesson would be over by then
    // As long as the network still lists two people, the value is put back to 2. A 1 can therefore
    // only come from the lesson itself after he has been dropped.
    if (QueltCreatorNet::EveryoneNow().size() > 1) PlanetsLesson::Value("people")->Set(2);
    return PlanetsLesson::Value("people")->Int() == 1;
  })) << "his place is given up";
  Stand(3.4f, 0, 2.5f);
  // Pretends that two are there, so the part keeps its time for arguing. She is on one side when
  // it passes second 42 and changes to the other afterwards, which is what the badge is for.
  PlanetsLesson::Value("people")->Set(2);  // who is alone gets no time to argue
  PlanetsLesson::Value("clock")->Set(38);
  ASSERT_TRUE(lesson.WaitUntil(42));
  PlanetsLesson::PlayAlone();
  Stand(-3.4f, 0, 2.5f);
  PlanetsLesson::Value("clock")->Set(296);
  ASSERT_TRUE(lesson.Reaches(10));
  EXPECT_EQ(PlanetsLesson::Value("choice")->Int(), 1) << "distances";
  EXPECT_TRUE(mila.Until([] { return Has("b.mind"); }, 10));

  PlanetsLesson::PlayAlone();
  ASSERT_TRUE(lesson.GoTo(11)) << "stands at " << PlanetsLesson::Part();
  EXPECT_TRUE(mila.Until([] { return Task() == "t.sky"; }, 10));
  // Makes sure that the lever brings the night and that it wasn't dark before.
  EXPECT_FALSE(DayNightManager::IsNight());
  PlanetsLesson::Control("Lever").Pressed();
  ASSERT_TRUE(lesson.Reaches(12));
  EXPECT_TRUE(mila.Until(&DayNightManager::IsNight, 10));
  EXPECT_TRUE(Has("b.hand"));
  ASSERT_TRUE(lesson.GoTo(13));
  EXPECT_EQ(QueltScore::Get("e.steps"), 100) << "ten for each thing that she did, or the group while she was there";
  // From here on, nothing depends on messages arriving within a part, so the stage may run fast
  // again.
  slowly.reset();
  // Remembered now, because the next session takes its place as soon as the lesson begins again,
  // and the table is fetched by this name.
  const std::string session = QueltSessions::Current();
  // Pairs of a column's title and the text expected under it, taken from the live score before the
  // session ends.
  std::vector<std::pair<std::string, std::string>> reached{{"Points", "100"}, {"Grade", QueltScore::Grade()->words}};
  for (const SkillDef& skill : QueltScore::Setup().skills) {
    const float level = QueltScore::Skill(skill.id);
    // A skill that was never rated is not a number and gets no column here. Others are rounded to
    // whole percent: 66.7 would be written as 67.
    if (!std::isnan(level)) reached.emplace_back(skill.Name() + " (%)", Numbers::Format(std::round(level)));
  }
  std::vector<std::string> badges;
  for (const std::string& badge : QueltScore::Badges()) badges.push_back(QueltScore::Setup().Badge(badge)->Name());
  reached.emplace_back("Badges", Text::Join(badges, " + "));
  PlanetsLesson::Value("clock")->Set(1000);
  EXPECT_TRUE(mila.Until(&ScoreResults::IsOpen, 20));
  const auto saysSteps = [&] {
    const std::vector<Label*> words = mila.stage.Find("QueltResults").AllBelow<Label>(false);
    return std::ranges::any_of(words, [](const Label* label) { return label->text() == "100"; });
  };
  EXPECT_TRUE(mila.Until(saysSteps)) << "the figure rises to it";
  mila.Run(1);
  const std::string tasks = ResultFigures::Tasks();
  mila.stage.Press(Key::Escape);
  EXPECT_TRUE(lesson.BeginAgain()) << "the next class can begin without him";

  // The table of the session that is over says the same as her card.
  SavedTable table("");
  const std::string name = QueltCreatorNet::NameOf(QueltCreatorNet::Me());
  const auto isThere = [&](const auto& one) { return table.Cell(name, one.first) == one.second; };
  // Fetches the session and makes the table again until all cells agree, at most 20 times. The
  // first pass has no table yet and therefore always fetches one.
  for (int tries = 0; tries < 20 && !std::ranges::all_of(reached, isThere); ++tries) {
    mila.Run(1);  // what she reached last may be on its way
    const auto read = QueltCreatorApi::Get("Sessions/get/" + session);
    ASSERT_TRUE(mila.Until([&] { return read.Done(); }));
    const std::optional<PastSession> past = PastSession::Read(read.Result().data);
    ASSERT_TRUE(past);
    const auto written = SessionExport::Table(*past);
    ASSERT_TRUE(mila.Until([&] { return written.Done(); }));
    table = SavedTable(written.Result().text());
  }
  // Compared one by one after the loop, so that a failure names the column.
  for (const auto& [title, value] : reached) EXPECT_EQ(table.Cell(name, title), value) << title;
  const std::string done = table.Cell(name, "Tasks done");
  // The blank after the number is part of the comparison: without it, a 1 in the table would also
  // fit "12 of 15" on the card.
  EXPECT_TRUE(tasks.starts_with(done + " ")) << tasks << " on the card, " << done << " in the table";
}

// Each role reads a line that the others don't have. The only pilot goes home while they look for the sun.
TEST_F(EightPlanetsTest, KeepsTheLinesOfARoleThatIsGone) {
  OtherDevice jonas(Visitor::Service(), "jonas", PlanetsLesson::Title);
  ASSERT_EQ(jonas.Ask("enter", mila), "in step");
  mila.Row(mila.FindScene(PlanetsLesson::Title)).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Part() == 0; }));
  QueltPlayers::Assign(QueltCreatorNet::Me(), "r.owl", std::nullopt, false);
  // Only two are in the room, so whoever isn't this player is the one who becomes the pilot.
  RoomPlayer* pilot = nullptr;
  for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
    if (player != QueltCreatorNet::Me()) pilot = player;
  }
  ASSERT_TRUE(pilot);
  QueltPlayers::Assign(pilot, "r.pilot", std::nullopt, false);
  ASSERT_TRUE(mila.Until([&] { return QueltPlayers::RoleOf(pilot) == "r.pilot"; }, 10));
  ASSERT_TRUE(lesson.GoTo(2));
  // The task's id and its words together, so that one comparison covers both which task it is and
  // which lines this role gets to read.
  const auto lines = [] {
    const QueltObjectives* list = QueltObjectives::Pinned();
    const TaskDef* task = list ? list->View().Current() : nullptr;
    return task ? task->id + ": " + task->detail.Get("en") : "";
  };
  ASSERT_TRUE(mila.Until([&] { return lines() == "t.sun: Only your card says:\nIt lies on a white plate."; }, 10))
      << lines();
  ASSERT_TRUE(lesson.GoTo(3));
  ASSERT_EQ(jonas.Ask("leave", mila), "done");
  // Holds the clock at 0 until the lesson has counted one person less, or the part could end
  // before that.
  ASSERT_TRUE(mila.Until([] {
    PlanetsLesson::Value("clock")->Set(0);
    return PlanetsLesson::Value("people")->Int() == 1;
  }));
  // Two line breaks mean three lines: the lines of the role that left have been added to what her
  // own card says.
  EXPECT_TRUE(mila.Until(
      [&] {
        PlanetsLesson::Value("clock")->Set(0);
        return lines().starts_with("t.mars") && std::ranges::count(lines(), '\n') == 2;
      },
      60))
      << lines();
  // The results know one list of tasks, not one for each card that she has had, and what is missing before it.
  EXPECT_TRUE(ResultFigures::Tasks().ends_with(" of 15 done")) << ResultFigures::Tasks();
  ASSERT_EQ(ResultFigures::Lists().size(), 2u);
  // The first list has the one task that she missed before. The second counts 13 as required,
  // whichever of the cards she had.
  EXPECT_EQ(ResultFigures::Lists()[0].left, std::vector<std::string>{"Count the planets"});
  EXPECT_EQ(ResultFigures::Lists()[1].required, 13);
}

// One of two people can't go on alone: it would leave the other one behind.
TEST_F(EightPlanetsTest, SomeStepsTakeTwo) {
  OtherDevice jonas(Visitor::Service(), "jonas", PlanetsLesson::Title);
  ASSERT_EQ(jonas.Ask("enter", mila), "in step");
  // Both devices have to run at the same speed: his is told here, and hers is set in the next line
  // for as long as `hurried` lives.
  ASSERT_EQ(jonas.Ask("hurry 3", mila), "hurries");
  const Tempo hurried(3);
  ASSERT_TRUE(lesson.Enter());
  for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
    if (player != QueltCreatorNet::Me()) QueltPlayers::Assign(player, "r.pilot", std::nullopt, false);
  }
  ASSERT_TRUE(lesson.GoTo(3));
  // All places are in the plan's axes, as Stand() takes them.
  const Vector3 away{-3.5f, 0, -0.8f}, model{1.15f, 0, 0.9f}, pea{-3, 0, 8.3f}, lock{-2.1f, 0, -3.6f},
      loft{4.2f, 2.6f, -3.2f};
  // His device takes the engine's axes, so x is mirrored here, as Stand() does for her. Both can
  // then be given the same place.
  const auto heStands = [&](Vector3 at) {
    const std::string place = std::to_string(-at.x) + " " + std::to_string(at.y) + " " + std::to_string(at.z);
    EXPECT_EQ(jonas.Ask("stand " + place, mila), "stands");
  };
  // Checks that something holds not just once but until the clock is more than 4 seconds further:
  // from 10 on, until it shows 15. It ends early when `holds` fails, and is false then, as it is
  // when the clock doesn't get there within the time.
  const auto stays = [&](const auto& holds) {  // for some rounds of the lesson
    const int from = PlanetsLesson::Value("clock")->Int();
    bool held = true;
    const auto isOver = [&] { return !(held = holds()) || PlanetsLesson::Value("clock")->Int() > from + 4; };
    return mila.Until(isOver, 30) && held;
  };
  const auto stand = [&](const char* name) {
    const auto& all = QueltDropSpot::Present();
    return std::ranges::any_of(
        all, [&](const QueltDropSpot* one) { return !one->Person() && one->Name() == name && one->Shown(); });
  };
  const auto neptuneShines = [] {
    const auto& all = QueltItem::Present();
    return std::ranges::any_of(
        all, [](const QueltItem* one) { return one->element().myName == "Blue ball" && one->ShownForMe(); });
  };

  heStands(away);
  Stand(model.x, model.y, model.z);
  const auto isJupiter = [](const QueltItem* one) { return one->element().myName == "Large brown ball"; };
  // Taken directly, without walking up to it: this test is about the stand, not about picking
  // things up.
  QueltItemRoom::Take(**std::ranges::find_if(QueltItem::Present(), isJupiter), false);
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("heavy")->Int() > 0; }, 10));
  EXPECT_TRUE(stays([&] { return !stand("Jupiter"); })) << "it is too heavy for her";
  // She steps back and he takes her place by the model, so the stand now appears because of him.
  Stand(0, 0, 3);
  heStands(model);
  ASSERT_TRUE(mila.Until([&] { return stand("Jupiter"); }, 20));
  EXPECT_EQ(PlanetsLesson::Value("held")->Int(), 1) << "he holds the stand while she is on her way";
  // Puts what she holds into a spot that accepts it, wherever she stands. The hand is asked anew
  // for each spot, since it is empty after the first that took it.
  const auto putHand = [] {
    for (QueltDropSpot* spot : std::vector(QueltDropSpot::Present())) {
      if (QueltBag::Hand() && !spot->Person() && spot->Accepts(*QueltBag::Hand())) spot->PutHand();
    }
  };
  putHand();
  ASSERT_TRUE(lesson.CarryHome("Dark red ball"));

  EXPECT_TRUE(stays([&] { return !neptuneShines(); })) << "nobody stands by the sun";
  heStands(pea);
  // With both by the sun, Neptune shines, but nobody has been left there alone yet. The wait until
  // "kept" is above 8 gives Hugo time to speak up wrongly.
  Stand(pea.x, pea.y, pea.z);
  EXPECT_TRUE(mila.Until(neptuneShines, 20));
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("kept")->Int() > 8; }, 30));
  EXPECT_FALSE(DialogueHud::IsOpen()) << "Hugo asks who stays by the sun, not who is about to run";
  const auto isNeptune = [](const QueltItem* one) { return one->element().myName == "Blue ball"; };
  // She takes the planet and he stays, which is the state that lets the lesson go on, even before
  // she has put it down.
  QueltItemRoom::Take(**std::ranges::find_if(QueltItem::Present(), isNeptune), false);
  EXPECT_TRUE(lesson.Reaches(4)) << "he can question Hugo while she carries it home";
  putHand();
  EXPECT_TRUE(mila.Until([] { return PlanetsLesson::Value("found")->Int() == 3; }, 10));

  // He is still in the garden while she has chosen. Once he has, too, he may still change his mind.
  const Vector3 garden{-2, -0.36f, 14}, mercury{-4.5f, 0, -0.85f}, venus{-4.5f, 0, 1.05f};
  ASSERT_TRUE(lesson.GoTo(5));
  heStands(garden);
  ASSERT_TRUE(lesson.WaitUntil(4));
  Stand(mercury.x, mercury.y, mercury.z);
  // Moves on to the second at which those who are missing are fetched. All must then be on this
  // side of z = 4, while he was at 14.
  PlanetsLesson::Value("clock")->Set(30);
  const auto isInside = [] {
    const auto& all = QueltCreatorNet::EveryoneNow();
    return std::ranges::all_of(all, [](const RoomPlayer* one) { return AvatarOf(one)->node().position().z < 4; });
  };
  EXPECT_TRUE(mila.Until(isInside, 20)) << "Hugo fetches him";
  EXPECT_TRUE(mila.Until([] { return PlanetsLesson::Value("away")->Int() == 2; }, 20)) << "she reads who is missing";
  // Near the end of the part, but he stands on no field. The lesson must wait instead of going on
  // with her choice alone.
  PlanetsLesson::Value("clock")->Set(296);
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("waits")->Int() > 0; }, 20)) << "he stands on no field";
  heStands(venus);
  // They stand on two different fields, and the clock is turned back to give them time to agree.
  // Once he joins her on the same one, the part can end.
  EXPECT_TRUE(mila.Until([] { return PlanetsLesson::Value("clock")->Int() < 296; }, 20));
  heStands(mercury);
  ASSERT_TRUE(lesson.Reaches(6));

  Stand(lock.x, lock.y, lock.z);
  // The first code has the right digits in the wrong order. Only the second counts, and even then
  // the part stays until somebody has waved.
  for (const char* code : {"485", "458"}) PlanetsLesson::Control("Lock").EnterCode(code);
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("right")->Int() > 0; }, 10));
  EXPECT_TRUE(stays([] { return PlanetsLesson::Part() == 6; })) << "nobody has waved";
  Stand(away.x, away.y, away.z);  // she looks where he is, and needn't come back to the lock
  ASSERT_EQ(jonas.Ask("use Wave", mila), "used");
  const auto isOpen = [] {
    // Put back at each look, so that the value can't grow until the lesson opens the lock out of
    // patience.
    PlanetsLesson::Value("right")->Set(2);  // it isn't open only because they took long
    return PlanetsLesson::Part() == 7;
  };
  ASSERT_TRUE(mila.Until(isOpen, 20)) << "they hear that it is open";

  Stand(loft.x, loft.y, loft.z);
  // One of two is up. The lesson has to have noticed her before the waiting for him can be tested.
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("wentUp")->Int() == 1; }, 10));
  EXPECT_TRUE(stays([] { return PlanetsLesson::Part() == 7; })) << "she would hear the story without him";
  heStands(loft);
  ASSERT_TRUE(lesson.Reaches(8));

  ASSERT_TRUE(lesson.GoTo(11));
  heStands(away);
  Stand(model.x, model.y, model.z);
  // The lever comes into being only when both stand by the model; with him elsewhere it stays away
  // for some rounds.
  const auto leverIsThere = [] { return Presence::Of(PlanetsLesson::Control("Lever").node()) == Presence::Here; };
  EXPECT_TRUE(stays([&] { return !leverIsThere(); }));
  heStands(model);
  EXPECT_TRUE(mila.Until(leverIsThere, 20));

  ASSERT_TRUE(lesson.GoTo(13));
  ASSERT_TRUE(SkipFilm());
  ASSERT_TRUE(lesson.Ask("Reply_n.results"));
  // She has seen the results, but the part must not end for him yet. Her second request, with a
  // yes, does end it.
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("seen")->Int() == 1; }, 20));
  EXPECT_TRUE(stays([] { return PlanetsLesson::Part() == 13; })) << "he is still in the garden";
  ASSERT_TRUE(lesson.Ask("Reply_n.hurry.yes"));
  EXPECT_TRUE(lesson.Reaches(14)) << "but she can ask a second time";
}

// Ada says how one comes back in. Hugo strolls about, but stands still for whoever brings him his tomato.
TEST_F(EightPlanetsTest, HelpsWhoStraysInTheGarden) {
  ASSERT_TRUE(lesson.Enter());
  ASSERT_TRUE(lesson.GoTo(3));
  ASSERT_TRUE(SkipFilm(20));
  Stand(-9, -0.36f, 3);
  EXPECT_TRUE(mila.Until([] { return PlanetsLesson::Value("lost")->Int() == 1; }, 10));

  const auto& spots = QueltDropSpot::Present();
  // Hugo is the drop spot that has a Person, and the tomato is the item that he accepts, so
  // neither is looked up by name.
  const auto hugo = std::ranges::find_if(spots, [](const QueltDropSpot* one) { return one->Person() != nullptr; });
  ASSERT_NE(hugo, spots.end());
  const auto& items = QueltItem::Present();
  const auto tomato =
      std::ranges::find_if(items, [&](const QueltItem* one) { return one->Def() && (*hugo)->Accepts(one->Unit()); });
  ASSERT_NE(tomato, items.end());
  // A reference to his node: position() gives where he is at that moment, not where he was here.
  const Node& him = (*hugo)->node();
  Stand(-3, 0, 0);
  QueltItemRoom::Take(**tomato, false);
  ASSERT_TRUE(mila.Until([] { return QueltBag::Hand() != nullptr; }, 10));
  // Already in the engine's axes, so without Stand(). She comes to stand two units along +z from
  // him, with the tomato in her hand.
  PlayerMovement::Instance()->changeMyPosition(him.position() + Forward * 2);
  mila.Run(1);
  const Vector3 before = him.position();
  // Half a minute would be enough for him to stroll on. He may shift a little, but by less than
  // 0.5.
  mila.Run(30);
  EXPECT_LT(Distance(him.position(), before), 0.5f);
  (*hugo)->PutHand();
  EXPECT_TRUE(mila.Until([] { return Has("b.tomato"); }, 10));
}

TEST_F(EightPlanetsTest, WhoTakesASideReadsWhichOneItIs) {
  ASSERT_TRUE(lesson.Enter());
  ASSERT_TRUE(lesson.GoTo(9));
  ASSERT_TRUE(SkipFilm());
  // The side for sizes; the name that she should read in the news is looked for in its labels.
  Stand(3.4f, 0, 2.5f);
  const auto isSize = [](const Label* label) { return label->text() == "True sizes"; };
  EXPECT_TRUE(mila.Until(
      [&] {
        return mila.stage.Has("News") && std::ranges::any_of(mila.stage.Find("News").AllBelow<Label>(false), isSize);
      },
      15));
}

// Whoever walks through one side on the way to the other hasn't chosen yet, and nobody is left out between them.
TEST_F(EightPlanetsTest, OneMayChangeOnesMindUntilTheEnd) {
  ASSERT_TRUE(lesson.Enter());
  ASSERT_TRUE(lesson.GoTo(9));
  ASSERT_TRUE(SkipFilm());
  const Vector3 between{0, 0, 0.5f}, distances{-3.4f, 0, 2.5f}, sizes{3.4f, 0, 2.5f};
  const auto stand = [&](Vector3 at) { Stand(at.x, at.y, at.z); };
  stand(between);
  ASSERT_TRUE(lesson.WaitUntil(6));
  // Stand() gives her half a second there before she moves on, which is less than the lesson takes
  // for a choice. The clock would jump ahead if it had counted.
  stand(distances);
  stand(between);
  mila.Run(5);
  EXPECT_LT(PlanetsLesson::Value("clock")->Int(), 100) << "she only passed";
  stand(sizes);
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("clock")->Int() >= 290; }, 30));
  // Once somebody has chosen, the clock jumps close to the end. As she is alone, nobody disagrees,
  // so it jumps past the time kept for arguing, to 297 or later.
  EXPECT_GE(PlanetsLesson::Value("clock")->Int(), 297) << "who agree needn't wait as those do who argue";
  // She leaves her side again in the last seconds. The part may not end with her old choice, and
  // counts how long it waits instead.
  stand(between);
  ASSERT_TRUE(mila.Until([] { return PlanetsLesson::Value("waits")->Int() > 1; }, 30));
  EXPECT_EQ(PlanetsLesson::Part(), 9) << "everybody waits for her";
  stand(distances);
  ASSERT_TRUE(lesson.Reaches(10));
  // The side on which she stood last counts, not the one that made the clock jump.
  EXPECT_EQ(PlanetsLesson::Value("choice")->Int(), 1);
}

// Jonas leads, and has given up his role.
TEST_F(EightPlanetsTest, NobodyWaitsForWhoOnlyWatches) {
  OtherDevice jonas(Visitor::Service(), "jonas", PlanetsLesson::Title);
  ASSERT_EQ(jonas.Ask("enter", mila), "in step");
  ASSERT_TRUE(lesson.Enter());
  ASSERT_TRUE(lesson.GoTo(1));
  // Takes the role from everybody but her, which leaves her as the only one whose place matters.
  for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
    if (player != QueltCreatorNet::Me()) QueltPlayers::Assign(player, "", std::nullopt, false);
  }
  ASSERT_TRUE(lesson.GoTo(5));
  ASSERT_TRUE(lesson.WaitUntil(3));
  Stand(-4.5f, 0, -0.85f);
  const auto goesOn = [] {  // at once, not second by second
    const int second = PlanetsLesson::Value("clock")->Int();
    // Lets the clock run only from 24 to 28 and sends it back to 24 from 29 to 289. The second 290
    // can thus be reached only by a jump that the lesson makes itself, not by waiting.
    if (second < 24 || (second > 28 && second < 290)) PlanetsLesson::Value("clock")->Set(24);
    return second >= 290;
  };
  EXPECT_TRUE(mila.Until(goesOn, 20));
}

struct EightPlanetsVisitors : EightPlanetsTest {
  // Brings the lesson to the visitors and then sets "people", so that the part behaves as with a
  // group of that size though she is alone. It returns false at the first step that fails, before
  // the value is set.
  bool Begin(int people) {
    if (!lesson.Enter() || !lesson.GoTo(10) || !lesson.WaitUntil(12)) return false;
    if (!SkipFilm(20)) return false;
    PlanetsLesson::Value("people")->Set(people);
    return true;
  }
  // Waits until the visitor is free, asks, chooses the reply and waits for it to be counted. A
  // failed ASSERT here leaves this function only; the test itself goes on with its next line.
  void Answer(const char* visitor, const std::string& reply) {
    const int before = PlanetsLesson::Value("answered")->Int();
    // The prompt above a visitor shows that one can talk to them now. The clock is held at 20
    // during the wait, or the part could end first.
    const auto offers = [&] {
      PlanetsLesson::Value("clock")->Set(20);
      return std::ranges::any_of(QueltCharacter::Present(), [&](const QueltCharacter* one) {
        return IsCalled(one->element().myName, visitor) && one->node().Child("TalkPrompt");
      });
    };
    ASSERT_TRUE(mila.Until(offers, 30)) << visitor;
    PlanetsLesson::TalkTo(visitor);
    // A visitor may say a good deal before the choices appear, hence the long time.
    ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Reply_" + reply); }, 120)) << reply;
    mila.Run(0.5);
    mila.stage.Click("Reply_" + reply);
    ASSERT_TRUE(mila.Until([&] { return PlanetsLesson::Value("answered")->Int() > before; }, 30)) << reply;
  }
};

TEST_F(EightPlanetsVisitors, AreSharedOutByTwoPeople) {
  ASSERT_TRUE(Begin(2));
  Answer("Emil", "q1.four");
  mila.Run(2);
  EXPECT_EQ(PlanetsLesson::Part(), 10);
  // Stands in for the other person: Noor has been heard, and the count is 2. With the answer to
  // Rosa it is 3, and all three visitors are done.
  PlanetsLesson::Value("noorHeard")->Set(1);  // the other one has answered her
  PlanetsLesson::Value("answered")->Set(2);
  Answer("Rosa", "q9.a");
  EXPECT_TRUE(lesson.Reaches(11)) << "what one answers counts for both";
}

// In a large group, others still talk with them.
TEST_F(EightPlanetsVisitors, AskMoreOfWhoHasAnsweredThemAll) {
  ASSERT_TRUE(Begin(9));
  Answer("Emil", "q1.four");
  Answer("Noor", "m.mercury");
  Answer("Rosa", "q9.c");
  EXPECT_EQ(PlanetsLesson::Part(), 10);
  Answer("Rosa", "s.step30");
  Answer("Noor", "q2.hugo");
  EXPECT_EQ(PlanetsLesson::Part(), 10);
  Answer("Emil", "m.mars");
  EXPECT_TRUE(lesson.Reaches(11)) << "she needn't wait for anybody";
}

// Somebody who comes late must not tear the others away from what they do.
TEST_F(EightPlanetsTest, WhoComesLaterMovesNobody) {
  mila.Row(mila.FindScene(PlanetsLesson::Title)).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  ASSERT_TRUE(mila.Appear());
  const Node& me = PlayerMovement::Instance()->node();
  // In the engine's axes. The place is far enough from where one arrives that being moved would
  // show.
  PlayerMovement::Instance()->changeMyPosition({-1, 0, 2.5f});
  mila.Run(0.5);
  const Vector3 before = me.position();
  const auto jonas = Make<Stroller>("Jonas", 2);
  jonas->Follow(Multiplayer::Client());
  // The other visitor runs in this same program and does nothing unless it is pumped, so the
  // condition itself keeps it going until its figure is there.
  ASSERT_TRUE(mila.Until([&] {
    jonas->Pump();
    return PlayerNetworkSetup::Live->size() > 1;
  }));
  mila.Run(0.5);
  // Measured half a second after he appears, when a move caused by his coming would have happened.
  EXPECT_LT(Distance(me.position(), before), 0.5f);
}

}  // namespace
