// What a ready-made space offers to a class.
#include "app/backend/access/ScenePermissionService.h"
#include "app/backend/session/UserData.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/notices/MeantInRoom.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/moving/CameraManager.h"
#include "app/people/moving/FreeFloor.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/RaiseHand.h"
#include "app/room/places/CameraCloseView.h"
#include "app/room/places/PlayerColliderDetector.h"
#include "app/room/places/ReadyMadePlaces.h"
#include "app/space/media/QueltSpaceVideo.h"
#include "app/space/surroundings/Surroundings.h"
#include "engine/animation/Animator.h"
#include "tests/support/app/Visitor.h"

namespace {

// Puts one visitor into the ready-made space "Studio" to try its places, furniture, views, door,
// raised hands and shared pages. A failed ASSERT within Enter leaves only Enter itself, so each
// test that calls it asks HasFatalFailure before it goes on.
struct ReadyMadeSpaceTest : testing::Test {
  Visitor mila;
  void Enter() {
    ASSERT_TRUE(mila.EnterReadyMade("Studio"));
    ASSERT_TRUE(mila.Appear());
    // The places can exist while their arrangement is still null, so both are awaited; the chairs
    // are looked up through that arrangement later.
    ASSERT_TRUE(mila.Until([] { return ReadyMadePlaces::Here && !ReadyMadePlaces::Here->Arrangement().IsNull(); }));
    mila.Run(1);  // she has followed the last call to gather
  }
  static Vector3 Feet() { return PlayerMovement::Instance()->node().position(); }
};

TEST_F(ReadyMadeSpaceTest, AClassGathersWithRoomForEverybody) {
  Enter();
  if (HasFatalFailure()) return;
  PlayersPositionChanger& gathering = ReadyMadePlaces::Here->Gathering();
  constexpr float Door = 4.6f;  // beyond it lies the terrace
  ASSERT_LT(Feet().z, Door);
  // Three calls follow each other without a frame between them, so they compete, and she must not
  // be carried back and forth.
  gathering.ChangePlayerPosition("outside");
  gathering.ChangePlayerPosition("inside");
  gathering.ChangePlayerPosition("outside");  // the last one counts
  EXPECT_TRUE(mila.Until([&] { return Feet().z > Door; }, 10));
  // Another second shows that none of the earlier calls takes effect late and brings her back
  // inside.
  mila.Run(1);
  EXPECT_GT(Feet().z, Door);

  for (const PositionChanger& area : gathering.scenesSpawnPoints) {
    // Twenty places are asked for in each area. Each has to lie on the right side of the door, on
    // free floor and more than 0.7 m from those before it, so all 190 pairs are compared.
    const std::vector<Vector3> places = PlayersPositionChanger::Places(*area.spawnPositionsParent, 20);
    ASSERT_GE(places.size(), 20u) << area.sceneName;
    for (size_t i = 0; i < 20; ++i) {
      EXPECT_EQ(places[i].z > Door, area.sceneName == "outside");
      EXPECT_TRUE(FreeFloor::At(places[i])) << area.sceneName << i;
      for (size_t other = 0; other < i; ++other) EXPECT_GT(Distance(places[i], places[other]), 0.7f);
    }
  }
}

TEST_F(ReadyMadeSpaceTest, NobodyIsOfferedToChangeWhatWouldNotBeSaved) {
  Enter();
  if (HasFatalFailure()) return;
  // Even an administrator may not edit here, so the refusal comes from the space and not from the
  // person's role.
  UserData::Instance->isAdmin = true;
  const ScenePermissionService& rights = ScenePermissionService::Instance();
  EXPECT_FALSE(rights.CanEditScene());
  EXPECT_FALSE(rights.CanEditScenarios());
}

TEST_F(ReadyMadeSpaceTest, TheRoomIsSetForATalkAndNobodyStandsInAChair) {
  Enter();
  if (HasFatalFailure()) return;
  // The groups of chairs share a parent with the first environment's object, so that parent leads
  // to "groups" and "rows" by name.
  const auto chair = [](const char* arrangement) {
    const Node* group = ReadyMadePlaces::Here->Arrangement().envs.front().envObject->parent()->Child(arrangement);
    return group->active();
  };
  EXPECT_TRUE(chair("groups") && !chair("rows"));
  PlayerMovement::Instance()->changeMyPosition({-0.9f, 0.05f, 0.7f});  // where a chair will be
  mila.Run(0.2);
  ReadyMadePlaces::Here->Arrangement().SelectEnvironement("rows");
  ASSERT_TRUE(mila.Until([&] { return chair("rows") && !chair("groups"); }));
  mila.Run(0.3);
  EXPECT_TRUE(FreeFloor::At(Feet()));
  // A height near 0 tells that she was moved to the floor beside the chairs and not up onto a
  // seat.
  EXPECT_NEAR(Feet().y, 0, 0.2f);
}

// Nobody is brought there, and no ready-made activity is put there.
TEST_F(ReadyMadeSpaceTest, NoFloorIsFreeWhereFurnitureStands) {
  Enter();
  if (HasFatalFailure()) return;
  const auto& furniture = Surroundings::Here->node().Child("Furniture")->children();
  EXPECT_GT(furniture.size(), 10u);
  for (const Node* thing : furniture) {
    // The answer is optional: empty means that no floor is free there, and a place is accepted
    // only above the thing's own position.
    const auto floor = FreeFloor::At(thing->position());
    EXPECT_TRUE(!floor || floor->y > thing->position().y) << thing->name;  // one can stand on a low table
  }
}

// The close view borrows the camera and holds her walk. It has to return the view she had and drop
// its own hold, once on Escape and once when she is moved elsewhere.
TEST_F(ReadyMadeSpaceTest, ACloseViewGivesBackWhatItTookAndNothingElse) {
  Enter();
  if (HasFatalFailure()) return;
  CameraCloseView& picture = *CameraCloseView::Instances->front();
  PlayerMovement::Instance()->changeMyPosition(
      {picture.node().position().x, 0.05f, picture.node().position().z + 1.5f});
  mila.Run(0.5);
  CameraManager& cameras = *CameraManager::Instance;
  // She starts in first person, as a return to the usual view from behind would not show that the
  // earlier one was remembered.
  cameras.showFpsCamera();
  const Object moderator;
  // This is a second holder besides the picture. Holds are told apart by who has them, so closing
  // the picture may end only its own.
  QueltMoveLock::Hold(&moderator);
  picture.onClickBtn();
  ASSERT_TRUE(picture.viewing());
  mila.Run(1.5);
  const Vector3 eye = Camera::Main()->node().position();
  EXPECT_NEAR(Distance(eye, picture.node().position()), 1.7f, 0.3f);
  // A dot product above 0.95 means less than about 18 degrees between her gaze and the line
  // straight onto the picture's front.
  EXPECT_GT(Dot(Camera::Main()->node().forward(), -picture.node().forward()), 0.95f);
  EXPECT_FALSE(cameras.isFps);
  mila.stage.Press(Key::Escape);
  EXPECT_FALSE(picture.viewing());
  EXPECT_TRUE(cameras.isFps);
  EXPECT_TRUE(cameras.cameraAudioListener->enabled()) << "she hears from where she looks, as before";
  EXPECT_TRUE(QueltMoveLock::Held()) << "somebody else still holds her";
  QueltMoveLock::Drop(&moderator);
  EXPECT_FALSE(QueltMoveLock::Held());

  picture.onClickBtn();
  mila.Run(1.5);
  ASSERT_TRUE(picture.viewing());
  constexpr float Heading = 70;
  PlayerMovement::Stand({-0.9f, 0.05f, 0.7f}, Heading);  // as when the class is gathered
  mila.Run(0.5);
  // Being placed elsewhere ends the close view without Escape and leaves no hold behind.
  EXPECT_FALSE(picture.viewing() || QueltMoveLock::Held());
  EXPECT_NEAR(CameraOrbit::Current()->xDeg, Heading, 1) << "she looks where the others look";
}

TEST_F(ReadyMadeSpaceTest, ADoorAsksOnceAndItsFilmPlays) {
  Enter();
  if (HasFatalFailure()) return;
  // Standing at this spot is enough to make the door ask; after the confirmation she has to be
  // beyond 4.6, on the terrace.
  PlayerMovement::Instance()->changeMyPosition({5.6f, 0.05f, 0.4f});
  ASSERT_TRUE(mila.Until([] { return Quelt::UI::QueltPopup::IsOpen(); }, 10));
  mila.stage.Click("ConfirmButton");
  EXPECT_TRUE(mila.Until([&] { return Feet().z > 4.6f; }, 10));

  auto* film = Scenes::Active().top().AllBelow<QueltSpaceVideo>().front();
  EXPECT_TRUE(mila.Until([&] { return film->HasStill(); }));
  FilmPlayer& player = *film->node().Get<FilmPlayer>();
  // With the address gone, Play has to find it again before the film can run. A time past 0.3 s
  // shows that it really does.
  player.address.clear();  // as if it had not been known when the room opened
  film->Play();
  EXPECT_TRUE(mila.Until([&] { return player.time() > 0.3; }));
}

// A hand goes up for all to see, and down again.
TEST_F(ReadyMadeSpaceTest, OthersSeeARaisedHandGoDownAgain) {
  ASSERT_TRUE(mila.EnterStudio());
  ASSERT_TRUE(mila.Appear());
  const auto jonas = Make<Stroller>("Jonas", 2);
  jonas->pose.position = {1, 0, 0};
  jonas->Follow(Multiplayer::Client());
  // He isn't driven by the visitor's frames, so each check pumps him first; with a plain
  // mila.Until he would stand still and the wait would run out.
  const auto until = [&](const std::function<bool()>& holds) {
    return mila.Until(
        [&] {
          jonas->Pump();
          return holds();
        },
        20);
  };
  // Looks at the first other person who has an Animator. Without one the answer is false, just as
  // for an arm that is down, so the test first waits until two people are live.
  const auto arm = [&] {
    for (const auto& person : PlayerNetworkSetup::Live.Get()) {
      const auto* body = person && !person->mine ? person->node().Get<Animator>() : nullptr;
      if (body) return body->GetBool("isWaving");
    }
    return false;
  };
  ASSERT_TRUE(until([&] { return PlayerNetworkSetup::Live->size() == 2; }));
  // Speakers lets its listeners add the heads of those who want to be heard; here only their
  // number counts.
  const auto askers = [] {
    std::vector<Vector3> heads;
    (*Quelt::UI::MeantInRoom::Speakers)(heads);
    return heads.size();
  };
  jonas->pose.handUp = true;
  EXPECT_TRUE(until(arm));
  EXPECT_TRUE(until([&] { return askers() == 1; })) << "nothing lies over his face";
  jonas->pose.handUp = false;
  EXPECT_TRUE(until([&] { return !arm(); }));
  EXPECT_EQ(askers(), 0u);

  // One's own stays up until one is heard, or hands are taken away for a while.
  const auto* mine = PlayerNetworkSetup::Instance->node().Get<Animator>();
  const auto isUp = [&] { return mine->GetBool("isWaving"); };
  // Each press turns the hand over: the first raises it, the next takes it down.
  const auto press = [&] {
    mila.Run(1);
    mila.stage.Click("ToolRail/RaiseHand");
  };
  press();
  EXPECT_TRUE(until(isUp));
  mila.Run(10);
  EXPECT_TRUE(isUp()) << "whoever leads may look elsewhere";
  press();
  EXPECT_TRUE(until([&] { return !isUp(); }));
  press();
  EXPECT_TRUE(until(isUp));
  // Forbidding hands takes down the one that is up, and Raise(true) then has no effect.
  RaiseHand::Instance->AllowHandRaising(false);
  EXPECT_TRUE(until([&] { return !isUp(); }));
  RaiseHand::Instance->Raise(true);
  EXPECT_FALSE(RaiseHand::Instance->IsUp());
}

TEST_F(ReadyMadeSpaceTest, APageOnTheBoardBelongsToWhoSharesIt) {
  // A small program in the same folder as the test's own binary takes the browser's place. It is
  // set before anything opens a page.
  WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
  Enter();
  if (HasFatalFailure()) return;
  auto& pages = *webViewPhotonReciever::Instance;
  ASSERT_TRUE(mila.Until([&] { return !pages.screen.empty(); }));
  WebViewData& board = *pages.screen.front();
  pages.startSharing(0);  // nothing is said before there is a page
  mila.Run(0.3);
  EXPECT_FALSE(board.screenInUse());
  pages.canvasWebView().Open("https://example.org/red");
  ASSERT_TRUE(mila.Until([&] { return board.Mine() && board.page().picture(); }));
  EXPECT_EQ(board.page().address(), "https://example.org/red");
  pages.canvasWebView().Run("https://example.org/next");  // a link is followed
  EXPECT_TRUE(mila.Until([&] { return board.page().address() == "https://example.org/next"; }));

  // Somebody else is refused, also with her name, and can't end it.
  RoomPlayer other;
  other.actor = 99;
  other.userId = "somebody else";
  other.nickname = board.ownerName();
  RoomView& view = board.node().Get<NetView>()->view();
  // The calls below are run as if they had come over the network, with this as their sender. They
  // carry the address, a number, whether the page is shared or ended, and the owner's name.
  const SentBy by{.sender = &other, .view = &view, .person = &other};
  view.calls.Run(WebViewData::Call, {std::string("https://example.org/other"), int32_t{0}, true, board.ownerName()},
                 by);
  // An empty address with false asks for the end of sharing. From somebody who doesn't hold the
  // board it changes nothing.
  view.calls.Run(WebViewData::Call, {std::string(), int32_t{0}, false, board.ownerName()}, by);
  EXPECT_TRUE(board.Mine());
  EXPECT_EQ(board.page().address(), "https://example.org/next");
  pages.stopSharing();
  ASSERT_TRUE(mila.Until([&] { return !board.screenInUse(); }));
  EXPECT_FALSE(board.page().picture()) << "its page has ended, and so has its sound";
  const auto shows = [&] { return board.node().Child("Page")->active(); };
  EXPECT_FALSE(shows());
  pages.startSharing(0);
  EXPECT_TRUE(mila.Until([&] { return board.Mine() && shows(); })) << "a second page is seen like the first";
  pages.stopSharing();
  ASSERT_TRUE(mila.Until([&] { return !board.screenInUse(); }));
  // Of somebody who has long left, nobody hears; files of this machine are no pages.
  view.calls.Run(WebViewData::Call, {std::string("https://example.org/ghost"), int32_t{0}, true, std::string("Ghost")},
                 {});
  view.calls.Run(WebViewData::Call, {std::string("file:///etc/passwd"), int32_t{0}, true, std::string("x")}, by);
  EXPECT_FALSE(board.screenInUse());

  // Her program has crashed, and the new one hears what she said with the last one.
  const SentBy herself{.at = 1, .view = &view, .person = &Multiplayer::Client().me()};
  view.calls.Run(WebViewData::Call, {std::string("https://example.org/red"), int32_t{0}, true, std::string()}, herself);
  EXPECT_TRUE(mila.Until([&] { return board.Mine() && pages.isSharing; })) << "she can end it, too";
  // Somebody else has it for their own as well, and answers her at once. Of the two, one gives way.
  other.userId = "0";
  // The first answer leaves the board hers, as the check in the second round shows. After the
  // second she lets go, and both screenInUse and isSharing turn false.
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(board.Mine());
    view.calls.Run(WebViewData::Call, {std::string("https://example.org/other"), int32_t{0}, true, std::string()}, by);
  }
  EXPECT_TRUE(mila.Until([&] { return !board.screenInUse() && !pages.isSharing; }));
}

TEST(WebAddress, IsToldFromASearch) {
  struct Case {
    const char *typed, *opened;
  };
  for (const Case& one : {Case{"https://example.org", "https://example.org"},
                          {"HTTP://example.org/a b", "HTTP://example.org/a b"},
                          {" www.example.org ", "https://www.example.org"},
                          {"example.org/planets?x=1", "https://example.org/planets?x=1"},
                          {"who is Ada. Lovelace", "https://www.ecosia.org/search?q=who%20is%20Ada.%20Lovelace"},
                          {"planets", "https://www.ecosia.org/search?q=planets"},
                          {"file:///etc/x.txt", "https://www.ecosia.org/search?q=file%3A%2F%2F%2Fetc%2Fx.txt"},
                          {"", ""}})
    EXPECT_EQ(webViewPhotonReciever::AddressFor(one.typed), one.opened);
}

}  // namespace
