#include "tests/support/app/RoomsTest.h"

#include "app/entry/backend/ApiConnection.h"
#include "app/entry/content/BundleLoader.h"
#include "app/entry/rooms/BundleSpawner.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/rooms/QueltPhotonAuth.h"
#include "app/entry/rooms/RoomManager.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/entry/session/SceneData.h"
#include "app/entry/session/TPSaver.h"
#include "app/entry/session/UserData.h"
#include "app/interface/messages/QueltPopup.h"
#include "tests/support/rooms/Account.h"

namespace {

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
  Task<Ref<Node>> ball = BundleSpawner::Instance.Get()->SpawnObject("Things/Ball", {1, 2, 3}, {}, {std::string("red")}, true);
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

TEST_F(RoomsTest, ALineThatEndsForGoodWhileTheWorldOpensLeadsHome) {
  ASSERT_TRUE(Until([] { return Multiplayer::Client().ready(); }));
  RoomManager::Instance.Get()->OnEnterButtonClicked("Fire drill", "GeneralScene");
  ASSERT_TRUE(Until([] { return BundleLoader::Instance->Get()->IsLoading; }));
  Multiplayer::Client().Disconnect(Cause::ServerLogic);
  ASSERT_TRUE(Until([] { return Scenes::Active().name == "GeneralScene"; }));
  EXPECT_TRUE(Until([] { return Scenes::Active().name == "HomeScene" && Quelt::UI::QueltPopup::IsOpen(); }));
}

TEST_F(RoomsTest, AFullRoomIsPassedBy) {
  Guest& lena = others.Add("lena");
  lena.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, "lena"));
  ASSERT_TRUE(Until([&] { return lena.client->ready(); }));
  lena.client->Create("full", {.players = 1, .properties = {{"MatchKey", "scene:42"}}, .shown = {"MatchKey"}});
  ASSERT_TRUE(Until([&] { return lena.In(); }));
  Enter();
  EXPECT_EQ(People(), 1u);
}

TEST_F(RoomsTest, OneAccountMayComeWithTwoDevices) {
  Enter();
  Guest& phone = others.Add("tester");
  Account account = Account::SignIn(others.web, backend.service.address(), "tester", "secret of tester");
  phone.Connect(backend.service.RoomAddress(), account.Ticket());
  phone.Meet("scene:42", "room");
  ASSERT_TRUE(Until([&] { return phone.In() && People() == 2; }));
  phone.client->Leave();
  EXPECT_TRUE(Until([&] { return People() == 1; }));
}

TEST_F(RoomsTest, AnExpiredSignInIsSaidOnceAndSignsOut) {
  int out = 0;
  QueltPhotonAuth::signOut = Action<>([&out] { ++out; });
  UserData::Instance.Get()->token = "old";
  Task<Reading<Json>> asked = ApiConnection::Instance.Get()->ApiGet<Json>("/avatars/me", "old");
  ASSERT_TRUE(Until([&] { return asked.Done(); }));
  EXPECT_TRUE(ApiConnection::LoginRefused());
  ASSERT_TRUE(Until([] { return Quelt::UI::QueltPopup::IsOpen(); }));
  Quelt::UI::QueltPopup::Notify("Something else", "It takes the place of what was said.");
  for (int read : {0, 1}) {
    stage.Run(0.5);
    stage.Click("ConfirmButton");
    EXPECT_EQ(out, read);
  }
  stage.Run(0.5);
  EXPECT_FALSE(Quelt::UI::QueltPopup::IsOpen());
}

}  // namespace
