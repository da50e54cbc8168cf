#include "app/people/avatars/QueltAvatarStudio.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/together/bot/ChatBotManager.h"
#include "app/together/bot/ChatBotWindow.h"
#include "tests/pictures/Pictures.h"
#include "tests/support/app/Visitor.h"

static void Ask(bool phone) {
  Visitor mila;
  Picture::SetSize(phone ? Vector2{2400, 1080} : Vector2{1920, 1080});
  Picture::OnDevice(phone);
  mila.Row(mila.FindScene("Sunstroke")).startOnlineDirectly();
  if (!mila.Arrive() || !mila.Appear()) return;
  mila.Until([] { return ChatBotManager::Instance && ChatBotManager::Instance->avatar(); });
  ChatBotManager& bot = *ChatBotManager::Instance;
  mila.Run(1);
  Picture::Save(mila.stage, phone ? "bot-far-phone" : "bot-far");  // as one arrives
  const Node& body = bot.botFollow()->node();
  const Vector3 before = body.position() + body.rotation() * Quaternion::Around(Up, 25) * Forward * 2;
  PlayerMovement& player = *PlayerMovement::Instance();
  player.changeMyPosition(before + Up * 0.05f);
  const Vector3 way = body.position() - before;
  const float heading = std::atan2(way.x, way.z) * ToDegrees;
  player.node().SetRotation(Quaternion::Euler({0, heading, 0}));
  CameraOrbit::Current()->xDeg = heading;
  mila.Run(2);
  Picture::Save(mila.stage, phone ? "bot-near-phone" : "bot-near");
  bot.onClickUiBtn();
  bot.DiffuseMessage(1, "مريم", "ماذا أفعل عند ضربة الشمس؟",
                     "انقلي الشخص إلى الظل، وارفعي رأسه وظهره، وبرّدي جبينه ورقبته، وأعطيه الماء في رشفات صغيرة. "
                     "👩‍🎓",
                     0);
  mila.Run(3.4);
  Picture::Save(mila.stage, phone ? "bot-writes-phone" : "bot-writes");
  mila.Until([&] { return !bot.alreadyTyping; }, 20);
  bot.setMessageInField("What is the lounge chair?");
  bot.sendMessage();
  mila.Run(0.1);
  Picture::Save(mila.stage, phone ? "bot-thinks-phone" : "bot-thinks");
  mila.Until([&] { return !bot.alreadyTyping && !bot.messageQueue.empty(); }, 3);
  mila.Until([&] { return !bot.alreadyTyping; }, 20);
  Picture::Save(mila.stage, phone ? "bot-phone" : "bot");
  mila.GoHome();
}

// The chat-bot answers, also in Arabic.
PICTURE("bot") {
  for (bool phone : {false, true}) Ask(phone);
}

// Where people make their avatar. It needs a display.
PICTURE("avatar-studio") {
  Visitor mila;
  Picture::SetSize({1920, 1080});
  QueltAvatarStudio::Open();
  mila.Run(4);
  Picture::Save(mila.stage, "avatar-studio");
  mila.stage.ClickAt({1118, 539});  // somebody else
  mila.Run(1);
  mila.stage.ClickAt({596, 299});  // to be worn
  mila.Run(5);
  Picture::Save(mila.stage, "avatar-studio-done");
}
