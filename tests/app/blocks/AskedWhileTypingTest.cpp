// Questions and messages that others cause open while somebody writes a text into a block: what is typed goes on into
// the text, and answers nothing.
#include <gtest/gtest.h>

#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/session/UserData.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/pages/AutoSaveManager.h"
#include "app/blocks/pages/PageLockManager.h"
#include "app/blocks/pages/PageStore.h"
#include "app/interface/questions/QueltPopup.h"
#include "tests/support/app/EditedScript.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/PlainWorld.h"

using Quelt::UI::QueltPopup;

namespace {

struct AskedWhileTyping : testing::Test {
  // Each test writes to a page named after itself, so none finds what another has left with the
  // service.
  const std::string page = testing::UnitTest::GetInstance()->current_test_info()->name();  // the service keeps them
  Visitor mila;

  void Open() {
    Screen::Set({1920, 1080});
    ASSERT_TRUE(mila.EnterStudio());
    ASSERT_TRUE(EditScript(mila, page, {AtStart({Block("players_show_message", {{"message", "Hi"}})})}));
  }
  // The first block of the stack is the start, so the message is at 1.
  static BlockView& Message() { return *Workspace::Instance->stacks()[0]->blocks[1]; }
  // The field's middle is known within its stack and has to be turned into a point of the world
  // before it can be clicked. The text stays open afterwards; whoever wants it finished presses
  // Enter.
  void Write(const char* words) {
    const Vector2 middle = Message().Input("message")->area.center();
    const Vector3 field = Message().stack->node().world().Point({middle.x, middle.y, 0});
    mila.stage.ClickAt({field.x, field.y});
    mila.stage.Type(words);
  }
  // Expects a text that is still open and says "Go". Space and Enter are pressed as keys too,
  // since those could set off a button of the question. Neither they nor the second Enter may
  // close it, and the block must end up with "Go on".
  void WritesOnThroughTheQuestion() {
    ASSERT_TRUE(mila.Until([] { return QueltPopup::IsOpen(); }, 20));
    mila.Run(0.3);
    mila.stage.Press(Key::Space);
    mila.stage.Type(" on");
    mila.stage.Press(Key::Enter);
    mila.Run(0.3);
    mila.stage.Press(Key::Enter);
    mila.Run(0.3);
    EXPECT_TRUE(QueltPopup::IsOpen());
    EXPECT_EQ(Message().Input("message")->value, "Go on");
  }
};

TEST_F(AskedWhileTyping, OneKeepsThePage) {
  Open();
  OtherDevice jonas(Visitor::Service(), "jonas", "Morning in the studio");
  // Has to come before he enters and asks for the page: only somebody who may write can want it.
  PlainWorld::LetWrite(Visitor::Service(), std::stoi(*mila.FindScene("Morning in the studio").Id), "jonas");
  Write("First");  // the page is hers
  mila.stage.Press(Key::Enter);
  jonas.Ask("enter", mila);
  jonas.Ask("author", mila);
  Write("Go");
  jonas.Ask("ask " + page, mila);
  WritesOnThroughTheQuestion();
  EXPECT_TRUE(PageLockManager::Instance->IsLockedByMe(page));
  QueltPopup::Close();
  jonas.Ask("leave", mila);
  EXPECT_TRUE(mila.GoHome());
}

TEST_F(AskedWhileTyping, OneDecidesLaterWhichVersionStays) {
  Open();
  AutoSaveManager& saves = *AutoSaveManager::Instance;
  // Makes sure that the service has the page and that no save is open, so the version read below
  // is the one the service knows.
  saves.MarkDirty(page);
  saves.FlushPage(page);
  ASSERT_TRUE(mila.Until([&] { return !saves.IsDirty(page); }, 10));
  UnifiedPageDocument theirs = *PageManager::Instance->Document(page);
  theirs.Version = ProjectRepository::Instance().GetVersion(page);
  // Saves a copy straight through the store, as another device would. The service is then a
  // version ahead of what this program believes, and her next save meets a conflict.
  const auto saving = IPageStore::Current().Save(theirs.SceneId, theirs);
  ASSERT_TRUE(mila.Until([&] { return saving.Done(); }, 10) && saving.Result());
  Write("Mine");
  mila.stage.Press(Key::Enter);
  // Time for the automatic save of "Mine" to run into the newer version while no text is open.
  mila.Run(6);
  Write("Go");
  WritesOnThroughTheQuestion();
  QueltPopup::Close();
  EXPECT_TRUE(mila.GoHome());
}

TEST_F(AskedWhileTyping, OneReadsWhatAScriptSays) {
  Open();
  Write("Go");
  ScriptEffects::Apply("message", "Find the planet", 0, 0);
  WritesOnThroughTheQuestion();
  // The same key that answered nothing a moment ago closes the message now, once the typing is a
  // second past.
  mila.Run(1);
  mila.stage.Press(Key::Enter);  // who has read it can close it so
  EXPECT_FALSE(QueltPopup::IsOpen());
  EXPECT_TRUE(mila.GoHome());
}

TEST_F(AskedWhileTyping, OneReadsThatOneMustSignInAgain) {
  Open();
  Write("Go");
  // With a token that no longer holds, the next request is enough to bring up the question. Its
  // answer is of no interest here.
  UserData::Instance->token = "old";
  Quelt::Creator::QueltCreatorApi::Get<Json>("/avatars/me").Forget();
  WritesOnThroughTheQuestion();
}

}  // namespace
