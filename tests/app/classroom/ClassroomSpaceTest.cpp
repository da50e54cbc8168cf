// What a class uses in the ready-made Studio: chairs, web screens, pieces of a kit, music.
#include "app/activity/results/NewSession.h"
#include "app/activity/seats/QueltSitting.h"
#include "app/classroom/props/QueltPropDispenser.h"
#include "app/classroom/props/QueltSceneProp.h"
#include "app/classroom/props/QueltWebBoard.h"
#include "app/classroom/props/QueltWebWindow.h"
#include "app/classroom/props/SittingBtn.h"
#include "app/classroom/props/SpeakerSystem.h"
#include "app/classroom/props/WebViewManager.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/places/CameraCloseView.h"
#include "app/room/places/PlayersPositionChanger.h"
#include "app/room/places/ReadyMadePlaces.h"
#include "app/space/carrying/QueltFlatGrab.h"
#include "tests/support/app/Learners.h"

using Quelt::Creator::QueltSitting;

namespace {

// Each test gets a visitor of its own. Enter brings her into the ready-made Studio; a failed
// ASSERT in it leaves only Enter itself, which is why its callers ask HasFatalFailure() before
// they go on.
struct ClassroomSpaceTest : testing::Test {
  Visitor mila;
  void Enter() {
    WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
    ASSERT_TRUE(mila.EnterReadyMade("Studio"));
    ASSERT_TRUE(mila.Appear());
    // The chairs come some time after the visitor appears. Tests that search the list or take a
    // chair from it rely on this wait.
    ASSERT_TRUE(mila.Until([] { return ChairSystem::Here && !ChairSystem::Here->chairs.empty(); }));
    mila.Run(1);
  }
  // True only once she is fully seated. Tests wait for this after sitting down, and for
  // IsSitting() to become false after getting up. It is static so that it can be handed to Until
  // as a plain function.
  static bool Sits() { return QueltSitting::phase() == QueltSitting::Phase::Seated; }
};

TEST_F(ClassroomSpaceTest, OneSitsAlsoWhereTheBuildingStandsAroundAScene) {
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  ASSERT_TRUE(mila.Until([] { return ChairSystem::Here && !ChairSystem::Here->chairs.empty(); }));
  const auto& all = ChairSystem::Here->chairs;
  const auto free = std::ranges::find_if(all, [](const Ref<Chair>& one) { return one->CanSit(); });
  ASSERT_NE(free, all.end());
  const Vector3 chair = (*free)->node().position();
  // She stands 0.8 in front of the chair, and 0.4 lower because the chair's node lies above the
  // floor. The button must have found the chair before it is clicked, hence the wait that follows.
  PlayerMovement::Stand(chair + (*free)->node().forward() * 0.8f - Up * 0.4f, 0);
  ASSERT_TRUE(mila.Until([] { return bool(SittingBtn::Instance->chairTransform); }));
  SittingBtn::Instance->OnClickBtn();
  EXPECT_TRUE(mila.Until(&ClassroomSpaceTest::Sits));
}

TEST_F(ClassroomSpaceTest, EachHasAChairOfTheirOwn) {
  Enter();
  if (HasFatalFailure()) return;
  ChairSystem& chairs = *ChairSystem::Here;
  Learners learners(mila);
  ASSERT_TRUE(learners.Come(2));  // of the same name
  // Runs the handler directly on Mila's own view, as if the call had come from the room, so no
  // second client has to send it. True seats her and false makes her get up.
  const auto order = [&](bool sit) {
    chairs.node().Get<NetView>()->view().calls.Run("RPC_SitRandom", {int32_t{0}, sit}, {.at = 12345});
  };
  order(true);
  ASSERT_TRUE(learners.Until(&ClassroomSpaceTest::Sits));
  const int first = chairs.CurrentChair();
  ASSERT_GE(first, 0);
  EXPECT_TRUE(SittingBtn::Instance->isSitting());
  order(false);
  ASSERT_TRUE(learners.Until([] { return !QueltSitting::IsSitting(); }));

  Guest& lena = *learners.guests.all[0];
  // A seat is told to the room as a property of the person, made of the group and the number:
  // chair 3 would be "chairs:3". Mila's side has to know of it before the next order.
  lena.client->SetProperties(lena.client->me(), {{"seat", "chairs:" + std::to_string(first)}});
  ASSERT_TRUE(learners.Until([&] { return chairs.Taken(first); }));
  // The order is exactly the one that led to the first chair, so a different chair now can only
  // come from that one being taken.
  order(true);
  ASSERT_TRUE(learners.Until(&ClassroomSpaceTest::Sits));
  EXPECT_NE(chairs.CurrentChair(), first);
  // The same button that seats her also makes her get up.
  SittingBtn::Instance->OnClickBtn();
  ASSERT_TRUE(learners.Until([] { return !QueltSitting::IsSitting(); }));
  lena.client->Leave();
  // The other guest has the same name and stays. The chair becomes free only if seats are kept by
  // person and not by name.
  EXPECT_TRUE(learners.Until([&] { return !chairs.Taken(first); })) << "though another one of her name is there";

  // Whoever sits gets up when the room is set in another way.
  const auto set =
      std::ranges::find_if(chairs.chairs, [](const auto& one) { return one->node().parent()->name == "groups"; });
  chairs.SitDown((*set)->number);
  ASSERT_TRUE(learners.Until(&ClassroomSpaceTest::Sits));
  ReadyMadePlaces::Here->Arrangement().SelectEnvironement("open");
  EXPECT_TRUE(learners.Until([] { return !QueltSitting::IsSitting(); }));
}

TEST_F(ClassroomSpaceTest, WhoLooksAtSomethingCloselySitsDownLikeAllOthers) {
  Enter();
  if (HasFatalFailure()) return;
  CameraCloseView& view = *CameraCloseView::Instances->front();
  // She stands 1.2 in front of the view and 1.2 below it, and gets half a second there before the
  // button is pressed.
  PlayerMovement::Stand(view.node().position() + view.node().forward() * 1.2f - Up * 1.2f, 0);
  mila.Run(0.5);
  view.onClickBtn();
  ASSERT_TRUE(view.viewing());
  ChairSystem::Here->node().Get<NetView>()->view().calls.Run("RPC_SitRandom", {int32_t{0}, true}, {.at = 12345});
  EXPECT_TRUE(mila.Until(&ClassroomSpaceTest::Sits, 20));
  // Nothing here closes the close view, so the order to sit has to end it by itself.
  EXPECT_FALSE(view.viewing());
}

TEST_F(ClassroomSpaceTest, WhoSitsAtATableIsNotOnTopOfIt) {
  Enter();
  if (HasFatalFailure()) return;
  ChairSystem& chairs = *ChairSystem::Here;
  const auto atTable =
      std::ranges::find_if(chairs.chairs, [](const auto& one) { return one->node().parent()->name == "groups"; });
  chairs.SitDown((*atTable)->number);
  ASSERT_TRUE(mila.Until(&ClassroomSpaceTest::Sits));
  // The height of her node tells where her body is: near the floor it is below 0.2, while on a
  // table top it would be well above.
  EXPECT_LT(PlayerMovement::Instance()->node().position().y, 0.2f);
}

TEST_F(ClassroomSpaceTest, WhoeverComesLaterSeesThePageAndSitsDown) {
  Enter();
  if (HasFatalFailure()) return;
  Learners learners(mila);
  ASSERT_TRUE(learners.Come(1));
  RoomClient& lena = *learners.guests.all[0]->client;
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  // Lena stays behind and keeps the room alive. She has to be its master, and Mila really out of
  // it, before the calls are made, or Mila would hear them live instead of on her return.
  ASSERT_TRUE(learners.Until([&] { return lena.IsMaster() && mila.In("HomeScene"); }));
  const auto screen = Make<RoomView>(lena), chairs = Make<RoomView>(lena);
  screen->SetId(FixedViews::WebScreens);
  // OthersKept also keeps the call for people who join later, and that is what Mila depends on
  // below. The view gets its fixed id first, so that the call belongs to the same screen in every
  // client.
  screen->Call(CallTo::OthersKept, WebViewData::CallForAll, std::string("https://example.org/planets"));
  chairs->SetId(FixedViews::Chairs);
  chairs->Call(CallTo::OthersKept, "RPC_SitRandom", int32_t{0}, true);
  ASSERT_TRUE(learners.Until([] { return Multiplayer::Client().ready(); }));
  Enter();
  if (HasFatalFailure()) return;
  // Two players show that Mila is back in Lena's room. In a new room of her own there would be no
  // kept calls to wait for.
  ASSERT_EQ(Multiplayer::Client().room()->players.size(), 2u);
  auto& pages = *webViewPhotonReciever::Instance;
  EXPECT_TRUE(learners.Until(
      [&] { return !pages.screen.empty() && pages.screen[0]->page().address() == "https://example.org/planets"; }, 20));
  EXPECT_TRUE(learners.Until(&ClassroomSpaceTest::Sits, 20));
}

TEST_F(ClassroomSpaceTest, WhoComesToTheNextSessionIsNeitherCalledTogetherNorSeated) {
  Enter();
  if (HasFatalFailure()) return;
  auto& gathering = *Scenes::Active().top().Below<PlayersPositionChanger>();
  // Both orders are given before the session changes and before Lena comes, so whatever reaches
  // her could only be left over from the session before.
  gathering.ChangePlayerPosition(gathering.scenesSpawnPoints.front().sceneName);
  ChairSystem::Here->MakeEveryoneSit(true);
  mila.Run(1);
  Quelt::Creator::NewSession::ForAll();
  mila.Run(1);
  Learners learners(mila);
  ASSERT_TRUE(learners.Come(1));
  // Counts the orders a newcomer receives, of both kinds together, without a whole classroom on
  // her side. Its methods take the same arguments as the calls they are added for.
  struct Newcomer : Object {
    int orders = 0;
    void Sit(int32_t, bool) { ++orders; }
    void Come(const std::string&) { ++orders; }
  };
  const auto lena = Make<Newcomer>();
  RoomClient& client = *learners.guests.all[0]->client;
  const auto chairs = Make<RoomView>(client), places = Make<RoomView>(client);
  chairs->calls.Add("RPC_SitRandom", lena.Get(), &Newcomer::Sit);
  places->calls.Add("RPC_ChangeSpawnPosition", lena.Get(), &Newcomer::Come);
  // The ids are set after the handlers are added, so that a kept call arriving with the id would
  // still be counted.
  chairs->SetId(FixedViews::Chairs);
  places->SetId(FixedViews::Gathering);
  // The result is ignored on purpose: this waits up to two seconds for an order that should not
  // come, and stops early if one does.
  learners.Until([&] { return lena->orders > 0; }, 2);
  EXPECT_EQ(lena->orders, 0);
}

// Mila leads. Her page may be prepared for them.
TEST_F(ClassroomSpaceTest, TheNextGroupFindsNoPageOfLearners) {
  Enter();
  if (HasFatalFailure()) return;
  auto& pages = *webViewPhotonReciever::Instance;
  ASSERT_TRUE(mila.Until([&] { return !pages.screen.empty(); }));
  const WebPage& page = pages.screen[0]->page();
  Learners learners(mila);
  ASSERT_TRUE(learners.Come(1));
  const auto screen = Make<RoomView>(*learners.guests.all[0]->client);
  screen->SetId(FixedViews::WebScreens);
  // This page is sent by a learner, while the second one further down is set by Mila herself. The
  // new session must tell them apart: the first is emptied, the second stays.
  screen->Call(CallTo::OthersKept, WebViewData::CallForAll, std::string("https://example.org/jokes"));
  ASSERT_TRUE(learners.Until([&] { return page.address() == "https://example.org/jokes"; }));
  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(learners.Until([&] { return page.address().empty(); }, 10));
  pages.screen[0]->SetForAll("https://example.org/planets");
  ASSERT_TRUE(learners.Until([&] { return page.address() == "https://example.org/planets"; }));
  Quelt::Creator::NewSession::ForAll();
  // The condition is never true, so this simply lets two seconds pass for everyone. Checking at
  // once would miss a page that is emptied a little later.
  learners.Until([] { return false; }, 2);
  EXPECT_EQ(page.address(), "https://example.org/planets");
}

TEST_F(ClassroomSpaceTest, APageForEverybodyOpensLarge) {
  Enter();
  if (HasFatalFailure()) return;
  auto& pages = *webViewPhotonReciever::Instance;
  ASSERT_TRUE(mila.Until([&] { return !pages.screen.empty(); }));
  WebViewData& screen = *pages.screen.front();
  auto& bar = *screen.node().Below<WebViewManager>();
  EXPECT_TRUE(screen.node().Get<QueltWebBoard>()->Url().empty());
  const Vector3 before = screen.node().position() + screen.node().forward() * 2;
  // She stands two in front of the screen but one to the side, and turned to it, so that she can
  // reach the search field. Later she moves straight in front of it, where the offer to enlarge
  // the page appears.
  PlayerMovement::Stand({before.x, 0.05f, before.z + 1}, 270);
  mila.Run(1);
  mila.stage.Click(bar.searchField->node());
  mila.stage.Type("example.org/planets");
  mila.stage.Press(Key::Enter);
  ASSERT_TRUE(mila.Until([&] { return screen.page().picture() != nullptr; }));
  EXPECT_EQ(screen.page().address(), "https://example.org/planets");
  // While nobody edits the field it shows just the host, "example.org". A click into it brings
  // back the full address.
  EXPECT_TRUE(mila.Until([&] { return bar.searchField->text() == "example.org"; }, 2));
  mila.Run(0.5);  // what else she can use there says so again, and moves off the field
  mila.stage.Click(bar.searchField->node());
  EXPECT_EQ(bar.searchField->text(), "https://example.org/planets") << "all of it for whoever changes it";
  mila.stage.Press(Key::Escape);
  PlayerMovement::Stand({before.x, 0.05f, before.z}, 270);
  mila.Run(2.5);
  // Reach throws when something else covers the field, so not throwing is the whole check.
  EXPECT_NO_THROW(mila.stage.Reach(bar.searchField->node())) << "the offer to enlarge it lies on the field";
  EXPECT_FALSE(screen.screenInUse());
  RoomView& view = screen.node().Get<NetView>()->view();
  // A call from the room may name only a web address. One that points to a file is ignored, and
  // the page stays where it was.
  view.calls.Run(WebViewData::CallForAll, {std::string("file:///etc/passwd")}, {});
  EXPECT_EQ(screen.page().address(), "https://example.org/planets");

  screen.node().Get<QueltWebBoard>()->Grow();
  ASSERT_TRUE(QueltWebWindow::IsOpen());
  // While the window is open, walking and clicks into the world are held back, and the board
  // cannot be pressed a second time. Closing it has to give the movement back, which is checked
  // after Escape.
  EXPECT_TRUE(QueltMoveLock::Held() && QueltWorldClicks::Blocked());
  EXPECT_FALSE(QueltWebBoard::CanPressNow());
  mila.stage.Find("QueltWebWindow").Below<WebPage>()->Open("https://example.org/crash");
  // When a page breaks down, the window stays open and offers to try again. Escape must still
  // close it in that state.
  EXPECT_TRUE(mila.Until([&] { return mila.stage.Find("QueltWebWindow/Scrim/Card/Page/Notice/Retry").shown(); }, 10));
  mila.Run(0.3);
  mila.stage.Press(Key::Escape);
  EXPECT_FALSE(QueltWebWindow::IsOpen() || QueltMoveLock::Held());

  // While somebody shares their own page, that one shows; then this one again.
  pages.canvasWebView().Open("https://example.org/red");
  pages.startSharing(0);
  ASSERT_TRUE(mila.Until([&] { return screen.page().address() == "https://example.org/red"; }));
  pages.stopSharing();
  EXPECT_TRUE(mila.Until([&] { return screen.page().address() == "https://example.org/planets"; }));
}

TEST_F(ClassroomSpaceTest, AKitGivesCopiesThatNobodySaves) {
  Enter();
  if (HasFatalFailure()) return;
  ASSERT_FALSE(ObjectGrabCopy::Kit->empty());
  ObjectGrabCopy& piece = *ObjectGrabCopy::Kit->front();
  const Vector3 place = piece.node().position();
  PlayerMovement::Stand({place.x, 0.05f, place.z + 1}, 180);
  auto& dispenser = *piece.node().Get<QueltPropDispenser>();
  ASSERT_TRUE(mila.Until([&] { return dispenser.Offered(); }));
  dispenser.TakeOne();
  dispenser.TakeOne();  // one at a time
  ASSERT_TRUE(mila.Until([] { return QueltFlatGrab::Held() != nullptr; }));
  auto* copy = QueltFlatGrab::Held()->Get<RuntimeMadeObject>();
  // The copy is in her hand before its data is there, and the checks that follow need the data.
  ASSERT_TRUE(mila.Until([&] { return copy->objectData != nullptr; }));
  EXPECT_TRUE(copy->MadeByPlay());
  EXPECT_TRUE(ObjectGrabCopy::IsHandedOut(*copy));
  // Counts over all objects in the room, so a second copy from the second TakeOne would show up
  // even if it were not in her hand.
  EXPECT_EQ(std::ranges::count_if(*RuntimeMadeObject::All, [](auto* one) { return ObjectGrabCopy::IsHandedOut(*one); }),
            1);
  EXPECT_EQ(piece.node().position(), place);
  // Nothing more is offered while she carries a copy.
  EXPECT_FALSE(dispenser.Offered());

  // The wheel turns what is carried, and only that.
  ASSERT_TRUE(mila.Until(&QueltFlatGrab::Turnable, 5));
  mila.Run(1);
  const float heading = copy->node().rotation().ToEuler().y, distance = CameraOrbit::Current()->DesiredDistance();
  mila.stage.Scroll(1);
  mila.Run(1);
  // The remainder brings the difference into the range from -180 to 180: from 350 to 5 is -345,
  // which becomes 15. Without it, a turn across zero would look almost like a full circle. The
  // direction does not matter here.
  EXPECT_NEAR(std::abs(std::remainder(copy->node().rotation().ToEuler().y - heading, 360)), QueltFlatGrab::TurnStep, 1);
  EXPECT_EQ(CameraOrbit::Current()->DesiredDistance(), distance);

  Quelt::Creator::NewSession::ForAll();
  EXPECT_TRUE(mila.Until([] {
    // The new session also removes the copy she is still carrying, so her hand must be empty
    // afterwards.
    return std::ranges::none_of(*RuntimeMadeObject::All, [](auto* one) { return ObjectGrabCopy::IsHandedOut(*one); });
  }));
  EXPECT_FALSE(QueltFlatGrab::Held());
}

TEST(ReadyMadeLaboratory, ItsBoxesHandOutGlass) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterReadyMade("Laboratory"));
  ASSERT_TRUE(mila.Appear());
  // All four boxes have to be there before the loop, or it would pass without trying each of them.
  // Grabbing must be ready too, because the loop uses its Instance to drop things.
  ASSERT_TRUE(mila.Until([] { return ObjectGrabCopy::Kit->size() == 4 && QueltFlatGrab::Instance; }));
  for (ObjectGrabCopy* box : *ObjectGrabCopy::Kit) {
    ASSERT_FALSE(box->node().AllBelow<Renderer>().empty()) << box->objectPrefab;
    box->node().Get<QueltPropDispenser>()->TakeOne();
    ASSERT_TRUE(mila.Until([] { return QueltFlatGrab::Held() != nullptr; }, 10)) << box->objectPrefab;
    EXPECT_FALSE(QueltFlatGrab::Held()->AllBelow<Renderer>().empty()) << box->objectPrefab;
    // Her hand has to be free before the next box, since only one thing is carried at a time and
    // the wait above would otherwise find the old one.
    QueltFlatGrab::Instance->Drop();
    mila.Run(0.5);
  }
}

TEST_F(ClassroomSpaceTest, ItsBallsFilmAndMusicAreThere) {
  Enter();
  if (HasFatalFailure()) return;
  const std::vector<QueltSceneProp*> balls = Scenes::Active().top().AllBelow<QueltSceneProp>();
  ASSERT_EQ(balls.size(), 2u);
  // A height between 0.07 and 0.17 means that the ball has neither fallen through the floor nor
  // been left in the air.
  for (const QueltSceneProp* ball : balls) EXPECT_NEAR(ball->node().position().y, 0.12f, 0.05f) << "on the terrace";
  EXPECT_TRUE(Scenes::Find("QueltHoop"));
  AudioAndVideoPlayer& music = *Scenes::Active().top().Below<SpeakerSystem>()->node().Get<AudioAndVideoPlayer>();
  ASSERT_TRUE(music.View());
  music.Play();
  EXPECT_TRUE(mila.Until([&] { return music.IsPlaying(); }));
  music.SetVolume(0.4f);
  // The volume is read from what is really playing, which follows the setting a little later, so
  // it is waited for and compared with a small tolerance.
  EXPECT_TRUE(mila.Until([&] { return std::abs(music.HowItSounds().volume - 0.4f) < 0.01f; }));
  music.Stop();
  EXPECT_TRUE(mila.Until([&] { return !music.IsPlaying(); }));
}

TEST(SceneInTheStudio, ItsHoopHasItsBoardAndRing) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  // Both parts are found by their names in the scene, so renaming them there breaks this test.
  EXPECT_TRUE(Scenes::Find("0_Court_004"));
  EXPECT_TRUE(Scenes::Find("0_Court_005"));
}

TEST(WebWindow, SaysWhoseThePageIs) {
  struct Case {
    const char *address, *host;
  };
  for (const Case& one : {Case{"https://example.org/a?b=c#d", "example.org"},
                          {"http://user@example.org:8080/x", "example.org"},
                          {"https://example.org", "example.org"},
                          {"not an address", "not an address"}})
    EXPECT_EQ(QueltWebWindow::Host(one.address), one.host);
}

}  // namespace
