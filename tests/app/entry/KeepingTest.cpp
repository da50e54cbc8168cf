/*
 * Drives a client against a test backend through drops, departures, sign-outs and unsaved work,
 * and checks where each one ends. A test enters a room, breaks the connection or asks to leave,
 * then runs frames until a condition holds or a limit is reached. What is checked comes from
 * shared state: the active scene, the room client's state, the open popup and the labels on
 * screen. Because that state outlives one pass of a loop, the passes go back home or sign in anew
 * before the next case.
 */
#include "app/backend/client/ApiRequest.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/home/start/LoginManager.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/UnsavedWork.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/RoomsTest.h"

using Quelt::UI::QueltLoc;
using Quelt::UI::QueltPopup;

namespace {

// Whoever is in a room stays there, comes back to it, or reads why not.
struct KeepingTest : RoomsTest {
  static bool Home() { return Scenes::Active().name == "HomeScene"; }
  // Compares whole label texts in the current language, walking down from the top of the kept
  // scene. An inactive node ends the walk there, so hidden words do not count. The inner lambda
  // gets itself as an argument, because a lambda has no name by which to call itself.
  static bool Says(std::string_view key) {
    const std::string text = QueltLoc::Get(key);
    auto look = [&](auto& look, Node& node) -> bool {
      auto* label = node.active() ? node.Get<Label>() : nullptr;
      return (label && label->text() == text) ||
             (node.active() && std::ranges::any_of(node.children(), [&](Node* child) { return look(look, *child); }));
    };
    return look(look, Scenes::Kept().top());
  }
};

TEST_F(KeepingTest, TheReasonDecidesWhereADropLeads) {
  struct Case {
    Cause cause;
    int scene;
    const char* offers;  // on the button of what is said at home; empty: nothing is said; none: one stays
  };
  // The same cause can lead to different ends: ServerLogic offers a way back into room 42, but
  // only an OK in the tour room. The two causes with a null offer bring the client back without
  // asking.
  for (const Case& one : std::initializer_list<Case>{{Cause::ClientTimeout, 42, nullptr},
                                                     {Cause::ServerReasonUnknown, 42, nullptr},
                                                     {Cause::ServerLogic, 42, "photon.lost.rejoin"},
                                                     {Cause::AuthenticationRefused, 42, "photon.lost.rejoin"},
                                                     {Cause::ServerLogic, TPSaver::TourRoom, "common.ok"},
                                                     {Cause::ClientLogic, 42, ""}}) {
    SCOPED_TRACE(std::string(NameOf(one.cause)) + " in " + std::to_string(one.scene));
    TPSaver::Instance->sceneID = one.scene;
    Quelt::UI::QueltToasts::DismissAll();  // what is said again within seconds is counted
    Enter();
    Multiplayer::Client().Disconnect(one.cause);
    ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
    // Null means that the client rejoins by itself, so the test has to leave on its own account.
    // After that both kinds of case can wait for home in the same way.
    if (!one.offers) {
      EXPECT_TRUE(Until([] { return Says("photon.reconnecting"); }));
      ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
      EXPECT_TRUE(Until([] { return Says("photon.reconnected"); }));
      EXPECT_EQ(Scenes::Active().name, "GeneralScene");
      VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    }
    ASSERT_TRUE(Until([] { return Home() && Multiplayer::Client().ready(); }));
    stage.Run(0.5);
    // The pointer is tested before its first character is read. Null and "" both give false, while
    // "common.ok" begins with a letter and gives true.
    EXPECT_EQ(QueltPopup::IsOpen(), one.offers && *one.offers);
    if (!QueltPopup::IsOpen()) continue;
    EXPECT_TRUE(Says("photon.lost.title") && Says(one.offers));
    // Where there is a button to close, the offer to rejoin is declined, since accepting it would
    // not leave the next case at home.
    stage.Click(Says("common.close") ? "CancelButton" : "ConfirmButton");
    stage.Run(0.5);
  }
}

// The end is told in the very frame in which the world stands up.
TEST_F(KeepingTest, ADropWhileTheWorldAppearsIsOneToComeBackFrom) {
  int drops = 0;
  Scenes::loaded().Listen(Action<Scene&, SceneMode>([&](Scene& scene, SceneMode) {
    // The counter goes up after the name has matched, so other scenes leave it alone. The first
    // GeneralScene finds 0 and drops the line; the one loaded on coming back finds 1 and is left
    // in peace.
    if (scene.name == "GeneralScene" && !drops++) Multiplayer::Client().Disconnect(Cause::ServerTimeout);
  }));
  ASSERT_TRUE(Until([] { return Multiplayer::Client().ready(); }));
  RoomManager::Instance->OnEnterButtonClicked("Fire drill", "GeneralScene");
  // One is outside a room before entering as well, so the absence of a room proves a drop only
  // together with the counter.
  ASSERT_TRUE(Until([&] { return drops && !Multiplayer::InRoom(); }));
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }));
  EXPECT_EQ(Scenes::Active().name, "GeneralScene");
}

TEST_F(KeepingTest, FiveTriesAndThenHome) {
  Enter();
  std::vector<double> ends;
  Multiplayer::Client().Disconnected.Listen(&stage.Add("Ear"), [&](Cause) { ends.push_back(Clock::RealTime()); });
  backend.service.Kill();
  ASSERT_TRUE(Until([] { return Home(); }, 60));
  // The first end is the drop itself, and each of the five failed tries adds another.
  ASSERT_EQ(ends.size(), 6u);
  for (size_t i = 1; i < ends.size(); ++i) {
    // The gap between two ends holds one wait and one failed try. With i = 1 it is the time from
    // the drop to the first failure, measured against RejoinWaits[0].
    double after = ends[i] - ends[i - 1], wait = VirtualWorldManager::RejoinWaits[i - 1];
    EXPECT_TRUE(after >= wait && after < wait + 10) << after;  // an answer takes its time
  }
  stage.Run(0.5);
  EXPECT_TRUE(QueltPopup::IsOpen() && Says("photon.lost.rejoin"));
}

// It is back in the middle of the longest wait.
TEST_F(KeepingTest, ComesBackAsSoonAsTheServiceAnswers) {
  Enter();
  int tries = 0;
  Multiplayer::Client().Disconnected.Listen(&stage.Add("Ear"), [&](Cause) { ++tries; });
  backend.service.Kill();
  ASSERT_TRUE(Until([&] { return tries == 5; }, 60));  // the drop, and four tries
  backend.service.Start();
  const double answers = Clock::RealTime();
  constexpr double Slowly = 0.002;  // seconds a frame: a busy service has time to answer
  ASSERT_TRUE(stage.Until([] { return Multiplayer::InRoom(); }, 60, Slowly));
  // The client was in its last wait when the service came back. Had it slept through to the end of
  // that wait, more than half of it could have passed here.
  EXPECT_LT(Clock::RealTime() - answers, VirtualWorldManager::RejoinWaits.back() / 2);
}

TEST_F(KeepingTest, WhoLeavesIsNotAskedBackWhateverTheLineDoes) {
  // The frozen pass comes second because nothing in this test thaws the service again.
  for (bool frozen : {false, true}) {
    SCOPED_TRACE(frozen ? "a service that says nothing" : "a line that drops");
    Enter();
    if (frozen) backend.service.Freeze();
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    // ClientTimeout is a cause that otherwise brings the client back by itself, so this shows that
    // the wish to leave outweighs it.
    if (!frozen) Multiplayer::Client().Disconnect(Cause::ClientTimeout);
    ASSERT_TRUE(Until([] { return Home(); }, 5));
    stage.Run(0.5);
    EXPECT_FALSE(QueltPopup::IsOpen());
  }
}

TEST_F(KeepingTest, NobodyIsBroughtBackWhoSignsOut) {
  Scenes::Add("Annex", [](Scene& scene) { scene.Add("Wall"); });
  for (Cause cause : {Cause::ServerTimeout, Cause::ServerLogic}) {
    SCOPED_TRACE(cause == Cause::ServerTimeout ? "on the way back into the room"
                                               : "on the way home, once a scene has opened");
    SignIn(NameOf(cause));
    Scenes::Load("HomeScene");
    stage.Run(0.1);
    Enter();
    // No frame runs between this request and the drop, so the drop meets a scene load that has
    // just been asked for.
    BundleLoader::Instance->LoadScene("Annex", {}, SceneMode::Added);
    Multiplayer::Client().Disconnect(cause);
    stage.Frame();
    EXPECT_FALSE(Multiplayer::InRoom());
    // Copied before signing out, because the old key is needed afterwards to ask whether it still
    // opens anything.
    const std::string key = UserData::Instance->token;
    LogoutManager::SignOut();
    std::set<std::string> seen;
    ASSERT_TRUE(Until([&] {
      // Noted at each look and not just at the end, so that a home scene passed through on the way
      // is caught too.
      seen.insert(Scenes::Active().name);
      return Scenes::Active().name == "LoginScene" && !LogoutManager::SigningOut;
    }));
    CatchUp();
    EXPECT_FALSE(seen.contains("HomeScene") || QueltPopup::IsOpen() || Multiplayer::InRoom());
    // Sends a new request on each call. The status is read only once the request is done, and a
    // 401 is what counts as refused.
    const auto isRefused = [&] {
      const auto asked = QueltCreatorApi::Ask(Quelt::Creator::ApiRequest{.route = "/avatars/me", .token = key});
      return Until([&] { return asked.Done(); }) && asked.Result()->status == 401;
    };
    EXPECT_TRUE(Until(isRefused, 5)) << "nor does anybody come in with their key";
  }
}

TEST_F(KeepingTest, TheRoomIsSavedBeforeOneLeavesOrCloses) {
  bool saving = true;
  // Reads the local variable by reference, so changing it below starts or ends the save without
  // registering anything again.
  UnsavedWork::Add({.isSaving = [&] { return saving; }});
  for (bool ends : {true, false}) {
    SCOPED_TRACE(ends ? "the save ends" : "the save hangs");
    saving = true;
    Enter();
    double begun = Clock::RealTime();
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    // Asking twice must neither cut the wait short nor start it afresh; the time below is counted
    // from before the first request.
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    stage.Run(3);
    EXPECT_TRUE(Multiplayer::InRoom() && Says("hud.leaveAfterSave"));
    saving = !ends;
    ASSERT_TRUE(Until([] { return Multiplayer::Client().state() == RoomClient::State::Leaving; }));
    // A save that ends lets go right after the 3 seconds run above. One that hangs holds the room
    // for 45 seconds in all, and then the client leaves regardless.
    EXPECT_NEAR(Clock::RealTime() - begun, ends ? 3 : 45, 0.2);
    ASSERT_TRUE(Until([] { return Home() && Multiplayer::Client().ready(); }));
  }
  saving = true;
  Enter();
  // Closing waits for the save as leaving does: a second later the program still runs, and it
  // quits once the save is over.
  Application::Now().AskToClose();
  stage.Run(1);
  EXPECT_FALSE(Application::Now().quitting);
  saving = false;
  EXPECT_TRUE(Until([] { return Application::Now().quitting; }));
}

}  // namespace
