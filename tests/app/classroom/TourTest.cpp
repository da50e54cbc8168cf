// Somebody is shown around on the island.
#include "app/activity/seats/QueltSitting.h"
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/client/QueltTutorialAccount.h"
#include "app/backend/session/QueltTutorialSession.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/pages/PageStore.h"
#include "app/classroom/props/SittingBtn.h"
#include "app/classroom/tours/QueltTourCardVR.h"
#include "app/classroom/tours/QueltTourSwitch.h"
#include "app/classroom/tours/QueltTutorialDirector.h"
#include "app/classroom/tours/QueltTutorialVoice.h"
#include "app/classroom/tours/QueltWorldTour.h"
#include "app/classroom/tours/QueltWorldTourEntry.h"
#include "app/classroom/tours/TourIsland.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/saving/SceneSaver.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/MyFeet.h"
#include "app/settings/QueltSettingsPanel.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "base/data/Assets.h"
#include "engine/render/Camera.h"
#include "tests/support/app/Learners.h"
#include "tests/support/app/Meanwhile.h"

using namespace Quelt::Tutorial;

namespace {

struct TourTest : testing::Test {
  Visitor mila;

  // Three waits, one after the other: the room, one's own avatar, and the first card. Line reads
  // what the tour shows at the moment, so a test that asked sooner could find it empty.
  void Enter() {
    QueltWorldTourEntry::Enter();
    ASSERT_TRUE(mila.Arrive());
    ASSERT_TRUE(mila.Appear());
    ASSERT_TRUE(mila.Until([] { return !QueltWorldTour::CurrentLine->empty(); }));
  }
  static std::string Line() { return *QueltWorldTour::CurrentLine; }
  bool Comes(const std::string& line) {
    return mila.Until([&] { return Line() == line; }, 15);
  }
  // Steps before it are skipped.
  bool SkipTo(const std::string& line) {
    // Each time the condition is asked, the current step is skipped until the wanted line shows.
    // Steps go forward, so the line has to lie ahead; one that is already past would be waited for
    // in vain until the 40 s are over.
    return mila.Until(
        [&] {
          if (Line() != line) Scenes::Find("QueltWorldTour")->Get<QueltWorldTour>()->OnSkipStep();
          return Line() == line;
        },
        40);
  }
  static void StandAt(const char* anchor, Vector3 off = {}) {
    PlayerMovement::Instance()->changeMyPosition(TourIsland::Anchor(anchor)->position + off + Up * 0.05f);
  }
};

TEST_F(TourTest, WhoTurnsBackOnTheWayCanSetOutAgain) {
  QueltTutorialDirector::RequestWorldTour();
  // One frame lets the way to the island begin without getting there, so that Leave comes in the
  // middle of it.
  mila.stage.Frame();
  Quelt::UI::QueltLoadingHome::Leave();
  mila.Run(0.5);
  ASSERT_TRUE(mila.In("HomeScene"));
  QueltTutorialDirector::RequestWorldTour();
  EXPECT_TRUE(mila.Arrive());
}

TEST_F(TourTest, OneLearnsToWalkByWalking) {
  Enter();
  if (HasFatalFailure()) return;
  EXPECT_EQ(Line(), "tut_pc_01_drag");  // the pointer is free here: it's the right button that turns the view
  mila.stage.MoveMouse({640, 400});
  mila.stage.HoldMouse(true, Mouse::RightButton);
  for (int i = 0; i < 100 && Line() == "tut_pc_01_drag"; ++i) {
    // A triangle wave: i = 10 gives 10 and x 650, i = 20 the far end at 900, i = 30 gives 10 and
    // 650 again. Going back and forth keeps the pointer within that stretch for as long as the
    // step needs.
    const int across = i % 40 < 20 ? i % 40 : 40 - i % 40;  // to the right and back
    mila.stage.MoveMouse({400 + static_cast<float>(across) * 25, 400});
    mila.Run(0.05);
  }
  mila.stage.HoldMouse(false, Mouse::RightButton);
  ASSERT_TRUE(Comes("tut_pc_02_walk"));
  StandAt("Ring1");
  ASSERT_TRUE(Comes("tut_pc_03_run"));
  mila.stage.Hold(Key::LeftShift);
  mila.stage.Hold(Key::W);
  EXPECT_TRUE(Comes("tut_pc_04_jump"));
  mila.stage.Hold(Key::W, false);
  mila.stage.Hold(Key::LeftShift, false);

  ASSERT_TRUE(SkipTo("tut_pc_07_sit"));
  StandAt("Chair", {0.2f, 0, 0.9f});
  mila.Run(1);
  mila.stage.Press(Key::E);
  ASSERT_TRUE(Comes("tut_pc_08_stand"));
  using Quelt::Creator::QueltSitting;
  // The card may change while one is still sitting down. Waiting for Seated makes sure that the
  // next press of E stands up.
  ASSERT_TRUE(mila.Until([] { return QueltSitting::phase() == QueltSitting::Phase::Seated; }));
  mila.Run(1.5);
  mila.stage.Press(Key::E);
  ASSERT_TRUE(Comes("tut_pc_09_enlarge"));
}

TEST_F(TourTest, TheLookoutIsAsHighAsOneCanJump) {
  Enter();
  if (HasFatalFailure()) return;
  // Kept for the end: whatever the step does to the jump for the lookout, the height has to be the
  // usual one afterwards.
  const float usual = PlayerMovement::Instance()->jumpHeight;
  ASSERT_TRUE(SkipTo("tut_pc_04_jump"));
  // Below the platform and 2.7 m from its anchor in z; with the view turned to 180, W walks
  // towards it. The 0.3 s of walking are the run-up, and W stays held through the jump to land on
  // top.
  StandAt("Platform", {0, -1, 2.7f});
  CameraOrbit::Current()->xDeg = 180;
  mila.Run(0.4);
  mila.stage.Hold(Key::W);
  mila.Run(0.3);
  mila.stage.Press(Key::Space);
  mila.Run(1);
  mila.stage.Hold(Key::W, false);
  EXPECT_TRUE(Comes("tut_pc_05_zoom_in"));
  EXPECT_EQ(PlayerMovement::Instance()->jumpHeight, usual);
}

TEST_F(TourTest, PicturesAndThingsSayThatOneIsTooFarAway) {
  Enter();
  if (HasFatalFailure()) return;
  // Stands away from the thing, turns the view back to it and clicks where it appears on the
  // screen. The result is whether a toast came up; the 6 m in both calls are what is too far.
  const auto says = [&](const char* anchor, Vector3 from, Vector3 place) {
    StandAt(anchor, from);
    CameraOrbit::Current()->xDeg = 180;
    mila.Run(1.5);
    const Vector3 seen = Camera::Main()->ToScreen(place);
    mila.stage.ClickAt({seen.x, seen.y});
    mila.Run(0.5);
    return mila.stage.Has("Toast");
  };
  ASSERT_TRUE(SkipTo("tut_pc_09_enlarge"));
  EXPECT_TRUE(says("Painting", {0.8f, -1.7f, 6}, TourIsland::Anchor("Painting")->position));
  EXPECT_FALSE(ViewImageOnClickManager::IsOpen());
  // The first toast has to be gone, or the second check would find that one and pass without a new
  // message.
  EXPECT_TRUE(mila.Until([&] { return !mila.stage.Has("Toast"); }, 10));
  const Node& lantern = TourIsland::Piece("TUT_Lantern")->node();
  ASSERT_TRUE(SkipTo("tut_pc_11_pickup"));
  EXPECT_TRUE(says("LanternTable", {0.8f, 0, 6}, lantern.position() + Up * 0.15f));
  EXPECT_FALSE(QueltFlatGrab::Held());
}

// A finger on the post means it, as the card says.
TEST_F(TourTest, WhoTouchesThePostPutsTheLanternOnIt) {
  Enter();
  if (HasFatalFailure()) return;
  ASSERT_TRUE(SkipTo("tut_pc_11_pickup"));
  QueltFlatGrab::Instance->Carry(*TourIsland::Piece("TUT_Lantern"));
  ASSERT_TRUE(Comes("tut_pc_12_drop"));
  StandAt("Stand", {1.5f, 0, 1.1f});  // the lantern isn't above it
  PlayerMovement::Instance()->node().SetRotation(Quaternion::Looking(-Forward));
  CameraOrbit::Current()->xDeg = 180;
  mila.Run(1.5);
  const Vector3 post = Camera::Main()->ToScreen(TourIsland::Anchor("Stand")->position + Up * 0.6f);
  mila.stage.ClickAt({post.x, post.y});
  EXPECT_TRUE(mila.Until(&TourLearner::LanternOnStand, 3));
}

// What keeps people out of the water can't be seen: nor may it push the camera into their back.
TEST_F(TourTest, OnesOwnAvatarStaysInSightOnTheJetty) {
  Enter();
  if (HasFatalFailure()) return;
  CameraOrbit& orbit = *CameraOrbit::Current();
  for (float heading : {0, 90, 180, 270}) {
    orbit.xDeg = heading;
    mila.stage.Run(2);
    // Anything that pushed the camera in would bring it nearer to the head than it wants to be.
    // One metre of slack is allowed, and four headings are tried because the view may be blocked
    // on just one side.
    EXPECT_NEAR(Distance(orbit.node().position(), orbit.HeadPoint()), orbit.DesiredDistance(), 1) << heading;
  }
}

TEST_F(TourTest, SettingsLeadToTheIsland) {
  using Quelt::UI::QueltSettingsPanel;
  QueltSettingsPanel::Open();
  mila.Run(0.5);
  mila.stage.Click("Tours/WorldTour/Start");
  EXPECT_TRUE(mila.Arrive());
  EXPECT_TRUE(QueltTutorialSession::InTourRoom());
}

TEST_F(TourTest, TheCardLeavesWavingInSightAndTheWayToTheStartWorks) {
  Enter();
  if (HasFatalFailure()) return;
  ASSERT_TRUE(SkipTo("tut_all_wave"));
  mila.Run(0.5);
  mila.stage.Click("ToolRail/Animations");
  mila.Run(2);
  mila.stage.Click("Reactions/Wave");
  const Vector3 start = SpawnManager::Instance->spawnPosition.position;
  for (const char* line : {"tut_all_start_home", "tut_all_settings"}) {  // the first one doesn't wait for slow readers
    ASSERT_TRUE(Comes(line));
    // One walks away first: in the second round one would otherwise still be at the start, and the
    // check would pass without the button doing anything.
    StandAt("Stand", {0, 0, 1.1f});
    mila.Run(0.5);
    mila.stage.Click("UpperMenu/Place");
    mila.Run(0.3);
    EXPECT_LT(Distance(*MyFeet(), start), 1) << line;
  }
}

TEST_F(TourTest, TheLanternIsCarriedToItsPost) {
  Enter();
  if (HasFatalFailure()) return;
  ASSERT_TRUE(SkipTo("tut_pc_11_pickup"));
  RuntimeMadeObject* lantern = TourIsland::Piece("TUT_Lantern");
  ASSERT_TRUE(lantern);
  QueltFlatGrab::Instance->Carry(*lantern);
  ASSERT_TRUE(Comes("tut_pc_12_drop"));
  const Vector3 stand = TourIsland::Anchor("Stand")->position;
  PlayerMovement::Instance()->changeMyPosition(stand + Vector3{0, 0.05f, 1.1f});
  PlayerMovement::Instance()->node().SetRotation(Quaternion::Looking(-Forward));
  mila.Run(1.5);
  mila.stage.Press(Key::E);
  mila.Run(1.5);
  EXPECT_TRUE(TourLearner::LanternOnStand());
  EXPECT_NE(Line(), "tut_pc_12_drop");
}

TEST_F(TourTest, TheIslandIsTheirsAloneAndNothingOfItIsSaved) {
  Enter();
  if (HasFatalFailure()) return;
  EXPECT_TRUE(ScenePermissionService::Instance().CanEditScene());
  EXPECT_TRUE(SceneSaver::BlocksSaving());
  // The room agrees that they may change what stands there.
  RuntimeMadeObject* lamp = TourIsland::Piece("TUT_LampPost");
  ASSERT_TRUE(lamp);
  EXPECT_FALSE(lamp->isMeshVisible);
  QueltTourSwitch::ToggleLamp();
  EXPECT_TRUE(mila.Until([&] { return lamp->isMeshVisible; }));

  // The tour keeps its pages in a store other than the ApiPageStore. After GoHome the check is
  // turned round, since a store left behind would serve the next room as well.
  EXPECT_FALSE(dynamic_cast<ApiPageStore*>(&IPageStore::Current()));
  const std::string room = Multiplayer::Client().room()->name;
  Guests others;
  others.web.Trust(Visitor::Service().address(), Visitor::Service().Certificate());
  Guest& lena = others.Add("lena");
  lena.Connect(Visitor::Service().RoomAddress(), Visitor::Service().Ticket(others.web, "lena"));
  // Mila and the guests each have to be driven while one waits for something that happens between
  // them. The inner condition is true at once, so the others get their turn without holding her
  // up.
  const auto meanwhile = [&](const auto& holds) {
    return Meanwhile(mila, [&] { others.Until([] { return true; }); }, holds, 30);
  };
  ASSERT_TRUE(meanwhile([&] { return lena.client->ready(); }));
  // Zero means no answer yet. Waiting for a code before looking at In() keeps a slow answer from
  // being mistaken for a refusal.
  int refused = 0;
  lena.client->JoinFailed.Listen(&lena, [&](RoomClient::How, int code, const std::string&) { refused = code; });
  lena.client->JoinByName(room);
  EXPECT_TRUE(meanwhile([&] { return refused != 0; }));
  EXPECT_FALSE(lena.In());

  ASSERT_TRUE(mila.GoHome());
  EXPECT_FALSE(*QueltTutorialSession::Active);
  EXPECT_FALSE(QueltWorldTour::IsRunning());
  EXPECT_TRUE(dynamic_cast<ApiPageStore*>(&IPageStore::Current()));  // which the next room needs
  EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
}

TEST_F(TourTest, EveryStepCanBeSkippedAndTheLastOneLeadsHome) {
  Enter();
  if (HasFatalFailure()) return;
  ASSERT_TRUE(SkipTo("tut_all_finish"));
  // Nobody walks back from 20 m below: being above -1 within 3 s means that one was brought up
  // again.
  PlayerMovement::Instance()->changeMyPosition(Up * -20);  // off the edge of the world
  EXPECT_TRUE(mila.Until([] { return MyFeet()->y > -1; }, 3));
  StandAt("Gate");
  EXPECT_TRUE(mila.Until([&] { return mila.In("HomeScene"); }));
}

TEST(TourCard, FollowsAHeadThatTurnsAway) {
  struct Case {
    const char* what;
    float angle, far;
    bool moves;
  };
  for (const Case& one : {Case{"a little aside", 20, 1.3f, false},
                          {"out of sight", 40, 1.3f, true},
                          {"too far away", 0, 2, true},
                          {"too near", 0, 0.6f, true}}) {
    // The card is put at an angle in degrees and a distance from the eyes, which look Forward. No
    // value from Wanted means that it may stay: at 1.3 m, 20 degrees aside is near enough and 40
    // isn't.
    const Vector3 eyes{3, 1.6f, 1}, card = eyes + Quaternion::Around(Up, one.angle) * Forward * one.far;
    EXPECT_EQ(QueltTourCardVR::Wanted(eyes, Forward, card, false).has_value(), one.moves) << one.what;
  }
}

TEST(TourCard, StandsBesideWhatItSpeaksOf) {
  const Vector3 eyes{3, 1.6f, 1}, light = eyes + Forward * 4 - Up;
  Vector3 card = eyes + Forward * QueltTourCardVR::Distance;
  // Degrees from straight ahead, positive to the right: a card 1 m right and 1 m ahead of the eyes
  // is at 45.
  const auto aside = [&] { return std::atan2(card.x - eyes.x, card.z - eyes.z) / ToRadians; };
  const auto look = [&](float heading) {
    const auto next = QueltTourCardVR::Wanted(eyes, Quaternion::Around(Up, heading) * Forward, card, false, light);
    card = next.value_or(card);
    return next.has_value();
  };
  EXPECT_TRUE(look(0));
  EXPECT_GT(std::abs(aside()), 20);
  const float before = aside();
  for (const float heading : {3.0f, -3.0f, 5.0f, -5.0f}) EXPECT_FALSE(look(heading)) << "the head is never quite still";
  // The head turns away from the side where the card is: more than 20 degrees on one side and 15
  // on the other make over 35 between them. The product below is negative when the card has
  // changed sides.
  EXPECT_TRUE(look(before > 0 ? -15 : 15)) << "it is out of sight there";
  EXPECT_LT(aside() * before, 0);
  EXPECT_TRUE(look(90));
  EXPECT_NEAR(aside(), 90, 0.1f) << "nobody looks at the light";
}

TEST(TutorialVoice, SilentLinesTakeAsLongAsOneReadsThem) {
  const std::pair<const char*, float> cases[] = {
      {"", 1.5f}, {"Hello", 1.6f}, {"one two three four five six seven eight nine ten", 4}};
  for (const auto& [words, seconds] : cases) EXPECT_NEAR(QueltTutorialVoice::Estimate(words), seconds, 1e-4f) << words;
}

// Whoever changes a text has it spoken again: tools/speak-tours.
TEST(TutorialVoice, SaysWhatTheCardsSay) {
  Stage stage(StartQuelt);
  for (const char* language : {"en", "fr"}) {
    Quelt::UI::QueltLoc::SetLanguage(language);
    // A missing file or one that can't be read becomes an empty list, and the size check below
    // turns that into a failure; the loop alone would pass over it in silence.
    const Json spoken =
        ReadJson(Assets::Read("Tutorial/Voice/" + std::string(language) + ".json").value_or("")).OrDefault();
    EXPECT_GT(spoken.size(), 20u);
    for (const auto& [line, text] : spoken.items()) {
      EXPECT_EQ(Quelt::UI::QueltLoc::Get("tutorial." + line), text.get<std::string>()) << language;
      EXPECT_TRUE(QueltTutorialVoice::HasRecording(line)) << language << " " << line;
    }
  }
}

}  // namespace
