/*
 * Walks a visitor from the home screen into rooms and back, by mouse, by keys and by direct calls
 * on a row. An entry begins at a RoomJoinPhoton, may stop at a password or download question, then
 * runs under the loading cover until the visitor arrives. The tests break that way at chosen
 * moments by going home, losing the connection or declining a download, and check that no
 * half-finished entry, second body or doubled object stays behind. Most steps wait on a condition,
 * since loading and network answers arrive over several frames.
 */
#include <gtest/gtest.h>

#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/home/entering/QueltEntry.h"
#include "app/home/entering/QueltLoadingHome.h"
#include "app/home/lists/QueltSpaceManager.h"
#include "app/interface/cover/PersistentLoadingCamera.h"
#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/questions/QueltPrompt.h"
#include "app/network/Multiplayer.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "app/people/arriving/SpawnManager.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "engine/interface/canvas/EventSystem.h"
#include "engine/scene/Waits.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

TEST(Entering, OneClickTellsAndTwoGoIn) {
  Visitor mila;
  RoomJoinPhoton& row = mila.Row(mila.FindScene("Morning in the studio"));
  row.onClickJoinRoom();
  // After 0.45 seconds the next click counts as a first one again, so the second click doesn't
  // enter. The third follows it without a pause and does.
  mila.stage.Run(0.45);
  row.onClickJoinRoom();
  EXPECT_FALSE(QueltEntry::IsEntering.Get());
  row.onClickJoinRoom();
  EXPECT_TRUE(QueltEntry::IsEntering && QueltLoadingCover::IsShowing);
  ASSERT_TRUE(mila.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom());
  EXPECT_FALSE(QueltEntry::IsEntering.Get());

  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  ASSERT_TRUE(mila.Until([&] { return mila.In("HomeScene") && Multiplayer::Client().ready(); }));
  mila.Row(mila.FindScene("Morning in the studio")).startOfflineDirectly();
  // A solo room's name begins with the scene name followed directly by the nickname, which keeps
  // the rooms of two people apart.
  EXPECT_TRUE(SceneData::instance.Get()->RoomToJoinName.starts_with("Morning in the studio" +
                                                                    Multiplayer::Client().me().nickname));
  ASSERT_TRUE(mila.Arrive());
  EXPECT_TRUE(Multiplayer::Client().room()->name.find("-solo-") != std::string::npos);
}

TEST(Entering, FromTheCardsAtHomeIntoARoomWithTheMouseAlone) {
  Visitor mila;
  Stage& stage = mila.stage;
  ASSERT_TRUE(mila.Until([&] { return stage.Has("The studio"); }));
  stage.Run(0.5);
  stage.Click("The studio");
  // Two clicks with no time between them count as a double click and open the space.
  stage.Click("The studio");
  ASSERT_TRUE(mila.Until([&] { return stage.Has("Morning in the studio"); }));
  stage.Run(0.5);
  stage.Click("Morning in the studio");
  // The pause lets the single click stand as one, which brings up the choice with Together instead
  // of going straight in.
  stage.Run(0.5);
  stage.Click("Together");
  ASSERT_TRUE(mila.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom());
}

TEST(Entering, WithTheKeysAloneIntoARoomAndHome) {
  Visitor mila;
  Stage& stage = mila.stage;
  auto press = [&](std::string_view name) {
    auto there = [&] { return EventSystem::Selected() && EventSystem::Selected()->name == name; };
    // The selection is looked at before each Tab, so an element that is already selected is taken
    // as it is. The limit of 30 keeps a missing name from looping forever and reports it by name.
    for (int i = 0; i < 30 && !there(); ++i) {
      stage.Press(Key::Tab);
      stage.Frame();
    }
    EXPECT_TRUE(there()) << name;
    stage.Press(Key::Enter);
    stage.Run(0.5);
  };
  ASSERT_TRUE(mila.Until([&] { return stage.Has("The studio"); }));
  press("The studio");
  press("Enter");
  ASSERT_TRUE(mila.Until([&] { return stage.Has("Morning in the studio"); }));
  press("Morning in the studio");
  press("Together");
  ASSERT_TRUE(mila.Arrive());
  // Arriving comes before the cover is gone, so the keys wait until it no longer shows.
  ASSERT_TRUE(mila.Until([] { return !QueltLoadingCover::IsShowing; }));
  press("Home");
  press("ConfirmButton");
  EXPECT_TRUE(mila.Until([&] { return mila.In("HomeScene"); }));
}

TEST(Entering, AProtectedSceneAsksFirst) {
  Visitor mila;
  TPScene secret = mila.FindScene("Behind the door");
  // The row knows beforehand that the scene is protected, so the question comes before any entry
  // starts.
  secret.Secured = true;
  RoomJoinPhoton& row = mila.Row(secret);
  row.startOnlineDirectly();
  EXPECT_FALSE(QueltEntry::IsEntering.Get());
  // An empty answer must leave the prompt open, as the next line still types into it.
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");  // nothing typed yet
  mila.stage.TypeInto("QueltPrompt/Card/Field0", "open says me");
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");
  // A wrong password keeps the same prompt open with the reason in its message, so the right one
  // can be typed without starting again.
  ASSERT_TRUE(mila.Until([] {
    return QueltPrompt::IsOpen() &&
           Scenes::Find("QueltPrompt")->Find("Message")->Get<Label>()->text() == QueltLoc::Get("browse.wrongPassword");
  }));
  mila.stage.TypeInto("QueltPrompt/Card/Field0", "open sesame");
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");
  ASSERT_TRUE(mila.Arrive());
}

TEST(Entering, ASceneThatWasProtectedMeanwhileAsksToo) {
  Visitor jonas("jonas");
  TPScene known = jonas.FindScene("Behind the door");
  // The row takes the scene for an open one, so the refusal comes from the service. The prompt
  // must then appear while the visitor is still at home.
  known.Secured = false;
  jonas.Row(known).startOnlineDirectly();
  ASSERT_TRUE(jonas.Until([] { return QueltPrompt::IsOpen(); }));
  EXPECT_TRUE(jonas.In("HomeScene"));
  jonas.stage.TypeInto("QueltPrompt/Card/Field0", "open sesame");
  jonas.stage.Click("QueltPrompt/Card/Buttons/Confirm");
  ASSERT_TRUE(jonas.Arrive());
}

TEST(Entering, HomeEndsAnEntryAndTheNextOneWorks) {
  Visitor mila;
  RoomJoinPhoton& row = mila.Row(mila.FindScene("Morning in the studio"));
  row.startOnlineDirectly();
  mila.stage.Frame();
  mila.stage.Find("LoadingScreen/TopBar/Home").Get<Button>()->Press();  // a question may already lie over it
  // No frame runs between the press and this check, so the entry, the cover and its camera must
  // all end within the press itself.
  EXPECT_FALSE(QueltEntry::IsEntering || QueltLoadingCover::IsShowing || PersistentLoadingCamera::CoverUp());
  // Gives answers that were still under way time to come in; none of them may lead into the room
  // any more.
  mila.Run(0.5);
  EXPECT_TRUE(mila.In("HomeScene") && !Multiplayer::InRoom());

  // Once in the room's scene, the way home leads through the room.
  row.startOnlineDirectly();
  ASSERT_TRUE(mila.Accept([] { return Multiplayer::InRoom(); }));
  QueltLoadingHome::Leave();
  // Both halves are needed, because the home scene and the end of the room connection can come at
  // different times.
  ASSERT_TRUE(mila.Until([&] { return mila.In("HomeScene") && !Multiplayer::InRoom(); }));
}

TEST(Entering, WhoGoesHomeSeesNoMoreOfTheRoom) {
  Visitor mila;
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  // Waits until the room's things have begun to load, so that leaving interrupts the building of
  // the scene.
  ASSERT_TRUE(mila.Accept([] { return SceneMaker::Instance.Get() && SceneMaker::Instance->LoadFraction >= 0; }));
  QueltLoadingHome::Leave();
  // The condition doubles as a probe: on each look before home is there, the cover must be up and
  // say that one is leaving. Returning HasFailure ends the wait at the first broken look instead
  // of repeating the same failure until time runs out.
  EXPECT_TRUE(mila.Until([&] {
    if (mila.In("HomeScene")) return true;
    EXPECT_TRUE(PersistentLoadingCamera::CoverUp());
    EXPECT_EQ(QueltLoadingCover::Screen()->status->text(), QueltLoc::Get("loading.leaving"));
    return testing::Test::HasFailure();
  }));
}

TEST(Entering, HomeOpensOnceHoweverOftenOneAsks) {
  Visitor mila;
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  ASSERT_TRUE(mila.Accept([] { return Multiplayer::InRoom(); }));
  int homes = 0;
  auto listener = Make<Object>();
  // Listening starts once the visitor is in the room, so the home scene loaded at the beginning
  // isn't counted. The comparison adds 1 for HomeScene and 0 for any other scene.
  Scenes::loaded().Listen(
      Action<Scene&, SceneMode>(listener.Get(), [&](Scene& scene, SceneMode) { homes += scene.name == "HomeScene"; }));
  ASSERT_TRUE(mila.Until([&] {
    // Asks again on each look until the home scene has loaded once, then stops, so any second load
    // comes from the repeated requests before it.
    if (!homes) QueltLoadingHome::Leave();
    return mila.In("HomeScene") && !Multiplayer::InRoom();
  }));
  // A second load would come late, so it gets another second to show up in the count.
  mila.Run(1);
  EXPECT_TRUE(mila.In("HomeScene"));
  EXPECT_EQ(homes, 1);
}

TEST(Entering, RoomsThatCannotBeReachedAreSaidInOneSentence) {
  Visitor mila;
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  // Cuts the connection while rooms are being switched, before the visitor is in one. That ends at
  // home with a popup, unlike a drop after joining, which is mended on the way.
  ASSERT_TRUE(mila.Accept([] { return RoomManager::Switching(); }));
  Multiplayer::Client().Disconnect(Cause::ServerTimeout);
  ASSERT_TRUE(mila.Until([] { return QueltPopup::IsOpen(); }));
  EXPECT_TRUE(mila.In("HomeScene"));
}

TEST(Entering, ADropOnTheWayInCostsAMomentAlone) {
  struct Case {
    const char* moment;
    bool (*now)();
  };
  Visitor mila;
  // The moments follow the order of an entry, from joining the room while home is still active to
  // having a body. Each round goes in, breaks, recovers and goes home, so the next one starts from
  // the same place.
  for (const Case& one : std::initializer_list<Case>{
           {"the world is on its way", [] { return Multiplayer::InRoom() && Scenes::Active().name == "HomeScene"; }},
           {"it stands up", [] { return Scenes::Active().name == "GeneralScene"; }},
           {"its things are being placed", [] { return !RuntimeMadeObject::All->empty(); }},
           {"one's body is on its way", [] { return SpawnManager::Instance.Get() != nullptr; }},
           {"one has it", [] { return PlayerMovement::Instance() != nullptr; }}}) {
    SCOPED_TRACE(one.moment);
    mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
    ASSERT_TRUE(mila.Accept(one.now));
    Multiplayer::Client().line()->Break();
    // The loss must be noticed first; otherwise the waits below could be met by the state from
    // before the break.
    ASSERT_TRUE(mila.Until([] { return !Multiplayer::InRoom(); }));
    ASSERT_TRUE(mila.Arrive());
    EXPECT_TRUE(mila.Until([] {
      return Multiplayer::InRoom() && PlayerMovement::Instance() && SceneMaker::Instance->IsSceneFullyLoaded;
    }));
    // Coming back must not leave the body from before the drop beside the new one.
    EXPECT_EQ(PlayerNetworkSetup::Live->size(), 1u);
    EXPECT_FALSE(QueltPopup::IsOpen());
    std::set<std::string> ids;
    for (RuntimeMadeObject* element : RuntimeMadeObject::All.Get())
      EXPECT_TRUE(ids.insert(element->objectApiID).second) << element->myName;
    ASSERT_TRUE(mila.GoHome());
  }
}

TEST(Entering, AReadyMadeSpaceIsAWorldOfItsOwn) {
  Visitor mila;
  QueltSpaceCatalog::List found;
  QueltSpaceCatalog::Instance().Fetch(
      true, Action<const QueltSpaceCatalog::List&, const std::string&>(
                [&](const QueltSpaceCatalog::List& spaces, const std::string&) { found = spaces; }));
  ASSERT_TRUE(mila.Until([&] { return !found.empty(); }));
  QueltSpaceManager& screen = mila.stage.Add("Elsewhere").AddHiddenChild("Screen").Add<QueltSpaceManager>();
  Node& row = mila.stage.Add("Row");
  row.Add<QueltSpaceIdentifier>([&](QueltSpaceIdentifier& card) {
    card.myScene = found[0];
    card.myManager = screen;
  });
  mila.stage.Click("Tabs/WorldsPanel");
  row.Add<RoomJoinPhoton>().startQueltSpaceDirectly();
  ASSERT_TRUE(mila.Accept([&] { return mila.In("studio"); }));
  // Position 0 means the name begins this way: a space with id 7 gives space-7-together- and then
  // the rest.
  EXPECT_EQ(Multiplayer::Client().room()->name.find("space-" + std::to_string(found[0]->apiId) + "-together-"), 0u);
  ASSERT_TRUE(mila.GoHome());
  // The tab clicked before entering is the one that must be open on return.
  EXPECT_TRUE(mila.stage.Find("Menus/WorldsPanel").shown()) << "among the ready-made spaces again";
}

namespace {

// A ready-made space that lies elsewhere at first.
struct Harbour final : Catalogue {
  bool here = false, broken = true;
  bool Has(std::string_view key) const override { return key == "Harbour"; }
  std::vector<std::string> Labelled(std::string_view) const override { return {}; }
  std::vector<Bundle> Missing(std::string_view) const override {
    // The size is 3 * 1048576 = 3145728 bytes; once here is set, nothing is missing and no
    // question is needed.
    return here ? std::vector<Bundle>{} : std::vector<Bundle>{{"harbour", "1", 3 << 20}};
  }
  Task<> Download(Bundle, Action<int64_t> tell, Cancel) override {
    // The two waits spread the download over frames, so the test can cancel it or change broken
    // before the outcome is decided. One of the three megabytes is reported before the line
    // breaks.
    co_await NextFrame();
    tell(1 << 20);
    co_await NextFrame();
    if (broken) throw std::runtime_error("the line broke");
    here = true;
  }
  Task<Own<Object>> Load(std::string, const std::type_info*) override { co_return nullptr; }
};

}  // namespace

TEST(Entering, AReadyMadeSpaceIsDownloadedOnceSomebodyWantsIt) {
  Stage stage(StartQuelt);
  auto harbour = Make<Harbour>();
  Contents::Add(harbour);
  Node& screen = stage.Add("Screen");
  Node &question = screen.AddHiddenChild("Question"), &progress = screen.AddHiddenChild("Progress");
  Button &yes = question.AddChild("Yes").Add<Button>(), &no = question.AddChild("No").Add<Button>();
  Button& cancel = progress.AddChild("Cancel").Add<Button>();
  Node& row = screen.AddChild("Row");
  // The screen stays off while manager, downloader and card are given their references, and is
  // turned on when the wiring is complete.
  screen.SetActive(false);
  auto& manager = screen.Add<QueltSpaceManager>();
  manager.confirmDownloadMenu = question;
  manager.downloadMenu = progress;
  manager.downloader = screen.Add<QueltSpaceDownloader>([&](QueltSpaceDownloader& card) {
    card.startDownloadBtn = yes;
    card.declineDownloadBtn = no;
  });
  auto& card = row.Add<QueltSpaceIdentifier>();
  card.myManager = manager;
  card.myScene = Make<QueltSpaceScene>();
  card.myScene->queltSceneName = "Harbour";
  card.myScene->queltSceneObjectName = "HarbourScene";
  card.myScene->apiId = 7;
  screen.SetActive(true);

  auto& entrance = row.Add<RoomJoinPhoton>();
  // Here has to come last, because a finished download stays and later rounds would ask no
  // question.
  enum { Declined, Cancelled, Failed, Here };
  for (int end : {Declined, Cancelled, Failed, Here}) {
    SCOPED_TRACE(end);
    entrance.startQueltSpaceDirectly();
    stage.Run(0.1);
    EXPECT_TRUE(question.active());
    EXPECT_FALSE(QueltEntry::IsEntering.Get());
    (end == Declined ? no : yes).Press();
    EXPECT_FALSE(question.active());
    EXPECT_EQ(progress.active(), end != Declined);
    if (end == Cancelled) cancel.Press();
    // Set after the press but still in time, since the download reads it only after its two
    // frames.
    harbour->broken = end != Here;
    if (end != Here) stage.Run(7);  // three tries, with pauses
    // In the last round no frame has run since the press, so the progress is still up; in the
    // others it must be gone, and only a failure, not a choice to stop, shows a toast.
    EXPECT_EQ(progress.active(), end == Here);
    EXPECT_EQ(stage.Has("Toast"), end == Failed);
    // Lets the toast go away, or the next round would find it and take it for its own.
    if (end == Failed) stage.Run(10);
  }
  stage.Run(0.5);
  EXPECT_FALSE(progress.active());
  EXPECT_TRUE(QueltEntry::IsEntering.Get());
  EXPECT_EQ(SceneData::instance.Get()->SceneToLoadName, "HarbourScene");
  EXPECT_EQ(SceneData::instance.Get()->spaceApiId, 7);
  // A ready-made space isn't somebody's saved scene, so no scene id may be set for it.
  EXPECT_EQ(TPSaver::Instance->sceneID, TPSaver::NoSavedScene);
}
