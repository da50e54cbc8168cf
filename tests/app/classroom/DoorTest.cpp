/*
 * Checks that a call to come along is passed on only for places to which a door leads. The test
 * runs the calls by hand, as if they came from the network: first at doors that were just added,
 * then at the finished door of the studio, whose list it replaces before the last two checks.
 */
#include <gtest/gtest.h>

#include "app/classroom/props/SceneChanger.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/people/pointing/QueltInteractable.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/Visitor.h"

using Quelt::UI::QueltPopup;

TEST(Door, TakesPeopleAlongOnlyToWhereItLeads) {
  Visitor mila;
  auto call = [](RoomView& view, const char* to) {
    const std::string none, place = to;
    // The time of a call is in milliseconds, hence the factor 1000 on the seconds of the client.
    view.calls.Run(SceneChanger::Call, {place, place, none, none, place, int32_t{1}, int32_t{1}, int32_t{-1}},
                   {.at = static_cast<uint64_t>(Multiplayer::Client().Seconds() * 1000), .view = &view});
  };
  // What a room has kept is told at once, while its doors are still being built.
  Node& early = Scenes::Active().Add("Early");
  SceneChanger::AddDoors(early, "studio");
  ASSERT_TRUE(early.Get<NetView>());
  call(early.Get<NetView>()->view(), "Studio");
  ASSERT_TRUE(mila.Accept([&] { return mila.In("studio"); }));

  SceneChanger* door = nullptr;
  ASSERT_TRUE(mila.Until([&] {
    Node* node = Scenes::Find("SceneChanger");
    door = node ? node->Get<SceneChanger>() : nullptr;
    return door && node->Child("Door");
  }));
  ASSERT_TRUE(mila.Until([&] { return !door->scenesData.empty(); }));
  Quelt::UI::QueltLoc::SetLanguage("fr");
  door->node().Child("Door")->Get<QueltInteractable>()->Interacted();
  // The button keeps the name of its scene; only its text is translated.
  EXPECT_EQ(mila.stage.Find("To_Museum").Below<Label>()->text(), "Musée");
  mila.stage.Press(Key::Escape);
  mila.Run(1);
  door->scenesData = {{.sceneName = "Moon base", .RoomToJoinName = "Moon base"}};
  RoomView& view = door->node().Get<NetView>()->view();
  auto called = [&](const char* to) {
    // Closes what an earlier call opened, or IsOpen would answer for that one.
    QueltPopup::Close();
    mila.Run(0.5);
    call(view, to);
    return mila.Until([] { return QueltPopup::IsOpen(); }, SceneChanger::OthersFollowAfter + 1.5);
  };
  EXPECT_FALSE(called("Somewhere else"));
  EXPECT_TRUE(called("Moon base"));  // on the way, until it turns out that there is no such place
}
