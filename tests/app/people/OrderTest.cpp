// Somebody keeps order in a room: two programs beside their service.
#include <gtest/gtest.h>

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

TEST(Order, WhoIsSentOutStaysOut) {
  const std::string studio = "Morning in the studio", row = "Person_olaf/";
  Visitor mila;
  OtherDevice olaf(Visitor::Service(), "olaf", studio);  // later tests still need the others
  mila.Row(mila.FindScene(studio)).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  const auto ask = [&](const std::string& what) {
    olaf.Tell(what);
    mila.Until([&] { return olaf.Answered(); }, 90);
    return olaf.Answer();
  };
  const auto becomes = [&](const std::string& what, const std::string& wanted) {
    std::string said;
    for (int i = 0; i < 100 && said != wanted; ++i) said = ask(what);
    return said;
  };
  ASSERT_EQ(ask("enter"), "in step");
  mila.Run(1);
  mila.stage.Click("TopBar/People");
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Person_olaf"); }, 10));
  mila.Run(1);

  mila.stage.Click(row + "Mute");
  EXPECT_EQ(becomes("held", "muted, walks"), "muted, walks");
  mila.Run(0.5);
  mila.stage.Click(row + "Freeze");
  EXPECT_EQ(becomes("held", "muted, frozen"), "muted, frozen");
  mila.Run(0.5);
  mila.stage.Click(row + "Mute");
  mila.Run(0.5);
  mila.stage.Click(row + "Freeze");
  EXPECT_EQ(becomes("held", "speaks, walks"), "speaks, walks");

  for (const char* rights : {"edits, keeps order", "looks"}) {
    mila.Run(0.5);
    mila.stage.Click(row + "Promote");
    EXPECT_EQ(becomes("rights", rights), rights);
  }

  mila.Run(0.5);
  mila.stage.Click(row + "Ban");
  ASSERT_TRUE(mila.Until([] { return QueltPopup::IsOpen(); }, 5)) << "nobody is sent out by a slip";
  mila.Run(0.5);
  mila.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  EXPECT_EQ(becomes("said", QueltLoc::Get("admin.notice.banned")), QueltLoc::Get("admin.notice.banned"));
  EXPECT_TRUE(mila.Until([&] { return !mila.stage.Has("Person_olaf"); }, 10));
  EXPECT_EQ(ask("try"), QueltLoc::Get("room.joinFailed.sentOut"));
}
