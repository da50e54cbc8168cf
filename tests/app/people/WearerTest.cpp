// What somebody with a headset sees, takes and reads in a room, from the front door on.
#include <gtest/gtest.h>

#include "app/interface/focus/QueltMoveLock.h"
#include "app/people/headset/QueltVirtualScreen.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "app/together/bot/ChatBotManager.h"
#include "app/together/bot/ChatBotWindow.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/Collider.h"
#include "tests/support/app/OnPanel.h"
#include "tests/support/app/Wearer.h"

namespace {

struct WearerTest : testing::Test {
  Wearer mila;
  void Enter(std::string_view scene) {
    mila.Row(mila.FindScene(scene)).startOnlineDirectly();
    ASSERT_TRUE(mila.Arrive());
    ASSERT_TRUE(mila.Appear());
  }
  // With the right hand, from where it is.
  void Press(Vector3 place, float Controller::* button = &Controller::trigger) {
    Controller& hand = mila.headset.hand(Hand::Right);
    mila.Reach(Hand::Right, mila.Rig().RightHand()->position(), place);
    mila.Run(0.3);
    hand.*button = 1;
    mila.Run(0.2);
    hand.*button = 0;
    mila.Run(0.3);
  }
};

TEST_F(WearerTest, AsksTheBotAndWalksOn) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  ASSERT_TRUE(mila.Until([] { return ChatBotManager::Instance && ChatBotManager::Instance->avatar(); }));
  ASSERT_TRUE(mila.Until([] { return !QueltVirtualScreen::Instance->IsShowing(); }, 30));
  ChatBotManager::Instance->onClickUiBtn();
  mila.Run(1);
  ASSERT_TRUE(QueltVirtualScreen::Instance->IsShowing()) << "its window holds whoever opened it";
  Press(OnPanel(mila.stage.Shown("ChatBot/Card/Head/Close")));
  EXPECT_EQ(ChatBotManager::Instance->window().shown(), ChatBotWindow::Shown::Nothing);
  EXPECT_FALSE(QueltMoveLock::Held());
  mila.Run(1);
  EXPECT_FALSE(QueltVirtualScreen::Instance->IsShowing());
}

TEST_F(WearerTest, PressesAPictureAndSeesItLarge) {
  Enter("Sunstroke");
  if (HasFatalFailure()) return;
  const Vector3 eye = mila.Rig().Head()->node().position();
  const Vector3 ahead = Quaternion::Euler({0, mila.Rig().Yaw(), 0}) * Forward;
  Node& frame = mila.stage.Add("Picture");
  frame.SetPosition(eye + ahead * 1.5f);
  frame.Add<Collider>([](Collider& shape) { shape.SetBox({}, {1, 1, 0.1f}); });
  frame.Add<SpriteRenderer>().SetSprite(Make<Sprite>(Make<Texture>(64, 64)));
  frame.Add<ViewImageOnClick>();
  mila.Run(0.6);
  Press(frame.position());
  EXPECT_TRUE(ViewImageOnClickManager::IsOpen());
  mila.Run(1);
  EXPECT_TRUE(QueltVirtualScreen::Instance->IsShowing());
}

}  // namespace
