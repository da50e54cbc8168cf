/*
 * Follows invitations to a scene and questions of friendship from the one who sends them to the
 * card, toast or list where the other sees them. The receiver is a Visitor with a screen; a
 * stranger can be a mere Account that posts requests to the same service. QueltSocialUi is
 * switched on before a card or toast is waited for, and the lists of QueltInvites and QueltFriends
 * tell whether an answer has arrived.
 */
#include <gtest/gtest.h>

#include "app/backend/client/QueltRealtime.h"
#include "app/backend/session/UserData.h"
#include "app/interface/focus/QueltField.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/VisualArea.h"
#include "app/interface/widgets/QueltTopBar.h"
#include "app/network/Multiplayer.h"
#include "app/together/QueltSocialUi.h"
#include "app/together/invites/QueltInviteSendSheet.h"
#include "base/Rects.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Account.h"

using namespace Quelt::UI;
using namespace Quelt::Invites;
using Quelt::Social::QueltFriends, Quelt::Social::QueltSocialUi;

namespace {

bool Says(Node& window, std::string_view words) {
  return std::ranges::any_of(window.AllBelow<Label>(false), [&](const Label* one) { return one->text() == words; });
}

// Somebody at home, whom a stranger asks to be friends.
struct AskedAtHome {
  // The order of the members matters: they are built from top to bottom, so the visitor exists
  // before `stage` refers to it, and the tests unpack the three by position.
  Visitor here;
  Account stranger;
  Stage& stage = here.stage;

  AskedAtHome(const std::string& who, const std::string& name, Json question = Json::object())
      : here(who), stranger(Account::Register(Online::Way(), Visitor::Service().address(), name, "hello " + name)) {
    QueltSocialUi::Instance->SetEnabled(true);
    // EXPECT, as gtest's fatal ASSERT can't be used in a constructor. The question goes out only
    // after this wait, when the visitor is connected to hear of it.
    EXPECT_TRUE(here.Until([] { return Quelt::Realtime::QueltRealtime::IsOnline(); }));
    question["to"] = who;
    stranger.Post("/FriendInvitations/create", question);
  }
};

// A root without a child named Card counts as no card; a card that exists but is hidden still
// counts.
bool HasCard(Stage& stage) { return stage.Has("QueltInviteCard") && stage.Find("QueltInviteCard").Child("Card"); }

}  // namespace

TEST(Invites, SomebodyComesBecauseTheyWereAskedTo) {
  {
    // This block ends Mila's visit before Jonas's begins, so the invitation has to outlast the
    // presence of its sender.
    Visitor mila;
    Stage& stage = mila.stage;
    EXPECT_FALSE(QueltInvites::CanInviteHere());
    ASSERT_TRUE(mila.EnterStudio());
    mila.Run(0.5);
    stage.Click("ToolRail/Tools");
    mila.Run(0.5);
    stage.Click("ToolsCard/Scroll View/Viewport/Content/Invite");
    mila.Run(0.5);
    auto invite = [&](const char* who) {
      stage.TypeInto("QueltInviteSend/Card/Body/To/Field", who);
      stage.Click("QueltInviteSend/Card/Footer/invites.send.button");
      mila.Run(1.5);
    };
    auto says = [&](std::string_view key) { return Says(stage.Find("QueltInviteSend"), QueltLoc::Get(key)); };
    invite("mila");
    EXPECT_TRUE(says("invites.error.self"));
    EXPECT_TRUE(stage.Find("QueltInviteSend/Card/Body/To/Field").Get<QueltField>()->HasError());
    stage.Press(Key::Escape);
    mila.Run(0.5);
    stage.Click("ToolRail/Tools");
    mila.Run(0.5);
    stage.Click("ToolsCard/Scroll View/Viewport/Content/Invite");
    mila.Run(0.5);
    // Corner 0 of the footer, measured on a freshly opened sheet without the earlier error; if the
    // status line made the sheet grow, the buttons would move between two clicks.
    const auto foot = [&] { return stage.Find("QueltInviteSend/Card/Footer").Get<Box>()->Corners()[0]; };
    const Vector3 before = foot();
    invite("jonas");
    EXPECT_EQ(foot(), before) << "\"Close\" doesn't come under the pointer";
    EXPECT_TRUE(says("invites.status.pending"));
  }
  Visitor jonas("jonas");
  QueltSocialUi::Instance->SetEnabled(true);
  Stage& stage = jonas.stage;
  ASSERT_TRUE(jonas.Until([&] { return HasCard(stage); }));
  const auto leadsTo = [&](const char* scene) {
    return std::ranges::any_of(stage.Find("QueltInviteCard").AllBelow<Label>(false),
                               [&](const Label* line) { return line->text().find(scene) != std::string::npos; });
  };
  EXPECT_TRUE(leadsTo("Morning in the studio"));
  // The card is already up and has to change its words in place. The language is global, so it is
  // set back before the test goes on.
  QueltLoc::SetLanguage("fr");
  EXPECT_TRUE(jonas.Until([&] { return leadsTo("Matin au Studio"); }, 5));
  QueltLoc::SetLanguage("en");
  jonas.Run(1);
  // Becomes true if Accepted is raised while Jonas isn't in a room, that is, between his click and
  // his arrival.
  bool onTheWay = false;
  QueltInvites::List().Accepted.Listen(
      Action<const Quelt::Social::Asked&>([&](const auto&) { onTheWay |= !Multiplayer::InRoom(); }));
  stage.Click("QueltInviteCard/Card/Buttons/invites.join");
  ASSERT_TRUE(jonas.Arrive());
  EXPECT_TRUE(Multiplayer::InRoom() && QueltInvites::CanInviteHere());
  EXPECT_TRUE(jonas.Until([] { return QueltInvites::List().received.empty(); }, 5));
  EXPECT_FALSE(onTheWay) << "there he could still have said no";
}

TEST(Invites, AQuestionAtHomeIsInNobodysWay) {
  AskedAtHome asked("clara", "noam");
  auto& [clara, noam, stage] = asked;
  ASSERT_TRUE(clara.Until([&] { return HasCard(stage); }, 5));
  clara.Run(1);
  // Makes parts under different parents comparable: with a parent from y 0 to 720, a corner at 180
  // gives 0.25.
  const auto height = [](Node& part, size_t corner) {  // on its screen, from 0 to 1
    const auto all = part.parent()->Get<Box>()->Corners();
    return (part.Get<Box>()->Corners()[corner].y - all[0].y) / (all[1].y - all[0].y);
  };
  constexpr size_t Lower = 0, Upper = 1;
  EXPECT_GT(height(stage.Find("Home/Menus"), Lower), height(*stage.Find("QueltInviteCard").Child("Card"), Upper));
  QueltToasts::Show("Welcome back");  // not over the buttons at the top either
  clara.Run(0.5);
  EXPECT_GT(height(stage.Find("QueltToasts/Stack"), Lower),
            height(*stage.Find("QueltInviteCard").Child("Card"), Upper));
  const auto area = [](const Node& part) { return PixelArea(part, part.Get<Box>()->rect()); };
  for (const auto* button : stage.Find("Home/Menus").AllBelow<QueltButton>(false))
    EXPECT_FALSE(Overlap(area(button->node()), area(stage.Find("QueltToasts/Stack")))) << button->node().name;

  ASSERT_TRUE(clara.EnterStudio());
  clara.Run(1);
  EXPECT_FALSE(HasCard(stage)) << "it doesn't come along";
  EXPECT_EQ(QueltSocialUi::Waiting(), 1);
}

// The first is named soon; who follows within the minute doesn't bring a toast each.
TEST(Friends, WhoSignInOneAfterAnotherAreNamedTogether) {
  Visitor clara("clara");
  QueltSocialUi::Instance->SetEnabled(true);
  std::vector<std::string> told;
  // Looks at the toasts on each pass, since one can come and go between two checks, and keeps each
  // different text once. `end` is fixed when the lambda is made, so it doesn't move while waiting.
  auto watch = [&](double seconds) {
    clara.Until(
        [&, end = Clock::RealTime() + seconds] {
          if (clara.stage.Has("QueltToasts")) {
            for (const Label* line : clara.stage.Find("QueltToasts").AllBelow<Label>(false)) {
              const std::string& text = line->text();
              if (text.find("Friend") != std::string::npos && std::ranges::find(told, text) == told.end())
                told.push_back(text);
            }
          }
          return Clock::RealTime() > end;
        },
        60);
  };
  for (int i = 1; i <= 4; ++i) {
    (*QueltFriends::CameOnline)({.userId = 9000 + i, .username = "Friend" + std::to_string(i)});
    // A second longer than the wait before naming, so a toast for each friend would have been seen
    // by now. Only Friend1 may be named; the other three share one more toast after the pause.
    watch(QueltSocialUi::OnlineWait + 1);
  }
  EXPECT_EQ(told, std::vector{QueltLoc::Get("friends.notice.online", {"Friend1"})});
  watch(QueltSocialUi::OnlinePause);
  EXPECT_EQ(told.size(), 2u);
}

// A wait of an hour isn't told in seconds.
TEST(Friends, AreToldHowLongToWaitInWordsThatFit) {
  // A started minute counts in full: 61 seconds become 2 minutes, while 3540 / 60 is exactly 59.
  const std::pair<int, std::string> waits[] = {
      {30, "30 seconds"}, {60, "a minute"}, {61, "2 minutes"}, {3540, "59 minutes"}};
  for (const auto& [seconds, said] : waits)
    EXPECT_NE(Quelt::Social::SocialResult::Failure("slow_down", seconds).words.find(said), std::string::npos) << said;
}

TEST(Friends, AreFoundAndKnowOfEachOtherAtOnce) {
  AskedAtHome asked("emma", "noah", {{"message", "<b>Hello</b>"}});
  auto& [emma, noah, stage] = asked;
  {
    // Holds the quiet until the block ends. HasCard is already true meanwhile, because the card
    // exists; only shown() is false.
    const Quiet film(30000);
    ASSERT_TRUE(emma.Until([&] { return HasCard(stage); }, 5));
    emma.Run(0.5);
    EXPECT_FALSE(stage.Find("QueltInviteCard").Child("Card")->shown()) << "it waits for the end of a film";
  }
  emma.Run(0.1);
  EXPECT_TRUE(Says(stage.Find("QueltInviteCard"), "<b>Hello</b>"));
  emma.Run(0.5);
  stage.Click("QueltInviteCard/Card/Buttons/friends.accept");
  ASSERT_TRUE(emma.Until([] { return QueltFriends::List().size() == 1; }, 5));

  emma.Run(5);  // the toast has gone
  stage.Click(std::string(QueltTopBar::Name) + "/People");
  emma.Run(0.5);
  EXPECT_TRUE(Says(stage.Find("QueltPeopleHub"), "noah"));
  // Noah removes Emma, whose id is the signed-in user's, and her list must empty without her doing
  // anything.
  noah.Post("/Friends/remove", {{"userId", UserData::Instance->id}});
  EXPECT_TRUE(emma.Until([] { return QueltFriends::List().empty(); }, 5));
}
