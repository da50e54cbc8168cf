/*
 * Plays the chat from Mila's screen while Nora, a Stroller in the same room, speaks to her, and
 * compares what the panel draws with what ChatPhotonManager holds. Mila has to be in the studio
 * before the manager's Instance is used, and Nora has to be pumped inside each wait that depends
 * on her. Writing while disconnected and the shortening of texts are checked without the panel.
 */
#include <gtest/gtest.h>

#include "app/interface/notices/QueltToasts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "app/together/chat/ChatManager.h"
#include "app/together/chat/QueltChatBubble.h"
#include "engine/interface/graphics/Label.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::UI;

TEST(Chat, ARoomTalks) {
  Visitor mila;
  Stage& stage = mila.stage;
  ASSERT_TRUE(mila.EnterStudio());
  auto nora = Make<Stroller>("Nora", 3);
  nora->Follow(Multiplayer::Client());
  ASSERT_TRUE(mila.Until([&] {
    nora->Pump();
    return nora->In();
  }));
  ChatPhotonManager& chat = *ChatPhotonManager::Instance;
  auto until = [&](size_t messages) {
    return mila.Until(
        [&] {
          nora->Pump();
          return chat.messages.size() >= messages;
        },
        5);
  };
  nora->Say("<b>Hello</b>");
  ASSERT_TRUE(until(1));
  EXPECT_EQ(chat.unread, 1);
  mila.Run(0.5);
  // The toast is given exactly the text Preview makes of Nora's message, and `told` looks for that
  // text; opening the chat then has to take it away.
  const std::string notice = ChatPhotonManager::Preview("Nora", "<b>Hello</b>");
  QueltToasts::ShowQuiet(notice, "forum", 60);
  const auto told = [&] {
    return std::ranges::any_of(stage.Find("QueltToasts").AllBelow<QueltToastItem>(),
                               [&](const QueltToastItem* one) { return one->message == notice; });
  };
  EXPECT_TRUE(told());
  stage.Click("ToolRail/Chat");
  mila.Run(0.5);
  EXPECT_EQ(chat.unread, 0);
  EXPECT_FALSE(told()) << "the chat shows what it told";
  // No field is clicked first, so opening the chat must already have given it the keyboard.
  stage.Type("Hi Nora");
  stage.Press(Key::Enter);
  ASSERT_TRUE(until(2));
  stage.Type("come here");  // the keyboard is still the chat's
  stage.Press(Key::Enter);
  ASSERT_TRUE(until(3));
  mila.Run(0.3);
  std::vector<std::string> said, times;
  for (Label* label : stage.Find("MainSceneUI/Chat/BG/Conversation").AllBelow<Label>(false)) {
    // Taken from the layout, where the tags must still stand as plain characters. Nora's name
    // precedes her words, while Mila's own lines carry no name.
    if (label->node().name == "Words") said.push_back(label->layout().text());
    if (label->node().name == "Time") times.push_back(label->text());
  }
  EXPECT_FALSE(times.empty());
  // Only neighbours are compared: 10:04 followed by 10:05 passes, 10:04 twice in a row fails.
  EXPECT_EQ(std::ranges::adjacent_find(times), times.end()) << "each minute is told once";
  EXPECT_EQ(said, (std::vector<std::string>{"Nora\n<b>Hello</b>", "Hi Nora", "come here"}));
  EXPECT_TRUE(chat.messages[1].mine && !chat.messages[0].mine);
  const auto& rows = stage.Find("MainSceneUI/Chat/BG/Conversation/ChatScroll/Viewport/Content").children();
  const auto rightOf = [](const Node* node) { return node->Get<Box>()->Corners()[2].x; };
  const auto endsAtRight = [&](const Node* row) { return std::abs(rightOf(row->Child("Plate")) - rightOf(row)) < 1; };
  EXPECT_TRUE(endsAtRight(rows.back()));
  EXPECT_FALSE(endsAtRight(rows[rows.size() - 3])) << "Nora's stand at the other side";
  stage.Click("MainSceneUI/Chat/BG/Close");
  EXPECT_FALSE(ChatManager::IsOpen());
  stage.Click("ToolRail/Chat");
  mila.Run(0.5);
  stage.Type("See you");
  // `writes` is what IsOpen must say after each Escape: still open after the first, closed after
  // the second.
  for (const bool writes : {true, false}) {  // Escape first ends the typing
    stage.Press(Key::Escape);
    mila.Run(0.1);
    EXPECT_EQ(ChatManager::IsOpen(), writes);
  }
}

// While somebody edits, the panel of a thing stands where the chat would.
TEST(Chat, StandsInSightAndCountsWhatNobodySaw) {
  Screen::Set({1280, 720});  // as the window opens first
  Visitor mila;
  Stage& stage = mila.stage;
  ASSERT_TRUE(mila.EnterStudio());
  auto nora = Make<Stroller>("Nora", 3);
  nora->Follow(Multiplayer::Client());
  const auto until = [&](const std::function<bool()>& holds) {
    return mila.Until(
        [&] {
          nora->Pump();
          return holds();
        },
        10);
  };
  ASSERT_TRUE(until([&] { return nora->In(); }));
  stage.Click("ToolRail/Edit");
  auto& session = QueltEditPresenter::Ensure().Session();
  // The chat has to stay in sight in both orders: a thing selected before the chat opens, and
  // again while it is open.
  session.Select(QueltEditTarget::All().front(), Clock::RealTime());
  mila.Run(0.5);
  stage.Click("ToolRail/Chat");
  mila.Run(0.5);
  EXPECT_TRUE(ChatManager::IsSeen());
  stage.Click("MainSceneUI/Chat/BG/Writing/Field");
  session.Deselect();
  mila.Run(0.5);
  session.Select(QueltEditTarget::All().front(), Clock::RealTime());
  mila.Run(0.5);
  EXPECT_TRUE(ChatManager::IsSeen()) << "also of a thing that is selected later";

  ChatPhotonManager& chat = *ChatPhotonManager::Instance;
  const auto say = [&](const char* words) {
    const size_t before = chat.messages.size();
    nora->Say(words);
    return until([&] { return chat.messages.size() > before; });
  };
  ASSERT_TRUE(say("Hello"));
  EXPECT_EQ(chat.unread, 0);
  QueltPopup::Notify("A window", "lies over the chat");
  mila.Run(0.5);
  ASSERT_TRUE(say("Are you there?"));
  // The chat is still open here, but covered, and that is enough for the message to count as
  // unread.
  EXPECT_EQ(chat.unread, 1);
  QueltPopup::Close();
  mila.Run(0.5);
  EXPECT_EQ(chat.unread, 0) << "now it is read";
}

TEST(Chat, ADroppedLineLosesAndRepeatsNothing) {
  Visitor mila;
  ASSERT_TRUE(mila.EnterStudio());
  mila.Run(1);
  ChatPhotonManager& chat = *ChatPhotonManager::Instance;
  const size_t before = chat.messages.size();  // others were here
  for (int i = 0; i < 4; ++i) chat.Write("before " + std::to_string(i));
  // All four must have come back before the line breaks, or the later count couldn't tell a lost
  // message from a late one.
  ASSERT_TRUE(mila.Until([&] { return chat.messages.size() == before + 4; }, 10));
  Multiplayer::Client().line()->Break();
  mila.Run(0.1);
  ASSERT_FALSE(Multiplayer::InRoom());
  chat.Write("while away");
  ASSERT_TRUE(mila.Until([&] { return chat.messages.size() == before + 5; }, 20));
  // Time for a second copy to turn up: the wait above stops at the first match of before + 5, so a
  // repeat could come just after it.
  mila.Run(2);
  EXPECT_EQ(chat.messages.size(), before + 5);
  EXPECT_EQ(chat.messages.back().text, "while away");
}

TEST(Chat, BubblesAreShortAndStayAsLongAsTheyTakeToRead) {
  EXPECT_EQ(QueltChatBubble::Clean(" " + std::string(200, 'a')), std::string(160, 'a') + "...");
  EXPECT_EQ(QueltChatBubble::Lasts("hello"), 4);
  EXPECT_EQ(QueltChatBubble::Lasts(std::string(50, 'a')), 6.5f);
  // "Ada" and two characters after it make 5, the text is cut to 90, and 3 more for the ending
  // give 98.
  EXPECT_EQ(ChatPhotonManager::Preview("Ada", "one\ntwo " + std::string(100, 'x')).size(), 5 + 90 + 3u);
}
