/*
 * Runs the in-scene chat bot through the window a player would use: type a question, click send,
 * then read the answer back from the labels. The checks then compare those texts with what changed
 * around them: objects in the scene, edits waiting to be saved, the movement lock, the camera view
 * and the bot's own position. Each test has to enter the scene before it touches the bot, because
 * the bot instance is only waited for there.
 */
#include <gtest/gtest.h>

#include "app/backend/client/ApiConnection.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/together/bot/ChatBotManager.h"
#include "app/together/bot/ChatBotWindow.h"
#include "app/together/bot/InteractionObjectSpawner.h"
#include "engine/interface/graphics/Label.h"
#include "engine/render/Camera.h"
#include "tests/support/app/Learners.h"

namespace {

using Shown = ChatBotWindow::Shown;

// Mila made the scene in which the bot stands.
struct BotTest : testing::Test {
  Visitor mila;
  ChatBotManager& bot() const { return *ChatBotManager::Instance; }

  // An ASSERT in here returns from Enter alone, not from the test, so each caller checks
  // HasFatalFailure before going on.
  void Enter() {
    mila.Row(mila.FindScene("Sunstroke")).startOnlineDirectly();
    ASSERT_TRUE(mila.Arrive());
    ASSERT_TRUE(mila.Appear());
    ASSERT_TRUE(mila.Until([] { return ChatBotManager::Instance && ChatBotManager::Instance->avatar(); }));
  }
  std::vector<std::string> Said() {
    std::vector<std::string> said;
    for (Label* label : bot().window().node().Find("MessagesScroll")->AllBelow<Label>(false)) {
      if (label->node().name == "Words") said.push_back(label->layout().text());
    }
    return said;
  }
  // Until it has said it to the end.
  std::string Ask(const std::string& question, const char* button = "ChatBot/Card/Writing/Send/chatbot.ask") {
    bot().setMessageInField(question);
    // Counted before the click, since the question appears at once. With 4 texts before, 6 are
    // awaited: the question and one answer.
    const size_t before = Said().size();
    mila.stage.Click(button);
    EXPECT_GE(Said().size(), before + 1);  // the question, at once, and maybe the answer
    EXPECT_TRUE(mila.Until([&] { return Said().size() == before + 2 && !bot().alreadyTyping; }, 40));
    return Said().back();
  }
  // Static, so that lambdas without a capture can call it. Null means that no such object is
  // found, which the tests use to see a removal.
  static RuntimeMadeObject* Thing(std::string_view name) {
    return ChatBotManager::Instance->node().Below<InteractionObjectSpawner>()->FindObjectByNameInHireachy(name);
  }
};

TEST_F(BotTest, CallsThingsByTheirFrenchNamesInAFrenchProgram) {
  // Set before entering, so that French is already in force when the scene and its things come up.
  Quelt::UI::QueltLoc::SetLanguage("fr");
  Enter();
  if (HasFatalFailure()) return;
  mila.stage.Press(Key::F3);
  EXPECT_TRUE(Ask("Qu’est-ce que la chaise longue ?").starts_with("Nirk:\nChaise longue : Allongez"));
  Ask("Cache la chaise longue");
  // A hidden thing is still found by name; only its node is inactive.
  EXPECT_FALSE(Thing("Chaise longue")->node().active());
}

TEST_F(BotTest, AnswersAndChangesTheSceneForItsMaker) {
  Enter();
  if (HasFatalFailure()) return;
  mila.stage.Press(Key::F3);
  EXPECT_TRUE(QueltMoveLock::Held());
  EXPECT_EQ(Ask("Who is here?"), "Nirk:\nOnly you and I are here.");
  // The name line takes 6 characters with its line break and the compared start of the description
  // 19, hence 25.
  EXPECT_EQ(Ask("What is the lounge chair?").substr(0, 25), "Nirk:\nLounge chair: Lay t");

  // One sentence asks for two actions, and “it” must mean the chair just added. The reply names
  // only the last action.
  EXPECT_EQ(Ask("Add a chair and make it red"), "Nirk:\n“Chair” is red now.");
  RuntimeMadeObject* chair = Thing("chair");
  ASSERT_TRUE(chair);
  EXPECT_TRUE(chair->Props().painted);
  EXPECT_EQ(Ask("Hide the chair"), "Nirk:\n“Chair” is hidden now.");
  EXPECT_FALSE(chair->node().active());
  EXPECT_EQ(Ask("Delete the dragon"), "Nirk:\nCouldnt find object [dragon]");
  EXPECT_EQ(Ask("Remove the lounge chair"), "Nirk:\n“Lounge chair” is gone.");
  EXPECT_FALSE(Thing("lounge chair"));
  // Four edits were made, but to two things: the chair was added, painted and hidden, the lounge
  // chair removed.
  EXPECT_TRUE(mila.Until([] { return QueltSceneChanges::Ensure().Count() == 2; }, 10));  // to be saved
  mila.Run(5);
  // Takes back the latest edit, the removal, so the lounge chair must return.
  QueltEditPresenter::Ensure().UndoOnce();
  EXPECT_TRUE(mila.Until([] { return Thing("lounge chair") != nullptr; }, 10));
  // Also in a headset, which has no tools for makers: what is done there is to be saved like everything else.
  mila.Run(1);
  const size_t before = QueltSceneChanges::Ensure().Count();
  mila.stage.Add("Device").Add<DeviceManager>([](DeviceManager& device) { device.myDevice = DeviceManager::VR; });
  const InteractionObject rename{.objectToAffect = "lounge chair", .action = "rename", .param = "Sofa"};
  // Goes straight to the spawner, without window or question. Nothing waits for the action here,
  // so the next line polls for its one new change.
  bot().node().Below<InteractionObjectSpawner>()->DoTheAction(std::vector{rename}).Forget();
  EXPECT_TRUE(mila.Until([&] { return QueltSceneChanges::Ensure().Count() == before + 1; }, 20));
  DeviceManager::Instance->myDevice = DeviceManager::PC;
  mila.stage.Press(Key::Escape);
  EXPECT_EQ(bot().window().shown(), Shown::Nothing);
  EXPECT_FALSE(QueltMoveLock::Held());
}

struct Listener final : Object {
  void Hear(const int32_t&, const std::string& who, const std::string& question, const std::string& answer,
            const int32_t&) {
    said = who + ": " + question + " " + answer;
  }
  std::string said;
};

TEST_F(BotTest, TheWholeRoomReadsWhatOneAsksForEverybody) {
  Enter();
  if (HasFatalFailure()) return;
  Learners learners(mila);
  ASSERT_TRUE(learners.Come(1, "Nora"));
  const auto view = Make<RoomView>(*learners.guests.all[0]->client);
  const auto nora = Make<Listener>();
  view->calls.Add(std::string(BotAnswer::Call), nora.Get(), &Listener::Hear);
  // With the id of the bot's own view, Nora's view receives the calls meant for the bot.
  view->SetId(bot().node().Get<NetView>()->id());
  bot().onClickUiBtn();
  bot().setMessageInField("Add a cube");
  mila.stage.Click("ChatBot/Card/Writing/Send/chatbot.askAll");
  EXPECT_TRUE(learners.Until([&] { return !nora->said.empty(); }, 30));
  // The call carries the bare answer; the line with the bot's name is put before it in the window.
  EXPECT_EQ(nora->said, "mila: Add a cube “Cube” is here now.");
  // The answer goes to several people, yet the cube may be made only once.
  const auto cubes =
      std::ranges::count_if(*RuntimeMadeObject::All, [](const auto* one) { return one->myName == "Cube"; });
  EXPECT_EQ(cubes, 1);
}

TEST_F(BotTest, AnAnswerToEverybodyComesUpOnceNothingIsInItsWay) {
  Enter();
  if (HasFatalFailure()) return;
  QueltMoveLock::Hold(&bot());  // a quiz, say
  bot().DiffuseMessage(7, "Jonas", "Who?", "Nobody.", 0);
  bot().DiffuseMessage(7, "Jonas", "Who?", "Nobody.", 0);  // the same
  mila.Run(1);
  EXPECT_EQ(bot().window().shown(), Shown::Nothing);
  QueltMoveLock::Drop(&bot());
  // Exactly two texts, one question and one answer, show that the repeated message was dropped.
  ASSERT_TRUE(mila.Until([&] { return Said().size() == 2 && !bot().alreadyTyping; }, 10));
  EXPECT_EQ(Said(), (std::vector<std::string>{"Jonas:\nWho?", "Nirk:\nNobody."}));
  EXPECT_EQ(bot().window().shown(), Shown::Messages);
  EXPECT_FALSE(QueltMoveLock::Held());  // one walks on

  // Whoever hides the bot leaves neither its name nor its window behind.
  const Node& plate = mila.stage.Find("CharacterNamePlate");
  bot().onClickUiBtn();
  EXPECT_TRUE(mila.Until([&] { return plate.active(); }, 5));
  bot().node().SetActive(false);
  mila.Run(0.1);
  EXPECT_FALSE(plate.active() || QueltMoveLock::Held());
  bot().node().SetActive(true);
  bot().onClickUiBtn();

  // A question that nobody answers isn't lost.
  std::string& backend = ApiConnection::Instance->Domain;
  // The address is shared by the whole program, so the old one is kept and put back at the end.
  // Only EXPECT checks stand between, and they don't leave the test early.
  const std::string before = std::exchange(backend, "https://127.0.0.1:1");
  bot().setMessageInField("What now?");
  bot().sendMessage();
  // Two texts were left from before, so the question makes three. When sending fails it leaves the
  // list and returns to the input field.
  EXPECT_EQ(Said().size(), 3u);
  EXPECT_TRUE(mila.Until([&] { return Said().size() == 2; }, 30));
  EXPECT_EQ(bot().window().messageField->text(), "What now?");
  backend = before;
}

TEST_F(BotTest, IsSeenBesideTheWindowInWhichOneWritesToIt) {
  Enter();
  if (HasFatalFailure()) return;
  mila.stage.Press(Key::F3);
  mila.Run(3);
  const Vector3 face = Camera::Main()->ToScreen(bot().botFollow()->node().position() + Up * 1.5f);
  const float window = mila.stage.Find("ChatBot/Card").Get<Box>()->Corners()[0].x;
  // A point behind the camera can also project onto the screen, so the depth is checked too.
  EXPECT_GT(face.z, 0);
  // The middle of the space left of the card, give or take a tenth of its left edge: with the card
  // starting at 1200, between 480 and 720.
  EXPECT_NEAR(face.x, window / 2, 0.1f * window);
}

TEST_F(BotTest, WalksAfterSomebodyOnTheGround) {
  Enter();
  if (HasFatalFailure()) return;
  Node& body = bot().botFollow()->node();
  const Vector3 home = body.position();
  bot().OnClickFollow();
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition({1.5f, 0.1f, -1});  // in the house
  float highest = 0;
  ASSERT_TRUE(mila.Until([&] {
    // Sampled at every poll, so a climb over something on the way counts even if the bot ends on
    // the ground.
    highest = std::max(highest, body.position().y);
    return Distance(body.position(), player.node().position()) <= bot().botFollow()->stoppingDistance;
  }));
  // Rules out that the bot was near enough from the start and never walked.
  EXPECT_GT(Distance(body.position(), home), 2);
  EXPECT_LT(highest, 0.6f);
  // The body's up direction must stay vertical; 0.001 allows a tilt of about 2.5 degrees.
  EXPECT_NEAR((body.rotation() * Up).y, 1, 0.001f);
}

}  // namespace
