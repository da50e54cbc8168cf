#include <gtest/gtest.h>

#include <thread>

#include "app/Start.h"
#include "app/entry/backend/ApiConnection.h"
#include "app/entry/backend/Online.h"
#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/rooms/QueltPhotonAuth.h"
#include "app/entry/rooms/RoomManager.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/entry/session/SceneData.h"
#include "app/entry/session/TPSaver.h"
#include "app/entry/session/UserData.h"
#include "app/interface/messages/QueltPopup.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

namespace {

// The program with a service of its own, somebody signed in, and worlds that hold a keeper and a spawner.
struct RoomsTest : testing::Test {
  struct Backend {
    ServiceProcess service{{"--empty"}};
    Backend() { Online::Use({service.address(), service.Certificate()}); }
  } backend;
  Stage stage{StartQuelt};
  Guests others;

  RoomsTest() {
    others.web.Trust(backend.service.address(), backend.service.Certificate());
    for (const char* name : {"HomeScene", "GeneralScene"}) {
      Scenes::Add(name, [home = name == std::string("HomeScene")](Scene& scene) {
        scene.Add("Eye").tag = "MainCamera";
        if (home) {
          scene.Add("RoomManager").Add<RoomManager>();
        } else {
          scene.Add("Keeper").Add<VirtualWorldManager>();
          scene.Add("Spawner").Add<BundleSpawner>();
        }
      });
    }
    Templates::Add("Things/Ball", [](Node& ball) { ball.Add<NetView>(); });
    SignIn("tester");
    SceneData::instance.Get()->SceneToLoadName = "GeneralScene";
    TPSaver::Instance.Get()->sceneID = 42;
    Scenes::Load("HomeScene");
    stage.Run(0.1);
  }

  bool Until(const std::function<bool()>& holds, double seconds = 10) {
    auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
    while (!holds() && std::chrono::steady_clock::now() < end) {
      stage.Frame();
      for (const Own<Guest>& guest : others) guest->Pump();
      others.web.Pump();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return holds();
  }
  void SignIn(const std::string& name) {
    Task<ApiConnection::Login> login = ApiConnection::Instance.Get()->ApiPostLogin(
        "/users/register", {.Nom = "Tester", .Prenom = name, .Username = name, .Password = "secret of " + name, .Email = name + "@example.org"});
    ASSERT_TRUE(Until([&] { return login.Done(); }));
    ASSERT_TRUE(login.Result().user) << Record::Write(login.Result().error);
    UserData& user = *UserData::Instance.Get();
    user.isLoggedIn = true;
    user.token = login.Result().user->token.value_or("");
    user.id = login.Result().user->Id.value_or("");
  }
  Guest& Meet(const std::string& name, const std::string& key) {
    Guest& guest = others.Add(name);
    guest.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, name));
    guest.Meet(key, "scene-42-together-abcdef");
    return guest;
  }
  void Enter() {
    ASSERT_TRUE(Until([] { return Multiplayer::Client().ready(); }));
    RoomManager::Instance.Get()->OnEnterButtonClicked("Fire drill", "GeneralScene");
    ASSERT_TRUE(Until([] { return Scenes::Active().name == "GeneralScene" && Multiplayer::InRoom(); }));
  }
  size_t People() { return Multiplayer::InRoom() ? Multiplayer::Client().room()->players.size() : 0; }
};

TEST_F(RoomsTest, TheSameSceneIsTheSameRoomUnlessOneWantsToBeAlone) {
  Guest& lena = Meet("lena", "scene:42");
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  Enter();
  EXPECT_EQ(People(), 2u);
  VirtualWorldManager::Instance.Get()->LeaveRoomAndLoadHomeScene();
  ASSERT_TRUE(Until([] { return Scenes::Active().name == "HomeScene" && Multiplayer::Client().ready(); }));
  SceneData::instance.Get()->Entering(-1, "solo");
  Enter();
  EXPECT_EQ(People(), 1u);
}

TEST_F(RoomsTest, ThingsAreThereForWhoComesLaterAndGoForAll) {
  Enter();
  Task<Ref<Node>> ball = BundleSpawner::Instance.Get()->SpawnObject("Things/Ball", {1, 2, 3}, {}, {std::string("red")});
  ASSERT_TRUE(Until([&] { return ball.Done(); }));
  Ref<Node> made = ball.Result();
  ASSERT_TRUE(made && made->shown());
  Guest& late = Meet("lena", "scene:42");
  ASSERT_TRUE(Until([&] { return !late.heard.empty(); }));
  const RoomTable& told = *late.heard[0].content.As<RoomTable>();
  EXPECT_EQ(*told.Get<std::string>("prefabname"), "Things/Ball");
  EXPECT_EQ(*told.Get<int32_t>("photonviewid"), made->Get<NetView>()->id());
  BundleSpawner::Instance.Get()->DeleteObject(*made);
  ASSERT_TRUE(Until([&] { return late.heard.size() == 2; }));
  Guest& later = Meet("anna", "scene:42");
  ASSERT_TRUE(Until([&] { return later.In(); }));
  Until([] { return false; }, 0.2);
  EXPECT_TRUE(later.heard.empty());
}

TEST_F(RoomsTest, WhatOthersPlaceStandsHereToo) {
  Guest& lena = Meet("lena", "scene:42");
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  int32_t id = lena.client->AllocateViewId();
  lena.client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                      RoomTable{{"prefabname", "Things/Ball"}, {"position", Vector3{4, 0, 0}}, {"rotation", Quaternion{}},
                                {"photonviewid", id}, {"userPrefabExtension", false}},
                      RoomClient::To::Others, RoomClient::Keep::Yes);
  Enter();
  ASSERT_TRUE(Until([&] { return NetView::Find(id); }));
  EXPECT_EQ(NetView::Find(id)->node().position(), (Vector3{4, 0, 0}));
  EXPECT_FALSE(NetView::Find(id)->IsMine());
  lena.client->Raise(BundleSpawner::ManualDestroyCodePhoton, RoomTable{{"photonviewid", id}});
  EXPECT_TRUE(Until([&] { return !NetView::Find(id); }));
}

TEST_F(RoomsTest, ADroppedLineComesBackAndNothingStandsTwice) {
  Enter();
  Task<Ref<Node>> ball = BundleSpawner::Instance.Get()->SpawnObject("Things/Ball", {}, {});
  ASSERT_TRUE(Until([&] { return ball.Done(); }));
  Multiplayer::Client().Disconnect(Cause::ClientTimeout);
  ASSERT_TRUE(Until([] { return !Multiplayer::InRoom(); }));
  EXPECT_TRUE(VirtualWorldManager::DropWillRejoin());
  ASSERT_TRUE(Until([] { return Multiplayer::InRoom(); }, 20));
  Until([] { return false; }, 0.5);
  EXPECT_EQ(Scenes::Active().name, "GeneralScene");
  EXPECT_EQ(BundleObjectTag::All().size(), 1u);
}

TEST_F(RoomsTest, AnExpiredSignInIsSaidOnceAndSignsOut) {
  int out = 0;
  QueltPhotonAuth::signOut = Action<>([&out] { ++out; });
  UserData::Instance.Get()->token = "old";
  Task<Reading<Json>> asked = ApiConnection::Instance.Get()->ApiGet<Json>("/avatars/me", "old");
  ASSERT_TRUE(Until([&] { return asked.Done(); }));
  EXPECT_TRUE(ApiConnection::LoginRefused());
  ASSERT_TRUE(Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  stage.Run(0.5);
  stage.Click("ConfirmButton");
  EXPECT_EQ(out, 1);
}

}  // namespace
