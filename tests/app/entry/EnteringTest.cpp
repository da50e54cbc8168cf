#include <gtest/gtest.h>

#include "app/entry/content/PersistentLoadingCamera.h"
#include "app/entry/content/QueltEntry.h"
#include "app/entry/entering/LoadingTimer.h"
#include "app/entry/entering/QueltLoadingCover.h"
#include "app/entry/entering/QueltLoadingHome.h"
#include "app/entry/rooms/Multiplayer.h"
#include "app/entry/rooms/RoomManager.h"
#include "app/entry/rooms/VirtualWorldManager.h"
#include "app/entry/session/SceneData.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/messages/QueltPopup.h"
#include "app/interface/messages/QueltPrompt.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

TEST(Entering, OneClickTellsAndTwoGoIn) {
  Visitor mila;
  RoomJoinPhoton& row = mila.Row(mila.FindScene("Morning in the studio"));
  row.onClickJoinRoom();
  EXPECT_EQ(RoomJoinPhoton::Selected.Get(), &row);
  mila.stage.Run(0.45);
  row.onClickJoinRoom();
  EXPECT_FALSE(QueltEntry::IsEntering);
  row.onClickJoinRoom();
  EXPECT_TRUE(QueltEntry::IsEntering && QueltLoadingCover::IsShowing);
  ASSERT_TRUE(mila.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom());
  EXPECT_FALSE(QueltEntry::IsEntering);

  VirtualWorldManager::Instance.Get()->LeaveRoomAndLoadHomeScene();
  ASSERT_TRUE(mila.Until([&] { return mila.In("HomeScene") && Multiplayer::Client().ready(); }));
  mila.Row(mila.FindScene("Morning in the studio")).startOfflineDirectly();
  EXPECT_TRUE(SceneData::instance.Get()->RoomToJoinName.starts_with("Morning in the studio" + Multiplayer::Client().me().nickname));
  ASSERT_TRUE(mila.Arrive());
  EXPECT_TRUE(Multiplayer::Client().room()->name.find("-solo-") != std::string::npos);
}

TEST(Entering, AProtectedSceneAsksFirst) {
  Visitor mila;
  TPScene secret = mila.FindScene("Behind the door");
  secret.Secured = true;
  RoomJoinPhoton& row = mila.Row(secret);
  row.startOnlineDirectly();
  EXPECT_FALSE(QueltEntry::IsEntering);
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");  // nothing typed yet
  mila.stage.TypeInto("QueltPrompt/Card/Field0", "open says me");
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");
  ASSERT_TRUE(mila.Until([] { return QueltPrompt::IsOpen() && Scenes::Find("QueltPrompt")->Find("Message")->Get<Label>()->text() ==
                                                                  QueltLoc::Get("browse.wrongPassword"); }));
  mila.stage.TypeInto("QueltPrompt/Card/Field0", "open sesame");
  mila.stage.Click("QueltPrompt/Card/Buttons/Confirm");
  ASSERT_TRUE(mila.Arrive());
}

TEST(Entering, HomeEndsAnEntryAndTheNextOneWorks) {
  Visitor mila;
  RoomJoinPhoton& row = mila.Row(mila.FindScene("Morning in the studio"));
  row.startOnlineDirectly();
  mila.stage.Frame();
  mila.stage.Click("TopBar/Home");
  EXPECT_FALSE(QueltEntry::IsEntering || QueltLoadingCover::IsShowing || PersistentLoadingCamera::CoverUp());
  mila.Until([] { return false; }, 0.5);
  EXPECT_TRUE(mila.In("HomeScene") && !Multiplayer::InRoom());

  // Once in the room's scene, the way home leads through the room.
  row.startOnlineDirectly();
  ASSERT_TRUE(mila.Accept([] { return Multiplayer::InRoom(); }));
  QueltLoadingHome::Leave();
  ASSERT_TRUE(mila.Until([&] { return mila.In("HomeScene") && !Multiplayer::InRoom(); }));
}

TEST(Entering, RoomsThatCannotBeReachedAreSaidInOneSentence) {
  Visitor mila;
  mila.Row(mila.FindScene("Morning in the studio")).startOnlineDirectly();
  ASSERT_TRUE(mila.Accept([] { return RoomManager::Switching(); }));
  Multiplayer::Client().Disconnect(Cause::ServerTimeout);
  ASSERT_TRUE(mila.Until([] { return QueltPopup::IsOpen(); }));
  EXPECT_TRUE(mila.In("HomeScene"));
}

TEST(Entering, TheCountdownFollowsTheRoomsClock) {
  struct Case {
    int duration, started, now, left;
  };
  for (const Case& it : {Case{60, 1000, 1000, 60}, {60, 1000, 1999, 60}, {60, 1000, 62000, -1}, {60, INT32_MAX - 500, INT32_MIN + 600, 59}}) {
    EXPECT_EQ(LoadingTimer::Left(it.duration, it.started, it.now), it.left);
  }
}
