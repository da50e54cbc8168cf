/*
 * Plays the app's way into and out of shared rooms against a backend run by the fixture, with
 * guests as further clients. A test chooses a scene in TPSaver or SceneData, enters, and runs
 * frames in Until until the wanted state is reached. Rooms are found by their MatchKey, such as
 * scene:42. Most checks look at both sides: the client's state and room, and the active scene,
 * since these change at different moments.
 */
#include "tests/support/app/RoomsTest.h"

#include "app/backend/client/ApiConnection.h"
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/backend/session/UserData.h"
#include "app/files/downloads/BundleLoader.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"
#include "app/network/QueltPhotonAuth.h"
#include "app/network/RoomManager.h"
#include "app/network/VirtualWorldManager.h"
#include "engine/scene/Clock.h"
#include "tests/support/rooms/Account.h"

namespace {

TEST_F(RoomsTest, TheSameSceneIsTheSameRoomUnlessOneWantsToBeAlone) {
  Come("lena");
  Enter();
  EXPECT_EQ(People(), 2u);
  VirtualWorldManager::LeaveRoomAndLoadHomeScene();
  // The scene and the line come home separately, and entering again needs both.
  ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene" && Multiplayer::Client().ready(); }));
  // Lena is still in the shared room, so a count of 1 afterwards means that solo passed her by.
  SceneData::instance.Get()->Entering(-1, "solo");
  Enter();
  EXPECT_EQ(People(), 1u);
}

TEST_F(RoomsTest, ThingsAreThereForWhoComesLaterAndGoForAll) {
  Enter();
  Task<Ref<Node>> ball = BundleSpawner::Instance->SpawnObject("Things/Ball", {1, 2, 3}, {}, {std::string("red")}, true);
  ASSERT_TRUE(Until([&] { return ball.Done(); }));
  Ref<Node> made = ball.Result();
  ASSERT_TRUE(made && made->shown());
  // Lena arrives after the ball was placed, so what she hears was kept by the room.
  Guest& late = Meet("lena", "scene:42");
  ASSERT_TRUE(Until([&] { return !late.heard.empty(); }));
  const RoomTable& told = *late.heard[0].content.As<RoomTable>();
  EXPECT_EQ(*told.Get<std::string>("prefabname"), "Things/Ball");
  // Both sides must name the ball by the same view id, because later calls and the deletion refer
  // to it.
  EXPECT_EQ(*told.Get<int32_t>("photonviewid"), made->Get<NetView>()->id());
  BundleSpawner::Instance->DeleteObject(*made);
  ASSERT_TRUE(Until([&] { return late.heard.size() == 2; }));
  // Deleting also takes the kept placing out of the room, so whoever comes now hears neither of
  // the two.
  Guest& later = Come("anna");
  // Silence can't be waited for as a condition, so time is given for anything that might still
  // arrive.
  CatchUp();
  EXPECT_TRUE(later.heard.empty());
}

// Lena places the ball before the app enters. Keep::Yes makes the room repeat the event to those
// who come later, and the app builds the thing from the table alone.
TEST_F(RoomsTest, WhatOthersPlaceStandsHereToo) {
  Guest& lena = Come("lena");
  int32_t id = lena.client->AllocateViewId();
  lena.client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                     RoomTable{{"prefabname", "Things/Ball"},
                               {"position", Vector3{4, 0, 0}},
                               {"rotation", Quaternion{}},
                               {"photonviewid", id},
                               {"userPrefabExtension", false}},
                     RoomClient::To::Others, RoomClient::Keep::Yes);
  Enter();
  ASSERT_TRUE(Until([&] { return NetView::Find(id); }));
  EXPECT_EQ(NetView::Find(id)->node().position(), (Vector3{4, 0, 0}));
  // The id was allotted by Lena's client, so the view is hers here too.
  EXPECT_FALSE(NetView::Find(id)->IsMine());
  lena.client->Raise(BundleSpawner::ManualDestroyCodePhoton, RoomTable{{"photonviewid", id}});
  EXPECT_TRUE(Until([&] { return !NetView::Find(id); }));
}

// After a timeout the app returns to its room by itself, without leaving the world. The room then
// repeats its kept events, and the ball that already stands here must not be made a second time.
TEST_F(RoomsTest, ADroppedLineComesBackAndNothingStandsTwice) {
  Enter();
  Task<Ref<Node>> ball = BundleSpawner::Instance->SpawnObject("Things/Ball", {}, {});
  ASSERT_TRUE(Until([&] { return ball.Done(); }));
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  // The loss has to be seen first. Otherwise the wait for InRoom below could be met by the old
  // room.
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  EXPECT_TRUE(VirtualWorldManager::DropWillRejoin());
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }, 20));
  CatchUp();
  EXPECT_EQ(Scenes::Active().name, "GeneralScene");
  EXPECT_EQ(BundleObjectTag::All().size(), 1u);
}

TEST_F(RoomsTest, WhatIsBeingPlacedWhenTheLineDropsStandsThereAfterTheReturn) {
  Enter();
  Task<Ref<Node>> ball = BundleSpawner::Instance->SpawnObject("Things/Ball", {}, {});
  // No frame runs between the order and the drop, so the spawn is still under way. Its task must
  // outlive the lost line and end with a node.
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([&] { return ball.Done(); }, 20));
  EXPECT_TRUE(ball.Result());
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }, 20));
  CatchUp();
  EXPECT_EQ(BundleObjectTag::All().size(), 1u);
}

TEST_F(RoomsTest, ALineThatEndsForGoodWhileTheWorldOpensLeadsHome) {
  ASSERT_TRUE(Until([] { return Multiplayer::Client().ready(); }));
  RoomManager::Instance->OnEnterButtonClicked("Fire drill", "GeneralScene");
  // Waiting for the download puts the cut in the middle of opening the world, after the room has
  // been chosen.
  ASSERT_TRUE(Until([] { return BundleLoader::Instance->IsLoading; }));
  // Unlike a timeout, this cause brings no return. The world still finishes opening, and only then
  // does the app go home with a message.
  Multiplayer::Client().Disconnect(Cause::ServerLogic);
  ASSERT_TRUE(Until([] { return Scenes::Active().name == "GeneralScene"; }));
  EXPECT_TRUE(Until([] { return Scenes::Active().name == "HomeScene" && Quelt::UI::QueltPopup::IsOpen(); }));
}

TEST_F(RoomsTest, AFullRoomIsPassedBy) {
  Guest& lena = others.Add("lena");
  lena.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, "lena"));
  ASSERT_TRUE(Until([&] { return lena.client->ready(); }));
  // The room carries the key that the app looks for, but its single place is taken by Lena.
  lena.client->Create("full", {.players = 1, .properties = {{"MatchKey", "scene:42"}}, .shown = {"MatchKey"}});
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  Enter();
  EXPECT_EQ(People(), 1u);
}

TEST_F(RoomsTest, OneAccountMayComeWithTwoDevices) {
  Enter();
  Guest& phone = others.Add("tester");
  // The phone signs in on its own and so brings its own ticket for the account. Neither device may
  // push the other out, hence the wait for two people.
  Account account = Account::SignIn(others.web, backend.service.address(), "tester", "secret of tester");
  phone.Connect(backend.service.RoomAddress(), account.Ticket());
  phone.Meet("scene:42", "room");
  ASSERT_TRUE(Until([&] { return phone.In() && People() == 2; }));
  phone.client->Leave();
  EXPECT_TRUE(Until([&] { return People() == 1; }));
}

// Whoever changes their mind while the first room still answers, or is being left, comes into the second.
TEST_F(RoomsTest, OnlyTheLastWishCounts) {
  // Both moments belong to the same cancelled entry: the client is first Joining, and once in, it
  // is Leaving.
  for (RoomClient::State moment : {RoomClient::State::Joining, RoomClient::State::Leaving}) {
    SCOPED_TRACE(moment == RoomClient::State::Joining ? "joining" : "leaving");
    RoomClient& client = Multiplayer::Client();
    ASSERT_TRUE(Until([&] { return client.ready(); }));
    RoomManager& rooms = *RoomManager::Instance.Get();
    rooms.OnEnterButtonClicked("Fire drill", "GeneralScene");
    // No frame has run yet, so the first room can't have answered when the wish is withdrawn.
    rooms.CancelJoin();
    ASSERT_TRUE(Until([&] { return client.state() == moment; }));
    TPSaver::Instance->sceneID = 43;
    rooms.OnEnterButtonClicked("First aid", "GeneralScene");
    ASSERT_TRUE(Until([&] { return Scenes::Active().name == "GeneralScene" && client.room(); }));
    // The key proves which wish won, since both worlds open the same scene.
    EXPECT_EQ(*client.room()->properties.Get<std::string>("MatchKey"), "scene:43");
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene"; }));
    // The next round has to start from the first scene again.
    TPSaver::Instance->sceneID = 42;
  }
}

TEST_F(RoomsTest, WhatIsEnteredNamesTheRoom) {
  struct Case {
    int scene, space;
    const char *mode, *key, *begin;
  };
  // A saved scene decides the key, then the space, then the typed room name. Solo always takes the
  // room name as its key, though its id still mentions the scene. The mode is case sensitive:
  // "Solo" counts as together.
  for (const Case& one : {Case{42, 7, "together", "scene:42", "scene-42-together-"},
                          {-55, 7, "together", "space:7", "space-7-together-"},
                          {-55, -1, "together", "Lab", "room-together-"},
                          {42, -1, "solo", "Lab", "scene-42-solo-"},
                          {42, -1, "Solo", "scene:42", "scene-42-together-"}}) {
    TPSaver::Instance->sceneID = one.scene;
    SceneData::instance.Get()->Entering(one.space, one.mode);
    RoomManager& rooms = *RoomManager::Instance.Get();
    rooms.RoomName = "Lab";
    std::string name = RoomManager::NewGameId();
    EXPECT_EQ(rooms.MatchKey(), one.key);
    EXPECT_TRUE(name.starts_with(one.begin)) << name;
    // Six drawn characters follow the beginning, which keeps two rooms for the same scene apart.
    EXPECT_EQ(name.size(), std::string_view(one.begin).size() + 6);
    EXPECT_NE(name, RoomManager::NewGameId());
  }
}

// The room of an invitation comes first, where it fits and still exists.
TEST_F(RoomsTest, AnInvitationLeadsIntoItsOwnRoom) {
  auto open = [&](const std::string& host, const std::string& name, uint32_t players = 20) {
    Guest& guest = others.Add(host);
    guest.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, host));
    ASSERT_TRUE(Until([&] { return guest.client->ready(); }));
    guest.client->Create(name, {.players = players, .properties = {{"MatchKey", "scene:42"}}, .shown = {"MatchKey"}});
    ASSERT_TRUE(Until([&] { return guest.In(); }));
  };
  const std::string shared = "scene-42-together-aaaaaa", theirs = "scene-42-together-bbbbbb",
                    full = "scene-42-together-cccccc";
  // The order matters: shared is opened first, and it is where the app ends up whenever the
  // invitation is of no use.
  open("lena", shared);
  open("omar", theirs);
  open("anna", full, 1);
  struct Case {
    int invitedTo;
    std::string room, joined;
    const char* mode = "together";
    // 0 means that no invited room refused the app. Otherwise it is the server's reason, which is
    // kept even though another room was then joined.
    int passedBy = 0;
  };
  // Full and vanished rooms are tried and leave their reason. Names that don't fit, with another
  // mode, an empty or odd ending, or another scene, are not tried at all, so the reason stays 0.
  // Someone who wants to be alone ignores even a fitting invitation.
  for (const Case& one : {Case{42, theirs, theirs},
                          {42, full, shared, "together", Protocol::Full},
                          {42, "scene-42-together-gone", shared, "together", Protocol::NoRoom},
                          {42, "scene-42-solo-bbbbbb", shared},
                          {42, "scene-42-together-", shared},
                          {42, "scene-42-together-b_b", shared},
                          {43, "scene-43-together-bbbbbb", shared},
                          {42, theirs, "", "solo"},
                          {0, "", shared}}) {
    SCOPED_TRACE(one.room + " for " + std::to_string(one.invitedTo));
    SceneData::instance.Get()->Entering(-1, one.mode);
    RoomManager::PreferRoom(one.invitedTo, one.room);
    Enter();
    const std::string& name = Multiplayer::Client().room()->name;
    // A solo room gets a freshly drawn name, so all that can be said is that it is neither of the
    // two open ones.
    if (one.joined.empty())
      EXPECT_TRUE(name != shared && name != theirs);
    else
      EXPECT_EQ(name, one.joined);
    EXPECT_EQ(RoomManager::passedBy->why, one.passedBy);
    VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene"; }));
  }
}

TEST_F(RoomsTest, TheRoomSaysWhichWorldOpens) {
  Scenes::Add("Harbour", [](Scene& scene) { scene.Add("Keeper").Add<VirtualWorldManager>(); });
  struct Case {
    const char *named, *chosen, *opened;
  };
  int rooms = 0;
  // The room's SceneName goes before the app's own choice. A loading scene is no world, so the
  // choice is used, or GeneralScene where there is none. A room without a name opens GeneralScene
  // whatever was chosen, and an unknown name opens nothing.
  for (const Case& one : {Case{"Harbour", "GeneralScene", "Harbour"},
                          {"LoadingScene", "Harbour", "Harbour"},
                          {"LoadingScene2", "", "GeneralScene"},
                          {nullptr, "Harbour", "GeneralScene"},  // a room that says nothing
                          {"Atlantis", "GeneralScene", nullptr}}) {
    SCOPED_TRACE(one.named ? one.named : "nothing");
    RoomClient& client = Multiplayer::Client();
    ASSERT_TRUE(Until([&] { return client.ready(); }));
    // Each round has its own scene number, 101 for the first, so only this round's host can match
    // and earlier ones, still in their rooms, can't.
    TPSaver::Instance->sceneID = 100 + ++rooms;
    const std::string key = "scene:" + std::to_string(100 + rooms);
    RoomTable properties{{"MatchKey", key}};
    if (one.named) properties["SceneName"] = one.named;
    Guest& host = others.Add("host" + std::to_string(rooms));
    host.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, host.name));
    ASSERT_TRUE(Until([&] { return host.client->ready(); }));
    host.client->Create(host.name, {.properties = properties, .shown = {"MatchKey"}});
    ASSERT_TRUE(Until([&] { return host.In(); }));
    SceneData::instance.Get()->SceneToLoadName = one.chosen;
    RoomManager::Instance->OnEnterButtonClicked("Lab", "GeneralScene");
    if (one.opened) {
      ASSERT_TRUE(Until([&] { return Scenes::Active().name == one.opened; }));
      EXPECT_EQ(client.room()->name, host.name);
      VirtualWorldManager::LeaveRoomAndLoadHomeScene();
    } else {
      ASSERT_TRUE(Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
      // The app must also give up the room it had already joined, not merely show the message.
      ASSERT_TRUE(Until([&] { return client.ready() && !client.room(); }));
      EXPECT_FALSE(client.held());
    }
    ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene"; }));
  }
}

// Its scene opens beside the general one. What the room says about what stands there waits for both.
TEST_F(RoomsTest, ASpaceFromElsewhereHearsAllThatWasSaid) {
  // Member functions of a local struct can't use the test's ordinary locals, so the text is static
  // and has to be emptied at the start.
  static std::string written;
  written.clear();
  struct Board final : Component {
    void OnCreate() override { node().Need<NetView>().view().calls.Add("Write", this, &Board::Write); }
    void Write(const std::string& line) { written += line; }
  };
  Scenes::Add("QueltSpaceGeneralScene", [](Scene& scene) {
    scene.Add("Keeper").Add<VirtualWorldManager>();
    scene.Add("Spawner").Add<BundleSpawner>();
  });
  Scenes::Add("Harbour", [](Scene& scene) {
    Node& board = scene.Add("Board");
    // The id has to equal the one on Lena's side, as calls find their view by it.
    board.Add<NetView>().view().SetId(700);
    board.Add<Board>();
  });
  Guest& lena = Come("lena", "space:7");
  // Lena has no scene, only a view on her client, which is enough to send calls.
  auto board = Make<RoomView>(*lena.client);
  board->SetId(700);
  // Sent before the app is in the room, so it reaches the board only if it is kept, and held until
  // Harbour has made the view.
  board->Call(CallTo::OthersKept, "Write", std::string("welcome"));
  // With a saved scene the key would be that scene's. Without one it is space:7, where Lena waits.
  TPSaver::Instance->sceneID = TPSaver::NoSavedScene;
  SceneData& chosen = *SceneData::instance.Get();
  chosen.Entering(7, SceneData::Together);
  chosen.isDLC = true;
  chosen.SceneToLoadName = "Harbour";
  ASSERT_TRUE(Until([] { return Multiplayer::Client().ready(); }));
  RoomManager::Instance->OnEnterButtonClicked("Harbour", "Harbour");
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom() && Scenes::Active().name == "Harbour"; }));
  EXPECT_TRUE(Scenes::Named("QueltSpaceGeneralScene"));
  board->Call(CallTo::OthersKept, "Write", std::string(" aboard"));
  // Equality shows that both calls arrived once and in order, the kept one first.
  EXPECT_TRUE(Until([] { return written == "welcome aboard"; })) << written;
}

TEST_F(RoomsTest, AtHomeTheLobbyIsFoundAgainOrItsLossIsSaid) {
  struct Case {
    const char* what;
    Cause cause;
    bool away, said;
    double after;
  };
  RoomClient& client = Multiplayer::Client();
  // A timeout is retried, being sent away is not. With nobody answering, the pauses of 1, 3 and 8
  // seconds must pass before the message, 12 in all. That case comes last because it stops the
  // service for good.
  for (const Case& one : std::initializer_list<Case>{{"a moment without a line", Cause::ServerTimeout, false, false, 1},
                                                     {"sent away", Cause::ServerLogic, false, true, 0},
                                                     {"nobody answers", Cause::ServerTimeout, true, true, 1 + 3 + 8}}) {
    SCOPED_TRACE(one.what);
    ASSERT_TRUE(Until([&] { return client.state() == RoomClient::State::Lobby; }));
    if (one.away) backend.service.Kill();
    double begun = Clock::RealTime();
    client.Disconnect(one.cause);
    // The client was in the lobby just now, and the wait below accepts the lobby. One frame lets
    // the loss take effect first.
    stage.Frame();
    ASSERT_TRUE(
        Until([&] { return Quelt::UI::QueltPopup::IsOpen() || client.state() == RoomClient::State::Lobby; }, 30));
    EXPECT_EQ(Quelt::UI::QueltPopup::IsOpen(), one.said);
    EXPECT_GE(Clock::RealTime() - begun, one.after);
    if (!one.said || one.away) continue;
    // Being sent away is told at once, without any pause for another attempt.
    EXPECT_LT(Clock::RealTime() - begun, 0.5);
    stage.Run(0.5);
    stage.Click("ConfirmButton");  // connects again
  }
}

// Names are drawn by lot; whoever has no luck at all hears of it.
TEST_F(RoomsTest, ARoomThatCantBeMadeIsTriedThreeTimes) {
  RoomClient& client = Multiplayer::Client();
  ASSERT_TRUE(Until([&] { return client.ready(); }));
  RoomManager::Instance->OnEnterButtonClicked("Lab", "GeneralScene");
  // The refusals are handed to the client directly, so no clash of names has to be arranged. The
  // first two lead to another attempt unseen; the third ends the switching with a message.
  for (int failures = 1; failures <= 3; ++failures) {
    EXPECT_TRUE(RoomManager::Switching());
    client.JoinFailed(RoomClient::How::Create, Protocol::NameTaken, "A room of this name exists");
    EXPECT_EQ(Quelt::UI::QueltPopup::IsOpen(), failures == 3);
  }
  CatchUp();
  // Answers to the attempts may still come in, and none of them may leave the app in a room.
  EXPECT_TRUE(Until([&] { return Scenes::Active().name == "HomeScene" && !client.room(); }));
}

TEST_F(RoomsTest, AnExpiredSignInIsSaidOnceAndSignsOut) {
  int out = 0;
  // The usual listeners are taken off, so that signing out is only counted here.
  QueltPhotonAuth::signOut->Clear();
  QueltPhotonAuth::signOut->Listen(Action<>([&out] { ++out; }));
  UserData::Instance->token = "old";
  Task<Reading<Json>> asked = QueltCreatorApi::Get<Json>("/avatars/me");
  ASSERT_TRUE(Until([&] { return asked.Done(); }));
  EXPECT_TRUE(ApiConnection::LoginRefused());
  ASSERT_TRUE(Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  // This replaces the message about the sign-in before anyone has read it. That message must come
  // back, and signing out has to wait until it is confirmed.
  Quelt::UI::QueltPopup::Notify("Something else", "It takes the place of what was said.");
  // read is the number of sign-outs expected after the click: the first click closes the other
  // message, the second confirms the one about the sign-in.
  for (int read : {0, 1}) {
    stage.Run(1.2);  // nobody here has asked
    stage.Click("ConfirmButton");
    EXPECT_EQ(out, read);
  }
  stage.Run(0.5);
  // Having been confirmed, the message does not come a second time.
  EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
}

}  // namespace
