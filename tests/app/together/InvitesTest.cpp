#include <gtest/gtest.h>

#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "app/together/invites/QueltInviteCard.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "engine/interface/graphics/Label.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;
using namespace Quelt::Invites;

TEST(Invites, SomebodyComesBecauseTheyWereAskedTo) {
  {
    Visitor mila;
    Stage& stage = mila.stage;
    EXPECT_FALSE(QueltInvites::CanInviteHere());
    ASSERT_TRUE(mila.EnterStudio());
    mila.Run(0.5);
    stage.Click("TopBar/Invite");
    mila.Run(0.5);
    auto invite = [&](const char* who) {
      stage.TypeInto("QueltInviteSend/Card/Body/To/Field", who);
      stage.Click("QueltInviteSend/Card/Footer/invites.send.button");
      mila.Run(1.5);
    };
    auto says = [&](std::string_view key) {
      for (Label* label : stage.Find("QueltInviteSend").AllBelow<Label>(false)) {
        if (label->text() == QueltLoc::Get(key)) return true;
      }
      return false;
    };
    invite("mila");
    EXPECT_TRUE(says("invites.error.self"));
    stage.Press(Key::Escape);
    mila.Run(0.5);
    stage.Click("TopBar/Invite");
    mila.Run(0.5);
    invite("jonas");
    EXPECT_TRUE(says("invites.status.pending"));
  }
  Visitor jonas("jonas");
  Stage& stage = jonas.stage;
  ASSERT_TRUE(jonas.Until(&QueltInviteCard::IsShown));
  jonas.Run(1);
  stage.Click("QueltInviteCard/Card/Buttons/invites.join");
  ASSERT_TRUE(jonas.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom() && QueltInvites::CanInviteHere());
  EXPECT_TRUE(QueltInvites::Instance->pending.empty() && !QueltInviteCard::IsShown());
}
