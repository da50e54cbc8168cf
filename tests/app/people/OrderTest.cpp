// Somebody keeps order in a room: two programs beside their service.
#include <gtest/gtest.h>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/TPSaver.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/interface/widgets/QueltButton.h"
#include "app/making/sharing/QueltShareSheet.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/sound/SoundSource.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

namespace {

// What the other device answers once it is as wanted; its last answer if it never is.
std::string AtLast(OtherDevice& other, Visitor& mila, const std::string& what, const std::string& wanted) {
  std::string said;
  // The answer is stored inside the condition, so after 20 seconds without success the last one is
  // still there for the caller's check to print.
  mila.Until([&] { return (said = other.Ask(what, mila)) == wanted; }, 20);
  return said;
}

// Lets somebody edit a scene, as the shield beside their name does.
void LetEdit(Visitor& owner, int scene, const std::string& name) {
  // Posts and keeps Mila's program running until the answer is there. A request that fails ends in
  // Expect with its route, so callers get a real record.
  const auto ask = [&](const std::string& route, const Json& record) {
    auto asked = Quelt::Creator::QueltCreatorApi::Post<Json>(route, record);
    Expect(owner.Until([&] { return asked.Done(); }) && asked.Result(), route + " fails");
    return *asked.Result();
  };
  // The grant needs an id, but callers know only a name, so the name is looked up first and must
  // match exactly one person. The id is read as text and turned into a number.
  const Json known = PartOf(ask("/Users/resolve", {{"emails", {name + "@example.org"}}}), "data");
  Expect(known.size() == 1, "There is no " + name);
  ask("/ScenePermissions/grant", {{"sceneId", scene},
                                  {"userId", std::stoi(TextOf(known[0], "id"))},
                                  {"canEditScene", true},
                                  {"canEditScenarios", true}});
}

}  // namespace

TEST(Order, ARightToEditEndsWhenTheOwnerSaysSoFromHome) {
  const std::string studio = "Morning in the studio";
  Visitor mila;
  OtherDevice otto(Visitor::Service(), "otto", studio);
  ASSERT_EQ(otto.Ask("enter", mila), "in step");
  const TPScene scene = mila.FindScene(studio);
  LetEdit(mila, std::stoi(scene.Id.value()), "otto");
  EXPECT_EQ(AtLast(otto, mila, "rights", "edits"), "edits");
  // Mila opens the sheet without entering the room, so the change has to reach Otto inside it from
  // elsewhere.
  Quelt::Share::QueltShareSheet::Open(Quelt::Share::ShareTarget::Scene(scene));
  // Looked up anew at each call, because the button is there only once the sheet lists an editor.
  const auto remove = [&] { return mila.stage.Find("QueltShare").Find("share.editors.remove"); };
  ASSERT_TRUE(mila.Until(remove, 10)) << "she sees who may";
  mila.Run(0.5);
  mila.stage.Click(*remove());
  EXPECT_EQ(AtLast(otto, mila, "rights", "looks"), "looks");
}

TEST(Order, WhoIsSentOutStaysOut) {
  const std::string studio = "Morning in the studio", row = "Person_olaf/";
  Visitor mila;
  OtherDevice olaf(Visitor::Service(), "olaf", studio);  // later tests still need the others
  mila.Row(mila.FindScene(studio)).startOnlineDirectly();
  ASSERT_TRUE(mila.Arrive());
  const auto ask = [&](const std::string& what) { return olaf.Ask(what, mila); };
  // ask takes the first answer, while becomes repeats the question until the wanted one comes, as
  // a press needs time to reach the other device.
  const auto becomes = [&](const std::string& what, const std::string& wanted) {
    return AtLast(olaf, mila, what, wanted);
  };
  ASSERT_EQ(ask("enter"), "in step");
  mila.Run(1);
  mila.stage.Click("ToolRail/Tools");
  mila.Run(0.5);
  mila.stage.Click("ToolsCard/Scroll View/Viewport/Content/People");
  ASSERT_TRUE(mila.Until([&] { return mila.stage.Has("Person_olaf"); }, 10));
  mila.Run(1);

  mila.stage.Click(row + "Mute");
  // The answer names voice and walking separately. Freezing must leave the muting as it is, and
  // each button takes back only its own effect when pressed again.
  EXPECT_EQ(becomes("held", "muted, walks"), "muted, walks");
  mila.Run(0.5);
  mila.stage.Click(row + "Freeze");
  EXPECT_EQ(becomes("held", "muted, frozen"), "muted, frozen");
  mila.Run(0.5);
  mila.stage.Click(row + "Mute");
  mila.Run(0.5);
  mila.stage.Click(row + "Freeze");
  EXPECT_EQ(becomes("held", "speaks, walks"), "speaks, walks");

  const auto voiceRange = [] {
    const auto& people = PlayerNetworkSetup::Live.Get();
    // Olaf is the first living person who is not Mila's own; empty entries are skipped. Without
    // him the range is 0.
    const auto olafs = std::ranges::find_if(people, [](const auto& one) { return one && !one->mine; });
    return olafs == people.end() ? 0 : (*olafs)->avatarAudioSource->maxDistance;
  };
  // Read before the first press, so that the second press can be checked against exactly this
  // value.
  const float before = voiceRange();
  mila.Run(0.5);
  mila.stage.Click(row + "Range");
  EXPECT_TRUE(mila.Until([&] { return voiceRange() > before; }, 20)) << "he is heard everywhere";
  mila.Run(0.5);
  mila.stage.Click(row + "Range");
  EXPECT_TRUE(mila.Until([&] { return voiceRange() == before; }, 20)) << "and nearby again, as at first";

  const auto lit = [&] { return mila.stage.Find(row + "Promote").Get<QueltButton>()->selected(); };
  // The first press gives both rights at once, and the second takes both away.
  for (const char* rights : {"edits, keeps order", "looks"}) {
    mila.Run(0.5);
    mila.stage.Click(row + "Promote");
    EXPECT_EQ(becomes("rights", rights), rights);
  }
  // The right to edit outlives the room in which it was given, and one press takes it back then, too.
  mila.Until([&] { return !lit(); }, 5);
  const int scene = TPSaver::SceneId();
  // Granted through the service and not with the button, so the button must light up from what the
  // service knows. Pressing it then has to take the right away, not promote him further.
  LetEdit(mila, scene, "olaf");
  EXPECT_TRUE(mila.Until(lit, 5));
  mila.Run(0.5);
  mila.stage.Click(row + "Promote");
  EXPECT_TRUE(mila.Until([&] { return !lit(); }, 5));

  // It ends for whoever is sent out.
  LetEdit(mila, scene, "olaf");
  // Olaf must visibly hold the right before he is sent out, or its end would prove nothing.
  EXPECT_TRUE(mila.Until(lit, 5));
  mila.Run(0.5);
  mila.stage.Click(row + "Ban");
  ASSERT_TRUE(mila.Until([] { return QueltPopup::IsOpen(); }, 5)) << "nobody is sent out by a slip";
  mila.Run(0.5);
  mila.stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  // The other device's words are compared with this program's own text, so both have to speak the
  // same language.
  EXPECT_EQ(becomes("said", QueltLoc::Get("admin.notice.banned")), QueltLoc::Get("admin.notice.banned"));
  EXPECT_TRUE(mila.Until([&] { return !mila.stage.Has("Person_olaf"); }, 10));
  // Being shown out is not enough: a new attempt to come in must be refused, with its own reason.
  EXPECT_EQ(ask("try"), QueltLoc::Get("room.joinFailed.sentOut"));
  // Asks the service itself, since the row with its button is gone by now. The list of editors
  // must be empty.
  auto access = Quelt::Creator::QueltCreatorApi::Get<Json>("/ScenePermissions/access/" + std::to_string(scene));
  ASSERT_TRUE(mila.Until([&] { return access.Done(); }) && access.Result());
  EXPECT_EQ(PartOf(PartOf(*access.Result(), "data"), "editors"), Json::array());
}

TEST(Order, WhoIsInASceneThatIsDeletedIsToldSoAndItsOwnerToo) {
  const std::string pond = "By the pond";  // no other test needs it
  Visitor mila;
  Stage& stage = mila.stage;
  OtherDevice olga(Visitor::Service(), "olga", pond);
  const auto ask = [&](const std::string& what) { return olga.Ask(what, mila); };
  // Olga has to be inside before Mila presses Delete, or there would be nobody to warn of.
  ASSERT_EQ(ask("enter"), "in step");
  stage.Click("Tabs/PortalPanel");
  const auto card = [&](const std::string& title) { return stage.Find("Menus/PortalPanel").Find(title); };
  // The first round clicks another scene's card, the second presses Delete on the pond's. So the
  // deletion must go by the card that holds the button, not by the one clicked before.
  for (const std::string& title : {std::string("First aid in the garden"), pond}) {
    ASSERT_TRUE(mila.Until([&] { return card(title); })) << title;
    mila.Run(0.5);
    stage.Click(title == pond ? *card(title)->Child("Tools/Delete") : *card(title));
  }
  const std::string inside = QueltLoc::Get("portal.inside.one");
  // False while no question is open. Only the end of the text is compared, because the sentence
  // about the one person inside follows the question itself.
  const auto warns = [&] {
    const auto* question = stage.Find("QueltPopup").Below<QueltPopupView>(false);
    return question && question->messageText->text().ends_with(inside);
  };
  ASSERT_TRUE(mila.Until(warns, 10));
  stage.Click("QueltPopup/Blocker/Panel/Buttons/ConfirmButton");
  const std::string deleted = QueltLoc::Get("room.shownOut.deleted");
  // Olga is asked until she reports the deletion as the reason, not merely that she is out.
  EXPECT_EQ(AtLast(olga, mila, "said", deleted), deleted);
}
