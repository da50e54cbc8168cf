// Many people double click on everything.
#include <gtest/gtest.h>

#include "app/activity/objectives/QueltObjectives.h"
#include "app/activity/objectives/TaskWindow.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/client/QueltRealtime.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/home/lists/HomeScene.h"
#include "app/interface/focus/EditMode.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/saving/QueltSceneChangesPanel.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/together/chat/ChatManager.h"
#include "app/together/friends/QueltFriends.h"
#include "app/worlds/practical/BenchHand.h"
#include "app/worlds/practical/SDK_Chimie_BecBusen.h"
#include "app/worlds/practical/SDK_Chimie_Main.h"
#include "app/worlds/practical/SDK_Chimie_Menu.h"
#include "app/worlds/practical/SDK_Chimie_Protocol.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Account.h"

namespace {

// Both clicks go to one point of the screen, not to one element, so whatever the first click moves
// below the pointer receives the second. They are 0.15 s apart, and 1.2 s follow so that a window
// which opens or closes slowly has settled before a test looks at it.
void DoubleClick(Visitor& who, Vector2 at) {
  who.stage.ClickAt(at);
  who.Run(0.15);
  who.stage.ClickAt(at);
  who.Run(1.2);
}

TEST(DoubleClicks, OpenAndDontCloseAgain) {
  Visitor mila;
  Scenes::Add("HomeScene", BuildHomeScene);
  BundleLoader::Instance->LoadScene("HomeScene");
  ASSERT_TRUE(mila.Until([&] { return mila.In("HomeScene"); }));
  mila.Run(1);
  DoubleClick(mila, mila.stage.Reach("TopBar/Profile"));
  EXPECT_TRUE(mila.stage.Find("ProfilePanel").active());
  mila.stage.Press(Key::Escape);
  ASSERT_TRUE(mila.EnterStudio() && mila.Appear());
  mila.Run(1);
  // A plain switch would go from off to on and back to off with two clicks. The mode has to be on
  // afterwards, so the second click must not count as a wish to leave it.
  DoubleClick(mila, mila.stage.Reach("ToolRail/Edit"));
  EXPECT_TRUE(EditMode::IsOn());
  DoubleClick(mila, mila.stage.Reach("ToolsPanel/SceneState"));
  EXPECT_TRUE(QueltSceneChangesPanel::IsOpen());
  mila.stage.Press(Key::Escape);
  DoubleClick(mila, mila.stage.Reach("ToolRail/Chat"));
  EXPECT_TRUE(ChatManager::IsOpen());
}

// The first click on the button closes the task window, and the second then falls on the room
// behind it. An ordinary click on the room clears the selection, but this one belongs to the
// double click and must leave it alone.
TEST(DoubleClicks, OnDoneKeepWhatIsChosenBehindTheWindow) {
  TP level = ElementsTest::Level();
  // The task's id "a" is what TaskWindow::Open is given below, so the two have to stay the same.
  level.Textes[0].properties = R"({"objectives":{"tasks":[{"id":"a","title":{"en":"Look"}}]}})";
  OwnSpace lena(level);
  ASSERT_TRUE(lena.Enter());
  lena.stage.Run(1);
  Node& list = lena.Element("11").node();
  auto& session = QueltEditPresenter::Ensure().Session();
  session.Select(list.Get<QueltEditTarget>(), 0);
  Quelt::Creator::TaskWindow::Open(*list.Get<Quelt::Creator::QueltObjectives>(), "a");
  lena.stage.Run(0.8);
  // The point is taken while the window is open and kept, because the later clicks must hit that
  // place when the button has gone.
  const Vector2 done = lena.stage.Reach("QueltObjectiveTask/Card/Footer/common.done");
  for (int i = 0; i < 2; ++i) {
    lena.stage.ClickAt(done);
    lena.stage.Run(0.15);
  }
  // The selection is looked at 0.15 s after the second click, while that click still counts as
  // part of the pair. One second later the same point clears it, which shows that the room really
  // lies there and that the protection ends.
  EXPECT_TRUE(session.Selection());
  lena.stage.Run(1);
  lena.stage.ClickAt(done);
  lena.stage.Run(0.5);
  EXPECT_FALSE(session.Selection()) << "a click on the room";
}

// The list of things in a scene, below a pointer that rests on a bin.
struct ObjectRows : testing::Test {
  Visitor mila;
  // A thing whose deletion has begun counts as gone here, even while it is still in the list of
  // all. The answer is null when no other thing has the name.
  static RuntimeMadeObject* Thing(const std::string& name) {
    for (RuntimeMadeObject* one : RuntimeMadeObject::All.Get())
      if (one->myName == name && !one->beingDeleted) return one;
    return nullptr;
  }
  // Gives the place of the Globe's bin with the pointer resting on its row. It is a bare point, so
  // a row that moves up later can come to lie under it. The check is an EXPECT because gtest's
  // ASSERT can't stand in a function that returns a value.
  Vector2 Bin() {
    EXPECT_TRUE(mila.EditStudio({1280, 720}));
    mila.stage.Click("ToolRail/Objects");
    mila.Run(0.6);
    const std::string row = "ObjectsLister/Card/List/Viewport/Content/Globe";
    mila.stage.Hover(row);
    mila.Run(0.4);
    return Stage::Aim(mila.stage.Shown(row + "/Delete"));
  }
};

// Once the Globe has gone, the row of the hills moves up and its bin is where the second click
// lands. That click must not delete them.
TEST_F(ObjectRows, ADoubleClickDeletesOneThing) {
  DoubleClick(mila, Bin());
  EXPECT_FALSE(Thing("Globe"));
  EXPECT_TRUE(Thing("Hills in the morning")) << "it has come below the pointer";
}

// The button goes down on the Globe's bin, the list shifts, and the button comes up where another
// row may be. The deletion belongs to the row where the press began.
TEST_F(ObjectRows, APressStaysWithItsRowWhileOthersDeleteAThing) {
  mila.stage.MoveMouse(Bin());
  mila.stage.HoldMouse(true);
  mila.Run(0.1);
  // The bench is deleted by a call, since the mouse is busy holding the other bin. The wait that
  // follows lets the list close the gap before the release.
  Thing("Bench")->OnClickDelete();
  mila.Run(1.2);
  mila.stage.HoldMouse(false);
  mila.Run(1);
  EXPECT_FALSE(Thing("Globe"));
  EXPECT_TRUE(Thing("Hills in the morning"));
}

// It takes a moment until the thing is there again.
TEST_F(ObjectRows, WhatIsBroughtBackWithTwoClicksIsThereOnce) {
  ASSERT_TRUE(mila.EditStudio({1280, 720}));
  Thing("Globe")->OnClickDelete();
  mila.Run(1);
  mila.stage.Click("SceneState");
  mila.Run(0.6);
  const Vector2 undo = mila.stage.Reach("Row/Undo");
  // No time is run between the two clicks, so the second comes before the first has had its wait
  // to bring the globe back.
  mila.stage.ClickAt(undo);
  mila.stage.ClickAt(undo);
  mila.Run(1);
  // This counts things by name alone, including those being deleted, which Thing would skip. A
  // count of 0 means that nothing came back, and 2 that both clicks were carried out.
  EXPECT_EQ(std::ranges::count(RuntimeMadeObject::All.Get(), "Globe", &RuntimeMadeObject::myName), 1);
}

// Three invitations wait, and one double click on a refusal has to leave 3 - 1 = 2. If the second
// click reached the line that moved up, 1 would be left.
TEST(DoubleClicks, AnswerOnePerson) {
  using Quelt::Social::QueltFriends;
  Visitor emma("emma");
  for (const std::string name : {"otto", "paul", "rosa"})
    Account::Register(Online::Way(), Visitor::Service().address(), name, "hello " + name)
        .Post("/FriendInvitations/create", {{"to", "emma"}});
  ASSERT_TRUE(emma.Until([] { return QueltFriends::Requests().received.size() == 3; }, 30));
  emma.stage.Click("TopBar/People");
  emma.Run(0.7);
  DoubleClick(emma, Stage::Aim(emma.stage.Shown("Line/invites.refuse")));
  EXPECT_EQ(QueltFriends::Requests().received.size(), 2u);
}

// Nobody has read yet what the second one is about.
TEST(DoubleClicks, PublishOneScene) {
  {
    // The inner block ends this visitor before the administrator below is made, so the two don't
    // exist at the same time.
    Visitor ines("ines");
    // Posts a record and runs the visitor until the answer is there. A failure is noted with its
    // route and gives an empty Json, so the test goes on from there.
    const auto ask = [&](const std::string& route, const Json& record) {
      auto asked = Quelt::Creator::QueltCreatorApi::Post<Json>(route, record);
      EXPECT_TRUE(ines.Until([&] { return asked.Done(); }) && asked.Result()) << route;
      return asked.Result() ? *asked.Result() : Json();
    };
    const std::string space = TextOf(ask("/tps/add", {{"Titre", "Night school"}, {"See", 1}}), "id");
    // Two requests are needed: with a single one, nothing would be left for a second click to
    // accept by mistake.
    for (const char* title : {"Open day", "My drafts"}) {
      const Json scene = ask("/scenes/add", {{"idTp", space}, {"Titre", title}, {"Visibility", "listed"}});
      ask("/scenes/requestApproval", {{"Id", TextOf(scene, "id")}, {"Message", "For all"}});
    }
  }
  Visitor mila;
  // The flag is set before the home scene is loaded, so it already holds when the scene comes up
  // and the notice is waited for.
  UserData::Instance->isAdmin = true;
  BundleLoader::Instance->LoadScene("HomeScene");
  const std::string waiting = "approval.waiting";
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has(waiting) && mila.stage.Find(waiting).shown(); }));
  mila.Run(0.5);
  mila.stage.Click(waiting);
  mila.Run(0.8);
  DoubleClick(mila, Stage::Aim(*mila.stage.Shown("QueltWaiting").Find("approval.decide.accept")));
  EXPECT_TRUE(mila.stage.Has("QueltWaiting")) << "the second request still waits";
}

TEST(DoubleClicks, LightABurnerAndTakeATube) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterReadyMade("Practical") && mila.Appear());
  ASSERT_TRUE(mila.Until([] {
    const SDK_Chimie_Main* main = SDK_Chimie_Main::Instance.Get();
    return main && main->node().Get<SDK_Chimie_Menu>()->IsOpen();
  }));
  mila.Run(1);
  mila.stage.Click("practical.protocols");
  mila.Run(1);
  mila.stage.Click("practical.protocol.Purification");
  mila.Run(2);
  const Node& bench = SDK_Chimie_Protocol::Current->node();
  // Things on the bench are no interface elements, so their place is worked out: the bounds of all
  // colliders below the thing are joined, and the middle is projected through the viewer's camera.
  // The depth is dropped.
  const auto twice = [&](const Node& thing) {
    Bounds area;
    for (const Collider* one : thing.AllBelow<Collider>()) area.Add(one->bounds());
    const Vector3 place = QueltViewer::Camera()->ToScreen(area.center());
    DoubleClick(mila, {place.x, place.y});
  };
  const Node& burner = *bench.Find("source");
  twice(burner);
  // Lit by the first click and put out by the second would be the mistake, so the burner has to
  // burn after both.
  EXPECT_TRUE(burner.Get<SDK_Chimie_BecBusen>()->activate()) << "it is out again";
  const auto isTube = [](const Node* one) { return one->name.starts_with("eppendorf"); };
  const auto tube = std::ranges::find_if(bench.children(), isTube);
  // The search covers the direct children of the bench. Its result is dereferenced below, so the
  // test must stop here if no tube was found.
  ASSERT_NE(tube, bench.children().end());
  twice(**tube);
  EXPECT_TRUE(BenchHand::Here->Held()) << "the tube is back in its rack";
}

}  // namespace
